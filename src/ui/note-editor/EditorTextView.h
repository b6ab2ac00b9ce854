#pragma once

#include "ui/note-editor/BegunLine.h"
#include "ui/note-editor/CutText.h"
#include "ui/note-editor/DividedLines.h"
#include "ui/note-editor/MarkdownEditor.h"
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
    const EditorContext &context() const { return m_editor.context(); }

    const EditorStyle &editorStyle() const override { return m_editor.style(); }
    const DocumentStructure &structure() const override { return context().lines.structure(); }
    DrawnBlocks &blocks() const override { return m_editor.blocks(); }
    bool hasTitleLine() const override { return context().lines.hasTitleLine(); }
    bool isFolded(TextRange lines) const override;
    void unfold(qsizetype offset) override { m_editor.folds().unfold(offset); }
    void toggleFold(qsizetype heading) override;
    std::optional<InlineSpan> linkAt(qsizetype offset) const override;
    bool isWritingIn(const InlineSpan &link) const override;
    bool drawsTables() const override { return context().manner.tables == TableMode::Grid; }
    bool hasOneTableMenu() const override { return context().manner.hasOneTableMenu; }
    bool cellsAreText() const override { return context().manner.cellsAreText; }

    TextCaret caretAt(QPointF point) const override;
    QList<QRectF> textRects(TextRange range) const override;
    void scrollRangeToVisible(TextRange range) override;
    void setSelectedRange(TextRange range, TextAffinity affinity = TextAffinity::Downstream, bool stillSelecting = false) override;
    void insertText(const QString &text, std::optional<TextRange> replacementRange = {}) override;
    void setMarkedText(const QString &text, TextRange selectedRange, std::optional<TextRange> replacementRange = {}) override;
    std::unique_ptr<QMimeData> writeSelection() const override;
    void takeAway(TextRange range) override;
    std::optional<QString> replacementFor(TextRange range, const QString &text) const override;
    TextRange shownPart(TextRange selection) const override { return SelectionRules::shownPart(context(), selection); }
    Piece piece(TextRange selection) const override;
    void replacePiece(TextRange range, const QString &markdown) override;
    bool performCommand(Command command) override;

    void moveCaret(Motion motion, bool extends = false) override;
    void deleteTo(Motion motion) override;
    void transpose() override;

protected:
    QString textToPaste(const QMimeData &data, bool asPlainText) const override;
    bool insertPasted(const QString &text) override;

    void insertFinished(const QString &text, std::optional<TextRange> replacementRange) override;
    void insertNewline() override;
    void deleteText(TextRange range) override;
    qsizetype wordEdge(qsizetype from, bool forward) const override;
    qsizetype deletedWordEdge(qsizetype from, bool forward) const override;
    TextRange selectionRange(TextRange proposed, SelectionGranularity granularity) const override;
    std::optional<TextAttributes> typingAttributes(TextRange range) const override;
    QList<QRectF> selectionRects(const QRectF &area) const override;

private:
    std::optional<QRectF> rectInBlock(TextRange range) const;
    void tellCaret();

    void moveSeen(Motion motion, bool extends);
    void moveToLine(Motion motion);
    TextRange withoutCode(TextRange range, bool selectsRest);
    TextRange withoutWholeLines(TextRange range, bool selectsRest = true);
    TextRange withoutPictures(TextRange range);
    TextRange placeForText();
    bool selectsWithinBlock() const;
    const PlacedBlock *partAt(qsizetype place) const;
    QString copiedParts(const PlacedBlock *first, const PlacedBlock *last) const;
    bool replaceWithMarkup(TextRange range, const QString &text);
    QList<TextReplacement> numbersWithout(TextRange range) const;
    void renumber(const QList<TextReplacement> &numbers);
    void deletePart(TextRange range);
    bool joinHalves(TextRange deleted);
    void deleteAsRuled(TextRange range);
    bool applyDeletionRule(bool forward);
    bool deletesSingly(bool forward);
    bool takesBackMark();
    bool deleteToLineStart(qsizetype lineStart);
    bool insertLines(const QString &lines, const QList<TextReplacement> &numbers);
    bool insertWords(const QString &words);
    bool bringBackCut();
    QString belowFence(const QString &pasted);
    void lengthenFences(const QString &pasted);
    bool partFromItem();
    bool goOnWithItem(const QString &typed);
    TextRange prepareComposing(const QString &text);
    bool needsSpace(qsizetype place, const QString &typed) const;
    bool repeatsTitleMarker(qsizetype place) const;
    bool hasFootnotes() const { return context().manner.dialect != Dialect::Classic; }
    std::optional<qsizetype> typingPlace() const;
    bool make(const std::optional<EditResult> &result);
    bool writeBehindStyles(const QString &blanks);
    void addMissingFootnote();
    void goOnBehindReference(const QString &typed);
    void giveUpComposing();

    MarkdownEditor &m_editor;
    BegunLine m_begunLine;
    DividedLines m_dividedLines;
    CutText m_cutText;
    bool m_takesHiddenMarkers = false; ///< A key extends the selection.
    bool m_madeRoomToCompose = false;  ///< A line or a blank was added for text that may never come.
    bool m_composesOverSelection = false;
    bool m_hasBegunNote = false; ///< The caret went to the new note of a reference that was just typed.
    TextRange m_typedMarks; ///< just before the caret; they may have closed a style, and be out of sight
    std::optional<TextRange> m_gap; ///< What a word that was just deleted has left before the caret, and what another one has to come before or replace.
};
