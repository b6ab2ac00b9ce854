#pragma once

#include "ui/media/PageHead.h"

#include <QDeadlineTimer>
#include <QImage>
#include <QNetworkAccessManager>
#include <QObject>

#include <chrono>
#include <functional>
#include <optional>

/// Fetches what a web page says of itself, with its pictures. Deletes itself when it is done.
///
/// Only http and https are followed, never from the wide web to this computer or its network, pages and pictures are limited in size, and one time limit holds for all together: a
/// picture that doesn't come in time is left out.
class PageFetch : public QObject {
    Q_OBJECT
public:
    struct Page {
        QString title;
        QImage image, icon; ///< 480 pixels at most; null when the page has none
    };
    /// Gets the page as soon as its title is known, and again with its pictures; nothing when it can't be had.
    using Then = std::function<void(const std::optional<Page> &, bool isComplete)>;

    /// Whether the address may be asked at all.
    static bool isWebAddress(const QUrl &address);

    PageFetch(QNetworkAccessManager &network, const QUrl &address, std::chrono::milliseconds limit, Then then);

private:
    /// `then` gets the reply when it has ended, or as much of it as is allowed.
    void get(const QUrl &address, qsizetype mostBytes, const std::function<void(QNetworkReply &, const QByteArray &)> &then);
    void takePage(QNetworkReply &reply, const QByteArray &html);
    void getPicture(const QUrl &address, const QUrl &page, QImage Page::*picture);
    void finishWhenDone();

    QNetworkAccessManager &m_network;
    const QDeadlineTimer m_deadline;
    const Then m_then;
    std::optional<Page> m_page;
    int m_running = 0;
};
