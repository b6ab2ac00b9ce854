#pragma once

#include <QRectF>

/// Where a searched word stands in a picture or on a page.
struct HitBox {
    int page = 0; ///< of a PDF, from 0
    /// Relative to the picture or page as it is displayed: from 0 to 1, from the upper left corner.
    QRectF normalizedRect;

    friend bool operator==(const HitBox &, const HitBox &) = default;
};
