#pragma once

#include "diagnostics/ShownLines.h"
#include "ui/note-editor/MarkdownEditor.h"

/// A note in the editor's engine, without a view: for checks of what it shows.
struct ShownNote {
    QString text;
    MarkdownEditor editor{EditorStyle()};

    ShownNote(const QString &text, SyntaxReveal::Mode mode);

    void moveTo(qsizetype offset);
    void moveTo(const QString &part, qsizetype behind = 0) { moveTo(text.indexOf(part) + behind); }
    void setMode(SyntaxReveal::Mode mode);
    /// The line that holds the first such text.
    TextFlow::PlacedLine lineWith(const QString &part) { return ShownLines::with(editor.flow(), part); }
    /// Whether a character is drawn, counted from the first such text.
    bool shows(const QString &part, qsizetype behind = 0) { return !ShownLines::style(editor.flow(), part, behind).hidden; }
    QList<qreal> lineTops();
};
