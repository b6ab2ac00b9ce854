#pragma once

#include "ui/text/TextTool.h"
#include "ui/writing/EditorHost.h"

/// Follows the links in the cell that is written in, for the note that the table stands in.
class CellLinks : public TextTool {
public:
    CellLinks(EditorHost &note, EditorHost &cell) : m_note(note), m_cell(cell) {}

    /// Whether a click in a table of that note is for the links there.
    static bool opensLinks(const Click &click, const EditorHost &note);

    std::function<void()> clickAction(const Click &click) override;
    /// Puts "open the link" before a menu's other items, where there is one.
    void addTo(QMenu &menu, QPointF point);

private:
    EditorHost &m_note;
    EditorHost &m_cell;
};
