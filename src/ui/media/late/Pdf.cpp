#include "ui/media/PdfFile.h"

#include <QFileInfo>
#include <QPainter>
#include <QPdfDocument>

namespace {

class Document final : public PdfFile {
public:
    explicit Document(const QString &file) { m_isOpen = m_document.load(file) == QPdfDocument::Error::None; }

    bool isOpen() const { return m_isOpen && pageCount() > 0; }
    int pageCount() const override { return m_document.pageCount(); }
    QSizeF pageSize(int page) const override { return m_document.pagePointSize(page); }
    QImage image(int page, const QSize &pixels) const override
    {
        const QImage drawn = const_cast<QPdfDocument &>(m_document).render(page, pixels);
        if (drawn.isNull())
            return {};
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
