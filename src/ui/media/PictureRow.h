#pragma once

#include <QList>
#include <QSizeF>

#include <optional>

/// How pictures that stand alone in a line share its width.
///
/// Sizes are logical pixels. A picture is never shown larger than it is.
namespace PictureRow {

inline constexpr int gap = 8; ///< between two pictures

struct Picture {
    QSizeF size;                     ///< its natural size
    std::optional<qreal> width = {}; ///< as the note fixes it
};

/// How wide pictures may get.
struct Room {
    qreal width = 0;
    std::optional<qreal> preferred = {}; ///< the width that the settings ask for; without one pictures are also kept low
};

enum class Sharing {
    Height, ///< all pictures of a row are equally high
    None,   ///< each keeps its own size as far as they fit
};

/// The size of one picture; empty for one without a size.
QSize size(const Picture &picture, const Room &room);
/// The sizes of all pictures of a row. The row is as high as the highest.
QList<QSize> sizes(const QList<Picture> &pictures, const Room &room, Sharing sharing = Sharing::Height);

} // namespace PictureRow
