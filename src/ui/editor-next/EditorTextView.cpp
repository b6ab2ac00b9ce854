/*
 * Joins the text view to its `MarkdownEditor`. Selection, focus and edits are told to the editor;
 * replaced text, a caret pushed out of a fold and a new style come back from it. Ranges given to
 * `setSelectedRange` are adjusted by the rules first. The margins hang on the size of the
 * viewport, so they are renewed with the style and whenever the view or its parent is resized.
 */
#include "ui/editor-next/EditorTextView.h"

#include "ui/editor-next/SelectionRules.h"
#include "ui/text/TextScrollArea.h"

#include <QEvent>

#include <cmath>

EditorTextView::EditorTextView(MarkdownEditor &editor, QWidget *parent)
    : TextSurface(editor.store(), editor.flow(), parent)
    , m_editor(editor)
{
    connect(this, &TextSurface::selectionChanged, this, &EditorTextView::tellCaret);
    connect(this, &TextSurface::focusChanged, this, &EditorTextView::tellCaret);
    connect(this, &TextSurface::textChanged, &m_editor, &MarkdownEditor::textDidChange);
    connect(&m_editor, &MarkdownEditor::textReplaced, this, [this](qsizetype caret) { setSelectedRange({caret, 0}); });
    connect(&m_editor.folds(), &HeadingFolds::caretPushedOut, this, [this](qsizetype place) { setSelectedRange({place, 0}); });
    connect(&m_editor, &MarkdownEditor::styleChanged, this, &EditorTextView::applyStyle);
    // The signal tells only of later changes.
    applyStyle();
}

void EditorTextView::tellCaret()
{
    m_editor.setCaret({selectedRange(), hasMarkedText(), isFocused()});
}

void EditorTextView::applyStyle()
{
    const EditorStyle &style = m_editor.style();
    setColors({style.background, style.text, style.caret, style.selection, {}});
    updateMargins();
}

// Selection

void EditorTextView::setSelectedRange(TextRange range, TextAffinity affinity, bool stillSelecting)
{
    // While an input method composes, the range is taken as it comes. The rules compare it with
    // the present selection, so this must precede the call below.
    if (!hasMarkedText())
        range = SelectionRules::adjusted(context(), selectedRange(), range);
    TextSurface::setSelectedRange(range, affinity, stillSelecting);
}

std::optional<TextAttributes> EditorTextView::typingAttributes(TextRange range) const
{
    return context().folds.typingAttributes(range.location);
}

// Geometry

qreal EditorTextView::visibleHeight() const
{
    return scrollArea() ? scrollArea()->viewport()->height() : 0;
}

void EditorTextView::updateMargins()
{
    const EditorStyle &style = m_editor.style();
    QMarginsF margins = style.margins(scrollArea() ? scrollArea()->viewport()->width() : width(), topMargin);
    // Lets the last line be scrolled up to the top margin: a height of 800 and lines of 24 leave
    // 800 − 48 − 24 = 728. In a low window or without a scroll area, the top margin is the least.
    margins.setBottom(std::max(topMargin, std::floor(visibleHeight() - topMargin - style.lineHeight)));
    setTextMargins(margins);
}

bool EditorTextView::event(QEvent *event)
{
    const bool handled = TextSurface::event(event);
    // Installing the filter again on the same parent doesn't double it.
    if (event->type() == QEvent::ParentChange && parentWidget())
        parentWidget()->installEventFilter(this);
    return handled;
}

/// The room below the text depends on the height of the window, which doesn't change the view's own size.
bool EditorTextView::eventFilter(QObject *watched, QEvent *event)
{
    // A former parent may still send its events here; only the present one counts.
    if (watched == parentWidget() && event->type() == QEvent::Resize)
        updateMargins();
    return TextSurface::eventFilter(watched, event);
}

void EditorTextView::resizeEvent(QResizeEvent *event)
{
    updateMargins();
    TextSurface::resizeEvent(event);
}

/// With some of the text around it, so that nobody writes at the very edge.
void EditorTextView::scrollRangeToVisible(TextRange range)
{
    const qreal visible = visibleHeight();
    if (visible <= 0)
        return TextSurface::scrollRangeToVisible(range);
    const auto line = [this](qsizetype offset) {
        // The view's own caret is passed whole, anything else as an offset kept within the text.
        const TextCaret place = offset == caret().offset ? caret() : TextCaret{std::clamp<qsizetype>(offset, 0, text().size())};
        return flow().caretRect(place).translated(textOrigin());
    };
    // A height of 400 gives 96 below and 48 above; one of 160 gives 40 and 20, so that the line
    // itself still has room.
    const qreal below = std::min(96.0, std::floor(visible / 4));
    const qreal above = std::min(topMargin, std::floor(visible / 8));
    const QRectF start = line(range.location);
    const QRectF all = start.united(line(range.end()));
    // What doesn't fit with its surroundings is shown from its start.
    const QRectF wanted = all.height() + above + below > visible ? start : all;
    // Lies at the left edge of what is visible, one wide, so that nothing scrolls sideways.
    const QRectF target(visiblePart().left(), wanted.top() - above, 1, wanted.height() + above + below);
    scrollRectToVisible(target.intersected(QRectF(rect())));
}
