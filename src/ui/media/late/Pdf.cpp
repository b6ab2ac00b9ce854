/*
 * Opens a PDF with Qt's PDF module and draws its pages, or parts of them, on white. openPdf
 * returns null unless the document loads and has at least one page; otherwise the caller owns it.
 */
#include "ui/media/PdfFile.h"

#include <QFileInfo>
#include <QPainter>
#include <QPdfDocument>

#include <algorithm>
#include <cmath>

namespace {

class Document final : public PdfFile {
public:
    explicit Document(const QString &file) { m_isOpen = m_document.load(file) == QPdfDocument::Error::None; }

    bool isOpen() const { return m_isOpen && pageCount() > 0; }
    int pageCount() const override { return m_document.pageCount(); }
    QSizeF pageSize(int page) const override { return m_document.pagePointSize(page); }
    using PdfFile::image;
    QImage image(int page, const QSize &pixels, const QRect &part) const override
    {
        QPdfDocumentRenderOptions options;
        options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);
        // A part as large as the whole needs no scaling or clipping.
        if (part.size() != pixels) {
            // The library drops the fractions of the page's size then, and counts one pixel too few in the part.
            const auto corrected = [](int pixels, qreal points, int part) {
                // For 1000 pixels, 595.5 points and a part of 101, this asks for 1000 * 595.5 /
                // 595 * 101 / 100, so 1011. Both lower limits keep it from dividing by zero.
                return qRound(pixels * points / std::max(std::floor(points), 1.0) * part / std::max(part - 1, 1));
            };
            const QSizeF points = pageSize(page);
            options.setScaledSize({corrected(pixels.width(), points.width(), part.width()), corrected(pixels.height(), points.height(), part.height())});
            options.setScaledClipRect(part);
        }
        // render() isn't const, though drawing leaves this object's own state as it is.
        const QImage drawn = const_cast<QPdfDocument &>(m_document).render(page, part.size(), options);
        if (drawn.isNull())
            return {};
        // The result has no transparency, so the page is laid over white.
        QImage image(drawn.size(), QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter(&image).drawImage(0, 0, drawn);
        return image;
    }

private:
    QPdfDocument m_document{nullptr};
    bool m_isOpen = false;
};

} // namespace

extern "C" Q_DECL_EXPORT PdfFile *openPdf(const QString &file)
{
    if (!QFileInfo(file).isFile())
        return nullptr;
    auto document = std::make_unique<Document>(file);
    return document->isOpen() ? document.release() : nullptr;
}
