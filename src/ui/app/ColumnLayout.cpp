#include "ui/app/ColumnLayout.h"

void ColumnLayout::choose(Columns columns)
{
    m_shown = columns;
    m_hidSidebar = false;
}

void ColumnLayout::fit(int width, bool hasInspector)
{
    if (m_shown == Columns::All && width < fitWidth(hasInspector)) {
        m_shown = Columns::ListAndEditor;
        m_hidSidebar = true;
    } else if (m_hidSidebar && width >= fitWidth(hasInspector)) {
        choose(Columns::All);
    }
}
