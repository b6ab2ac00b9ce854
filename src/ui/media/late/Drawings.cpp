// Draws PDFs and SVG drawings for `VectorFile`, which ends this program when a file leads it astray.
//
// Questions come and answers go through the socket that stands in place of the standard input.

#include <librsvg/rsvg.h> // first: it has names that Qt takes for itself

#include "ui/media/DrawingTalk.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <QPainter>
#include <QPdfDocument>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <memory>
#include <poll.h>
#include <sys/resource.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

[[maybe_unused]] constexpr rlim_t mostMemory = 1 << 30;
/// Longer than anybody waits for an answer: this is for when the one who asked has gone.
constexpr unsigned longestDrawing = 15;
/// In milliseconds; after it, nobody turns the pages any more.
constexpr int shortRest = 3000;

class Document {
public:
    virtual ~Document() = default;
    /// The sizes of all pages; empty when there is nothing to draw.
    const QList<QSizeF> &pages() const { return m_pages; }
    /// What `part` covers of the page when it has so many pixels.
    virtual QImage image(int page, const QSize &pixels, const QRect &part) = 0;

protected:
    QList<QSizeF> m_pages;
};

class Pdf final : public Document {
public:
    explicit Pdf(const QString &file)
    {
        if (m_document.load(file) != QPdfDocument::Error::None)
            return;
        for (int page = 0; page < m_document.pageCount(); ++page)
            m_pages.append(m_document.pagePointSize(page));
    }

    QImage image(int page, const QSize &pixels, const QRect &part) override
    {
        QPdfDocumentRenderOptions options;
        options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);
        if (part.size() != pixels) {
            // The library drops the fractions of the page's size then, and counts one pixel too few in the part.
            const auto corrected = [](int pixels, qreal points, int part) {
                return qRound(pixels * points / std::max(std::floor(points), 1.0) * part / std::max(part - 1, 1));
            };
            const QSizeF points = m_pages[page];
            options.setScaledSize({corrected(pixels.width(), points.width(), part.width()), corrected(pixels.height(), points.height(), part.height())});
            options.setScaledClipRect(part);
        }
        const QImage drawn = m_document.render(page, part.size(), options);
        if (drawn.isNull())
            return {};
        QImage image(drawn.size(), QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter(&image).drawImage(0, 0, drawn);
        return image;
    }

private:
    QPdfDocument m_document{nullptr};
};

template <typename Type, void (*free)(Type *)> struct Free {
    void operator()(Type *object) const { free(object); }
};

class Svg final : public Document {
public:
    explicit Svg(const QString &path)
    {
        // With the file's place it finds the pictures beside it, and no others.
        const std::unique_ptr<GFile, Free<void, g_object_unref>> file(g_file_new_for_path(QFile::encodeName(path).constData()));
        m_drawing.reset(rsvg_handle_new_from_gfile_sync(file.get(), RSVG_HANDLE_FLAGS_NONE, nullptr, nullptr));
        if (!m_drawing)
            return;
        rsvg_handle_set_dpi(m_drawing.get(), 96);
        if (const QSizeF size = this->size(); !size.isEmpty())
            m_pages.append(size);
    }

    QImage image(int, const QSize &pixels, const QRect &part) override
    {
        QImage image(part.size(), QImage::Format_ARGB32_Premultiplied);
        if (image.isNull())
            return {};
        image.fill(Qt::transparent);
        const std::unique_ptr<cairo_surface_t, Free<cairo_surface_t, cairo_surface_destroy>> surface(
            cairo_image_surface_create_for_data(image.bits(), CAIRO_FORMAT_ARGB32, image.width(), image.height(), int(image.bytesPerLine())));
        const std::unique_ptr<cairo_t, Free<cairo_t, cairo_destroy>> painter(cairo_create(surface.get()));
        const RsvgRectangle whole{double(-part.x()), double(-part.y()), double(pixels.width()), double(pixels.height())};
        const bool isDrawn = rsvg_handle_render_document(m_drawing.get(), painter.get(), &whole, nullptr);
        cairo_surface_flush(surface.get());
        return isDrawn ? image : QImage();
    }

private:
    /// As the drawing says, else of the view that it gives, else of what is drawn.
    QSizeF size() const
    {
        double width = 0, height = 0;
        if (rsvg_handle_get_intrinsic_size_in_pixels(m_drawing.get(), &width, &height))
            return {width, height};
        gboolean hasWidth, hasHeight, hasView;
        RsvgLength length;
        RsvgRectangle view;
        rsvg_handle_get_intrinsic_dimensions(m_drawing.get(), &hasWidth, &length, &hasHeight, &length, &hasView, &view);
        if (hasView)
            return {view.width, view.height};
        RsvgRectangle ink;
        if (rsvg_handle_get_geometry_for_element(m_drawing.get(), nullptr, &ink, nullptr, nullptr))
            return {ink.x + ink.width, ink.y + ink.height};
        return {};
    }

    std::unique_ptr<RsvgHandle, Free<void, g_object_unref>> m_drawing;
};

bool isPdf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.read(1024).contains("%PDF-");
}

/// The document that was drawn last stays open: the next question is mostly for another page, or another size.
class Desk {
public:
    Document &open(const QString &file)
    {
        const QFileInfo info(file);
        if (!m_document || file != m_file || info.lastModified() != m_modified || info.size() != m_size) {
            m_file = file;
            m_modified = info.lastModified();
            m_size = info.size();
            if (isPdf(file))
                m_document = std::make_unique<Pdf>(file);
            else
                m_document = std::make_unique<Svg>(file);
        }
        return *m_document;
    }
    /// A disk can't be taken out while one of its files is open.
    void clear() { m_document.reset(); }

private:
    QString m_file;
    QDateTime m_modified;
    qint64 m_size = 0;
    std::unique_ptr<Document> m_document;
};

bool answer(const DrawingTalk::Question &question, Desk &desk)
{
    // Opening a pipe would wait for somebody who writes into it.
    if (!QFileInfo(question.file).isFile())
        return DrawingTalk::send(STDIN_FILENO, {});
    Document &document = desk.open(question.file);
    if (question.pixels.isEmpty())
        return DrawingTalk::send(STDIN_FILENO, DrawingTalk::packed(document.pages()));
    const QImage image = question.page < document.pages().size() ? document.image(question.page, question.pixels, question.part) : QImage();
    if (image.isNull())
        return DrawingTalk::send(STDIN_FILENO, {});
    return DrawingTalk::send(STDIN_FILENO, DrawingTalk::packed(DrawingTalk::Picture{image.size(), image.hasAlphaChannel()}),
                             {reinterpret_cast<const char *>(image.constBits()), image.sizeInBytes()});
}

} // namespace

int main(int argc, char **argv)
{
#ifndef __SANITIZE_ADDRESS__ // which takes more than that for itself
    const rlimit limit{mostMemory, mostMemory};
    setrlimit(RLIMIT_DATA, &limit);
#endif
    // Whoever started this may have other wishes for signals.
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    signal(SIGALRM, SIG_DFL);
    QCoreApplication application(argc, argv);
    Desk desk;
    const auto rest = [&desk] {
        pollfd socket{STDIN_FILENO, POLLIN, 0};
        if (::poll(&socket, 1, shortRest) == 0)
            desk.clear();
        return QDeadlineTimer(DrawingTalk::longestRest);
    };
    while (const auto question = DrawingTalk::receive(STDIN_FILENO, rest())) {
        alarm(longestDrawing);
        if (!answer(DrawingTalk::unpacked<DrawingTalk::Question>(*question), desk))
            break;
        alarm(0);
    }
}
