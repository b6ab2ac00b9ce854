#pragma once

#include <QSizeF>

#include <optional>

class QIODevice;

/// How many pixels an inch a picture says that it has, across and down. `QImage` can't tell that from its own default.
///
/// Only PNG, JPEG and TIFF files say so here.
std::optional<QSizeF> pictureDensity(QIODevice &file);
