#pragma once

#include "base/TextRange.h"

#include <QStringView>

/// Where a number sign begins a tag, as far as that depends on more than the signs beside it.
namespace TagPlaces {

/// The part of a line that can hold tags: none in the definition of a reference or in a style sheet, and not what belongs to a
/// link's label that goes on in another line.
TextRange in(QStringView text, TextRange line);

} // namespace TagPlaces
