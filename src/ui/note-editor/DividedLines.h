#pragma once

#include "core/markdown/EditResult.h"
#include "ui/note-editor/EditorContext.h"

#include <QList>

/// The lines that Return has divided lately. Whoever joins the halves of one again gets it back as it was: with its marker, and
/// without the marks that each half has needed for itself.
class DividedLines {
public:
    explicit DividedLines(const EditorContext &context) : m_context(context) {}

    /// Return was pressed, and has put a line end into a line, or done something else. The second half begins at the caret.
    void add(const QString &line, qsizetype caretInLine, qsizetype linesBefore, qsizetype caret);
    /// What is to be done instead of deleting a line end; nothing where other lines meet there, or something was written in these.
    std::optional<EditResult> joined(TextRange deleted) const;

private:
    struct Line {
        qsizetype start = 0;
        QString text;
        qsizetype caret = 0;
        QString first;
        QString second; ///< without its marker, which may go first
    };
    QString withoutMarker(const StructureLine &line) const;

    const EditorContext &m_context;
    QList<Line> m_lines; ///< the last one first
};
