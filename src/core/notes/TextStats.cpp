/*
 * Gives the same value-initialised `TextStats` for any text.
 */
#include "core/notes/TextStats.h"

#include "base/Characters.h"

TextStats TextStats::of(QStringView) { return {}; }
