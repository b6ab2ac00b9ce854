/*
 * Gives each line an empty painter, whatever its style or place.
 */
#include "ui/editor-next/LinePainters.h"

std::shared_ptr<const LinePainter> linePainter(const EditorContext &, qsizetype, const StyledParagraph &) { return {}; }
