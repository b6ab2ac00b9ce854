#pragma once

#include "core/markdown/EditResult.h"
#include "ui/note-editor/EditorContext.h"

/// The line that Return has divided last. Whoever joins its halves again gets it back as it was: with its marker, and without the
/// marks that each half has needed for itself.
class DividedLine {
public:
    explicit DividedLine(const EditorContext &context) : m_context(context) {}

    /// Return is going to be pressed.
    void keep(qsizetype caret);
    /// That was done, and the second half begins at the caret.
    void divided(qsizetype caret);
    /// What is to be done instead of deleting a line end; nothing where other lines meet there, or something was written in these.
    std::optional<EditResult> joined(TextRange deleted) const;

private:
    QString withoutMarker(const StructureLine &line) const;

    const EditorContext &m_context;
    QString m_line;
    qsizetype m_caret = 0; ///< in the line
    QString m_first;
    QString m_second; ///< without its marker, which may go first
};
