#pragma once

#include "ui/writing/EditorHost.h"

#include <QObject>

/// A table that is being written as text. It stays text until the caret leaves it; then it is put in order, and shows as a grid.
class TypedTable : public QObject {
public:
    explicit TypedTable(EditorHost &host);

    /// Whether a table that has just come into being was typed, rather than pasted or brought back by undo.
    bool claims(TextRange table);
    /// The caret has left it: nothing is claimed any longer. Where it stands, if it is still a table.
    std::optional<TextRange> left();

private:
    void textMoved(const TextEdit &edit);
    std::optional<TextRange> tableAt(qsizetype start) const;

    EditorHost &m_host;
    std::optional<qsizetype> m_start;
    std::optional<TextRange> m_typed; ///< While an edit is being told around.
};
