/*
 * Opens a file either as a PDF, told by its suffix alone, or as a single page whose size comes
 * from the first source that has one. The sizes are found once, in the constructor; image() then
 * draws from the PDF or from the file's picture.
 */
#include "ui/attachments/PagedFile.h"

#include "ui/media/PictureFile.h"
#include "ui/media/ShownFile.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// The first lines of a text have no size of their own.
constexpr QSize textPage{900, 1200};

QSizeF pictureSize(const QString &file)
{
    if (const auto pixels = PictureFile::pixels(file))
        return *pixels;
    const QSizeF film = ShownFile::facts(file).size;
    return film.isEmpty() ? ShownFile::picture(file, textPage, true).size() : film;
}

} // namespace

PagedFile::PagedFile(const QString &file) : m_file(file)
{
    if (QFileInfo(file).suffix().toLower() == "pdf"_L1) {
        m_pdf = VectorFile::open(file);
        // A PDF that can't be opened has no pages, and isPdf() is false for it.
        for (int page = 0; m_pdf && page < m_pdf->pageCount(); ++page)
            m_pages.append(m_pdf->pageSize(page).expandedTo({1, 1}));
    } else if (const QSizeF size = pictureSize(file); !size.isEmpty()) {
        m_pages.append(size);
    }
}

QImage PagedFile::image(int page, const QSize &whole, const QRect &part) const
{
    return m_pdf ? m_pdf->image(page, whole, part) : ShownFile::picture(m_file, whole, true);
}
