#pragma once

#include "ui/media/ShownFile.h"

#include <QCache>
#include <QHash>
#include <QImage>
#include <QObject>
#include <QThreadPool>

#include <memory>
#include <optional>

/// The pictures of files, ready to be painted: images, first pages of PDFs, frames of films.
///
/// Nobody waits for a picture: it is made in the background in the size in which it is painted, so that painting it costs
/// next to nothing. Those used last stay in memory, within a fixed limit.
///
/// For the main thread.
class Pictures : public QObject {
    Q_OBJECT
public:
    static Pictures &shared();
    explicit Pictures(QObject *parent = nullptr);
    ~Pictures() override;

    /// What there is at once: the picture in this size (device pixels), else in another size, else none. Then `loaded`
    /// tells when the right one is there; scale what you get to the place that it has. Null for good when the file has
    /// no picture: `MediaFacts::isUnreadable` says so then.
    QImage picture(const QString &file, const QSize &pixels);
    /// The same without asking for more: for a file that only passes by.
    QImage kept(const QString &file, const QSize &pixels) const;

    struct Wanted {
        QString file;
        QSize pixels;
    };
    /// Makes pictures that will soon be seen, after those that are seen already. The last call counts.
    void prepare(const QList<Wanted> &pictures);

signals:
    /// Without a file: an icon that may stand for several.
    void loaded(const QString &file);

private:
    struct Made {
        QSize asked;
        QImage image; ///< null when there is none in the file
    };
    /// The pictures of a file, the latest one last.
    struct Kept {
        ShownFile::Version version;
        QList<Made> pictures;
    };
    struct Work;
    std::shared_ptr<Work> start(const Wanted &wanted, const ShownFile::Version &version, int priority);
    void take(const Wanted &wanted, const ShownFile::Version &version, const std::optional<QImage> &image);
    void keep(const Wanted &wanted, const ShownFile::Version &version, const QImage &image);
    void startPrepared();

    QCache<QString, Kept> m_kept;
    QHash<QString, std::shared_ptr<Work>> m_running;
    QList<Wanted> m_prepared; ///< not begun yet; the last one comes first
    QList<Wanted> m_unseen;   ///< nobody knows their files yet
    int m_askedCount = 0;
    QThreadPool m_threads; // last: its threads end before the rest goes
};
