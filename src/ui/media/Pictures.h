#pragma once

#include <QImage>
#include <QObject>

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

    /// What there is at once: the picture in this size (device pixels), else in another size, else none. Then `loaded`
    /// tells when the right one is there; scale what you get to the place that it has. Smaller pictures aren't enlarged.
    QImage picture(const QString &file, const QSize &pixels);

    struct Wanted {
        QString file;
        QSize pixels;
    };
    /// Makes pictures that will soon be seen, after those that are seen already. The last call counts.
    void prepare(const QList<Wanted> &pictures);

signals:
    void loaded(const QString &file);
};
