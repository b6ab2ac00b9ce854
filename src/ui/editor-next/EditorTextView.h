#pragma once

#include "ui/editor-next/MarkdownEditor.h"
#include "ui/text/TextSurface.h"

/// The view over a `MarkdownEditor`. Selection, motions, deletions and clicks go by the editor's rules, so that the caret
/// never rests in what nobody sees and no key tears apart what is drawn as one.
class EditorTextView : public TextSurface {
    Q_OBJECT
public:
    /// The editor must outlive the view.
    explicit EditorTextView(MarkdownEditor &editor, QWidget *parent = nullptr);

    MarkdownEditor &editor() const { return m_editor; }
    const EditorContext &context() const { return m_editor.context(); }

    /// How far the text begins below the upper edge.
    static constexpr qreal topMargin = 48;
    /// Gives the text its column, and enough room below it that the last line can be scrolled to the top.
    void updateMargins();

    void setSelectedRange(TextRange range, TextAffinity affinity = TextAffinity::Downstream, bool stillSelecting = false) override;
    void scrollRangeToVisible(TextRange range) override;

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    std::optional<TextAttributes> typingAttributes(TextRange range) const override;

private:
    void applyStyle();
    void tellCaret();
    qreal visibleHeight() const;

    MarkdownEditor &m_editor;
};
