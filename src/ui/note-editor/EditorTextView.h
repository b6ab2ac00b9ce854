/*
 * Joins the state of a `MarkdownEditor` with the input and drawing of a `MarkdownSurface`.
 * Questions about style, structure, blocks and folds are answered from the editor, which keeps
 * that state, so the view itself holds little more than its helpers. Overridden motions and edits
 * apply the rules first and then mostly call the surface's own version. The helpers share the view
 * and the editor's context, and several of them also work through one another.
 */
#pragma once

#include "ui/note-editor/Composing.h"
#include "ui/note-editor/Deletions.h"
#include "ui/note-editor/EditGate.h"
#include "ui/note-editor/MarkdownEditor.h"
#include "ui/note-editor/Pasting.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/writing/MarkdownSurface.h"

/// The view over a `MarkdownEditor`. Selection, motions, deletions and clicks go by the editor's rules, so that the caret
/// never rests in what nobody sees, and no key tears apart what is drawn as one.
class EditorTextView : public MarkdownSurface {
    Q_OBJECT
public:
    /// The editor must outlive the view.
    explicit EditorTextView(MarkdownEditor &editor, QWidget *parent = nullptr);

    MarkdownEditor &editor() const { return m_editor; }
    // The helpers are built with this same context, so view and helpers judge by one state.
    const EditorContext &context() const { return m_editor.context(); }

    const EditorStyle &editorStyle() const override { return m_editor.style(); }
    const DocumentStructure &structure() const override { return context().lines.structure(); }
    DrawnBlocks &blocks() const override { return m_editor.blocks(); }
    bool hasTitleLine() const override { return context().lines.hasTitleLine(); }
    bool isFolded(TextRange lines) const override;
    // Opens every fold around the offset, not just the innermost one, since an outer fold would
    // still hide it.
    void unfold(qsizetype offset) override { m_editor.folds().unfold(offset); }
    void toggleFold(qsizetype heading) override;
    std::optional<InlineSpan> linkAt(qsizetype offset) const override;
    bool isWritingIn(const InlineSpan &link) const override;
    // With `Tabs` and `Cells` a table stays lines of text, so only the grid counts as drawn.
    bool drawsTables() const override { return context().manner.tables == TableMode::Grid; }
    bool hasOneTableMenu() const override { return context().manner.hasOneTableMenu; }
    bool cellsAreText() const override { return context().manner.cellsAreText; }

    TextCaret caretAt(QPointF point) const override;
    QList<QRectF> textRects(TextRange range) const override;
    void scrollRangeToVisible(TextRange range) override;
    // The range that is set may differ from the one given, so callers should read
    // `selectedRange()` afterwards instead of relying on their argument.
    void setSelectedRange(TextRange range, TextAffinity affinity = TextAffinity::Downstream, bool stillSelecting = false) override;
    void insertText(const QString &text, std::optional<TextRange> replacementRange = {}) override;
    void setMarkedText(const QString &text, TextRange selectedRange, std::optional<TextRange> replacementRange = {}) override;
    std::unique_ptr<QMimeData> writeSelection() const override;
    void takeAway(TextRange range) override;
    // Nothing means that the range must not be replaced; otherwise it is the text as it has to be
    // written there.
    std::optional<QString> replacementFor(TextRange range, const QString &text) const override;
    TextRange rowAround(TextRange range) const override;
    TextRange shownPart(TextRange selection) const override { return SelectionRules::shownPart(context(), selection); }
    Piece piece(TextRange selection) const override;
    void replacePiece(TextRange range, const QString &markdown) override;
    // Opens a fold below the caret's line first, which `putInLate` doesn't do.
    void putIn(const std::function<void()> &edit) override;
    void putInLate(TextRange place, const Fitting &fitting) override { m_gate.passLate(place, fitting); }
    EditResult linesAt(TextRange place, const QString &lines) const override { return m_edits.linesAt(place, lines); }
    // True also where the gate lets nothing happen, so it doesn't tell whether the text has
    // changed.
    bool takeCommand(Command command) override;
    bool performCommand(Command command) override;

    void moveCaret(Motion motion, bool extends = false) override;
    void deleteTo(Motion motion) override;
    void transpose() override;

protected:
    QString selectedWords() const override;
    bool insertPasted(const QString &text) override;

    void insertFinished(const QString &text, std::optional<TextRange> replacementRange) override;
    bool seesMarks() const override;
    void insertNewline() override;
    void deleteText(TextRange range) override;
    qsizetype wordEdge(qsizetype from, bool forward) const override;
    qsizetype deletedWordEdge(qsizetype from, bool forward) const override;
    TextRange selectionRange(TextRange proposed, SelectionGranularity granularity) const override;
    std::optional<TextAttributes> typingAttributes(TextRange range) const override;
    QList<QRectF> selectionRects(const QRectF &area) const override;

private:
    // In the same coordinates as `textRects`, with the text's origin added.
    std::optional<QRectF> rectInBlock(TextRange range) const;
    void tellCaret();
    void moveSeen(Motion motion, bool extends);
    void moveToLine(Motion motion);
    // Leaves out the line's marker if the range covers it to its end and stays in that line.
    TextRange textOfLine(TextRange range) const;

    // Not owned. The helpers below are built from its context.
    MarkdownEditor &m_editor;
    // The order of these members is the order in which they are built: a helper must stand below
    // those that its constructor takes.
    EditGate m_gate;
    WholeEdits m_edits;
    Typing m_typing;
    Composing m_composing;
    Deletions m_deletions;
    Pasting m_pasting;
    // Set only while `moveSeen` runs, and read by `setSelectedRange` to tell a step from a jump.
    bool m_isStep = false; ///< A key leads one character on.
};
