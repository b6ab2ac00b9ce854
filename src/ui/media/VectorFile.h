#pragma once

#include <QImage>
#include <QList>
#include <QString>

#include <optional>

/// A PDF or an SVG drawing.
///
/// Such files can lead whoever draws them into endless work, or have them take all memory. So a program of its own does it, and is
/// ended after ten seconds; the file counts as unreadable then. One program serves file after file. Any thread may ask.
class VectorFile {
public:
    /// Nothing for what is neither, or wants a password.
    static std::optional<VectorFile> open(const QString &file);

    int pageCount() const { return int(m_pages.size()); }
    /// As the page is displayed: in points, a drawing in logical pixels. Pages count from 0; a drawing is one.
    QSizeF pageSize(int page) const { return m_pages[page]; }
    /// A page of a PDF on white, a drawing on nothing. With `part`, only what this covers of it when the whole page has so many pixels.
    QImage image(int page, const QSize &pixels, const QRect &part) const;
    QImage image(int page, const QSize &pixels) const { return image(page, pixels, QRect({}, pixels)); }

private:
    VectorFile(const QString &file, const QList<QSizeF> &pages) : m_file(file), m_pages(pages) {}

    QString m_file;
    QList<QSizeF> m_pages;
};
