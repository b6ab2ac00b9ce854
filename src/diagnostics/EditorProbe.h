#pragma once

#include "diagnostics/EditingProbe.h"
#include "diagnostics/TestedEditor.h"
#include "ui/editor-classic/ClassicManner.h"
#include "ui/note-editor/EditorController.h"
#include "ui/note-editor/EditorTextView.h"
#include "ui/note-editor/SyntaxReveal.h"
#include "ui/writing/table/TableEditor.h"

#include <QMap>

/// A whole editor in a window that nobody sees, driven the way keys, menus and the input method do.
class EditorProbe : public EditingProbe {
public:
    EditorProbe(const QString &text, TextRange selection, SyntaxReveal::Mode symbols = SyntaxReveal::Mode::Hidden, const QString &folder = {},
                bool hasTitleLine = true, EditorController::Manner manner = TestedEditor::manner);

    void perform(const QString &command) override;
    void type(const QString &text) override;
    QString text() const override { return m_editor.displayedText(); }
    TextRange selection() const override { return m_editor.caretSelection(); }

    void paste(const QString &text);
    /// Behind the text in a cell of the first table, as "row,column".
    void clickCell(const QString &cell);
    /// A click on the character there.
    void click(qsizetype offset);
    void clickAt(QPointF point);
    /// What the mouse's pointer looks like there.
    Qt::CursorShape pointerOver(qsizetype offset);
    /// Folds the heading that begins with this text, or opens it.
    void toggleFold(const QString &heading);
    QList<TextRange> foldedText() const;
    /// Where each line that isn't left out begins, and its height in the container.
    QMap<qsizetype, qreal> lineTops();

    EditorController &editor() { return m_editor; }
    EditorTextView &view() const { return static_cast<EditorTextView &>(*m_editor.textSurface()); }
    const EditorContext &context() const { return view().context(); }
    /// Where the keys go: the note, or the open cell of a table.
    TextSurface &input();
    int changes() const { return m_changes; }

    /// What the editor hears of other notes, and what it asks for: for the check to fill.
    EditorSources sources;
    EditorRequests requests;

private:
    QPointF middleOf(qsizetype offset);

    int m_changes = 0; ///< That the session was told of.
    quint64 m_clickTime = 10'000;
    EditorController m_editor;
};
