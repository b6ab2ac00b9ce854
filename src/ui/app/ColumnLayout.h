#pragma once

#include "base/Choices.h"

/// Which columns the window shows: what the user chose, less the sidebar, and then the note list, while the window is too narrow for them.
/// The inspector on the right comes and goes by itself.
class ColumnLayout {
public:
    using Columns = ShownColumns;

    struct Width {
        int least, ideal, most;
    };
    static constexpr Width sidebar{192, 216, 360};
    static constexpr Width noteList{200, 288, 520};
    static constexpr Width inspector{216, 220, 340};
    static constexpr int leastEditor(bool hasInspector) { return hasInspector ? 400 : 424; }
    /// What these columns need.
    static constexpr int fitWidth(Columns columns, bool hasInspector)
    {
        return (columns == Columns::All ? sidebar.least : 0) + (columns == Columns::EditorOnly ? 0 : noteList.least) + leastEditor(hasInspector)
            + (hasInspector ? inspector.least : 0) + 4;
    }

    explicit ColumnLayout(Columns chosen = Columns::All) : m_chosen(chosen), m_shown(chosen) {}

    Columns chosen() const { return m_chosen; }
    Columns shown() const { return m_shown; }
    void choose(Columns columns) { m_chosen = m_shown = columns; }
    /// The window is this wide now.
    void fit(int width, bool hasInspector);

private:
    Columns m_chosen, m_shown;
};
