/*
 * Leaves out columns the window has no width for.
 */
#include "ui/app/ColumnLayout.h"

void ColumnLayout::fit(int width, bool hasInspector)
{
    // Starting from the choice brings columns back: without inspector, all return at 820.
    m_shown = m_chosen;
    if (m_shown == Columns::All && width < fitWidth(m_shown, hasInspector))
        m_shown = Columns::ListAndEditor;
    if (m_shown == Columns::ListAndEditor && width < fitWidth(m_shown, hasInspector))
        m_shown = Columns::EditorOnly;
}
