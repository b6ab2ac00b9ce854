/*
 * Works out the edit that inserts a block of Markdown at the selection. An image next to a row of
 * images joins that row, set off by a space; anything else gets lines of its own.
 */
#include "ui/editor/BlockInsertion.h"

#include "core/markdown/ImageLine.h"
#include "ui/editor/EditorHost.h"
#include "ui/text/TextSurface.h"

EditResult insertedBlock(EditorHost &host, const QString &markdown)
{
    const TextRange selection = host.surface().selectedRange();
    const PlacedBlock *placed = selection.isEmpty() ? host.blocks().at(selection.location) : nullptr;
    if (placed && placed->block->isRow() && ImageLine::tokens(markdown)) {
        const qsizetype place = selection.location - placed->range.location;
        if (place == 0)
            return {{{selection, markdown + u' '}}, {selection.location + markdown.size(), 0}};
        for (const TextRange item : placed->block->items()) {
            // What follows the last item, such as blanks, counts as its end.
            if (item.end() == place || (place == placed->block->length() && item == placed->block->items().last())) {
                const qsizetype end = placed->range.location + item.end();
                return {{{{end, 0}, u' ' + markdown}}, {end + 1 + markdown.size(), 0}};
            }
        }
    }
    const QString &text = host.surface().text();
    const StructureLine &first = host.lineAt(selection.location), &last = host.lineAt(selection.end());
    QString inserted = markdown;
    if (selection.location > first.start)
        inserted.prepend(u'\n');
    // A line break that already follows is used again, and the caret steps over it. In "ab\ncd"
    // with the caret at 2, "X" goes in as "\nX" and the caret lands at 2 + 2 + 1 = 5, before "cd".
    const bool endsLine = selection.end() >= last.contentEnd() && selection.end() < text.size();
    if (!endsLine)
        inserted += u'\n';
    return {{{selection, inserted}}, {selection.location + inserted.size() + endsLine, 0}};
}
