#pragma once

#include <QHash>
#include <QObject>
#include <QSet>
#include <QThread>

#include <chrono>
#include <functional>
#include <optional>

/// What a web page says of itself.
struct LinkPreview {
    QString title; ///< empty without one
    /// Files for `Pictures`; empty without such a picture.
    QString image, icon;

    friend bool operator==(const LinkPreview &, const LinkPreview &) = default;
};

/// The previews of web addresses, from memory, from the disk, or from the web when somebody asks for that.
///
/// A page is fetched once at most while the program runs, also when it couldn't be reached. For the main thread.
class LinkPreviews : public QObject {
    Q_OBJECT
public:
    static LinkPreviews &shared();
    /// `folder` keeps the previews from one run to the next. `limit`: for a page with its pictures.
    explicit LinkPreviews(const QString &folder, std::chrono::milliseconds limit = std::chrono::seconds(15), QObject *parent = nullptr);
    ~LinkPreviews() override;

    /// What is known already. Never asks the web.
    std::optional<LinkPreview> preview(const QString &address);

    using Then = std::function<void(const std::optional<LinkPreview> &)>;
    /// Asks the web unless the preview is known. `then` is called once: at once when the answer is known, or later; with
    /// nothing when there is no preview. Pictures may come after it.
    void fetch(const QString &address, const Then &then = {});

signals:
    /// More of a preview came from the web.
    void loaded(const QString &address);

private:
    /// Without its ending.
    QString file(const QString &address) const;
    std::optional<LinkPreview> stored(const QString &address) const;
    void finish(const QString &address, const std::optional<LinkPreview> &preview);

    const QString m_folder;
    const std::chrono::milliseconds m_limit;
    QHash<QString, std::optional<LinkPreview>> m_known; ///< nothing: not on the disk either
    QSet<QString> m_failed;
    QHash<QString, QList<Then>> m_waiting;
    QThread m_thread; ///< where the web is asked
    QObject *m_web = nullptr; ///< of that thread
};
