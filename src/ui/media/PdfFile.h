#pragma once

#include <QImage>
#include <QString>

#include <memory>

/// A PDF that is open for reading. For one thread at a time.
class PdfFile {
public:
    /// Nothing for what is no PDF, or is one that wants a password.
    static std::unique_ptr<PdfFile> open(const QString &file);
    virtual ~PdfFile() = default;

    virtual int pageCount() const = 0;
    /// In points, as the page is displayed. Pages count from 0.
    virtual QSizeF pageSize(int page) const = 0;
    /// The page on white. With `part`, only what this covers of it when the whole page has so many pixels.
    virtual QImage image(int page, const QSize &pixels, const QRect &part) const = 0;
    QImage image(int page, const QSize &pixels) const { return image(page, pixels, QRect({}, pixels)); }
};
