#pragma once

#include "ui/editor-next/MarkdownEditor.h"
#include "ui/text/TextSurface.h"

/// The view over a `MarkdownEditor`. Selection, motions, deletions and clicks go by the editor's rules, so that the caret
/// never rests in what nobody sees, and no key tears apart what is drawn as one.
class EditorTextView : public TextSurface {
    Q_OBJECT
public:
    /// The editor must outlive the view.
    explicit EditorTextView(MarkdownEditor &editor, QWidget *parent = nullptr);

    MarkdownEditor &editor() const { return m_editor; }
    const EditorContext &context() const { return m_editor.context(); }

    /// How far the text begins below the upper edge.
    static constexpr qreal topMargin = 48;
    void scrollRangeToVisible(TextRange range) override;

    void setSelectedRange(TextRange range, TextAffinity affinity = TextAffinity::Downstream, bool stillSelecting = false) override;
    void insertText(const QString &text, std::optional<TextRange> replacementRange = {}) override;
    void setMarkedText(const QString &text, TextRange selectedRange, std::optional<TextRange> replacementRange = {}) override;
    std::unique_ptr<QMimeData> writeSelection() const override;
    void takeAway(TextRange range) override;

    void moveCaret(Motion motion, bool extends = false) override;
    void deleteTo(Motion motion) override;
    void transpose() override;

protected:
    bool insertPasted(const QString &text) override;

    void deleteText(TextRange range) override;
    TextRange selectionRange(TextRange proposed, SelectionGranularity granularity) const override;
    void mouseDown(QMouseEvent *event, int clicks) override;
    std::optional<TextAttributes> typingAttributes(TextRange range) const override;
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void applyStyle();
    void tellCaret();
    qreal visibleHeight() const;
    void updateMargins();

    void moveSeen(Motion motion, bool extends);
    void moveToLine(Motion motion);
    bool replaceWithMarkup(TextRange range, const QString &text);
    bool applyDeletionRule(bool forward);
    bool deletesSingly(bool forward);
    bool deleteToLineStart(qsizetype lineStart);
    void giveUpComposing();
    void toggleTask(const StructureLine &line);

    MarkdownEditor &m_editor;
    bool m_takesHiddenMarkers = false; ///< A key extends the selection.
    bool m_madeRoomToCompose = false;  ///< An empty line was added for text that may never come.
    bool m_composesOverSelection = false;
};
