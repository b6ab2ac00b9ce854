#include "ui/app/ColumnLayout.h"

using namespace Qt::StringLiterals;

ColumnLayout::Columns ColumnLayout::named(const QString &name)
{
    if (name == "listAndEditor"_L1)
        return Columns::ListAndEditor;
    return name == "editorOnly"_L1 ? Columns::EditorOnly : Columns::All;
}

QString ColumnLayout::name(Columns columns)
{
    switch (columns) {
    case Columns::All: return u"all"_s;
    case Columns::ListAndEditor: return u"listAndEditor"_s;
    case Columns::EditorOnly: return u"editorOnly"_s;
    }
    return {};
}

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
