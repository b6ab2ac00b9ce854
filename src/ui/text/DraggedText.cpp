/*
 * Inserts first and removes afterwards, within one undo group; if nothing could be read at the new
 * place, the old text stays.
 */
#include "ui/text/DraggedText.h"

#include "ui/text/TextSurface.h"

void putDragged(TextSurface &surface, const QMimeData &data, qsizetype place, const std::function<std::optional<TextRange>()> &old)
{
    surface.store().beginUndoGroup();
    surface.setSelectedRange({place, 0});
    const bool hasArrived = surface.readSelection(data);
    if (const std::optional<TextRange> range = hasArrived ? old() : std::nullopt)
        surface.takeAway(*range);
    surface.store().endUndoGroup();
}
