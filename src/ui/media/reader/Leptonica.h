#pragma once

#include <QImage>

#include <leptonica/allheaders.h>

#include <memory>

/// Pictures of the library that Tesseract stands on.
namespace Leptonica {

struct Free {
    void operator()(Pix *picture) const { pixDestroy(&picture); }
};
using Picture = std::unique_ptr<Pix, Free>;

/// In steps of grey.
Picture taken(const QImage &picture);

} // namespace Leptonica
