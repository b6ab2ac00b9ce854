#pragma once

#include <QImage>
#include <QString>

#include <optional>

/// Reads image files. Any thread may ask; what the content is counts, not the file's name.
namespace PictureFile {

/// The size in logical pixels, read from the file's head: upright, and as large as the file's own resolution says.
std::optional<QSizeF> size(const QString &file);

/// The same in the picture's own pixels.
std::optional<QSize> pixels(const QString &file);

/// The picture, upright, scaled to fit into `box`. Of a moving one, its first picture. Null for a file that is none.
QImage read(const QString &file, const QSize &box);

} // namespace PictureFile
