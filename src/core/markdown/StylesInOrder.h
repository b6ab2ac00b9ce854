#pragma once

#include "core/markdown/Letters.h"

/// Styles written in one order, so that no marks run into each other: highlight outermost, then strike-through, bold, and italic, which
/// ends wherever bold begins or ends.
namespace StylesInOrder {

/// Letters with the styles that they have, but new marks for these around some letters and all that their marks would touch.
Letters written(Letters line, size_t first, size_t end);

} // namespace StylesInOrder
