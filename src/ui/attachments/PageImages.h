#pragma once

#include "base/SerialQueue.h"
#include "ui/attachments/PagedFile.h"

#include <QCache>
#include <QObject>

/// The pages of the file that the preview shows, as images.
///
/// Nobody waits for one: they are drawn in the background in the size in which they are seen, and those seen last stay in
/// memory, within a fixed limit. Of a page that is much larger than the window only what is seen is drawn sharply.
///
/// For the main thread.
class PageImages : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    ~PageImages() override;

    /// Instead of the file before. `opened` tells when its pages are known.
    void open(const QString &file);
    /// Lets go of the file and of all images.
    void close();
    bool isOpen() const { return m_isOpen; }
    const QList<QSizeF> &pages() const { return m_pages; }
    bool isPdf() const { return m_isPdf; }

    /// A page as it is on the screen, in device pixels. Of one that will soon be seen, `seen` is empty.
    struct View {
        int page = 0;
        QSize size;
        QRect seen;
    };
    /// What is to be drawn next, in this order. The last call counts.
    void want(const QList<View> &views);

    struct Image {
        QSize whole; ///< the size of the page in this image
        QRect part;  ///< what the image covers of it
        QImage pixels; ///< null when the page can't be drawn
    };
    /// What there is of a page, the sharpest last.
    QList<Image> images(int page) const;

signals:
    void opened();
    void drawn(int page);

private:
    struct Task {
        int page = 0;
        QSize whole;
        QRect part;
    };
    struct Kept {
        Image whole, part;
    };
    /// Nothing when the view has all that it needs.
    std::optional<Task> task(const View &view) const;
    void drawNext();
    void take(const Task &task, const QImage &image);

    /// Belongs to the queue's thread.
    std::shared_ptr<std::unique_ptr<PagedFile>> m_file;
    QList<QSizeF> m_pages;
    bool m_isPdf = false;
    bool m_isOpen = false;
    bool m_isDrawing = false;
    QList<View> m_wanted;
    QCache<int, Kept> m_kept{160 * 1024}; // kilobytes
    std::unique_ptr<QObject> m_generation; ///< goes with its file: what comes later is for nobody
    SerialQueue m_queue{QStringLiteral("PageImages")};
};
