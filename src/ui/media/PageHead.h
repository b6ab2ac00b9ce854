#pragma once

#include <QByteArray>
#include <QString>
#include <QUrl>

/// What the head of an HTML page says of the page.
struct PageHead {
    static constexpr qsizetype longestTitle = 300; ///< in characters; more than any card shows

    QString title;
    QUrl image; ///< empty without one
    QUrl icon;

    /// `type`: the header that came with the page. `address`: where it was found in the end.
    static PageHead read(const QByteArray &html, const QByteArray &type, const QUrl &address);
};
