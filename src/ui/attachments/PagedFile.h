#pragma once

#include "ui/media/VectorFile.h"

#include <QImage>
#include <QList>
#include <QString>

#include <optional>

/// A file as the preview shows it: the pages of a PDF, or one page with the picture that there is of any other file. Takes its
/// time. For one thread at a time.
class PagedFile {
public:
    explicit PagedFile(const QString &file);

    /// The sizes of the pages: in points for a PDF, else in the picture's own pixels. Empty when there is nothing to show.
    const QList<QSizeF> &pages() const { return m_pages; }
    bool isPdf() const { return m_pdf.has_value(); }
    /// What `part` covers of the page when all of it has the size `whole`. A picture always comes as a whole.
    QImage image(int page, const QSize &whole, const QRect &part) const;

private:
    QString m_file;
    std::optional<VectorFile> m_pdf;
    QList<QSizeF> m_pages;
};
