/*
 * Ties the text store to its line structure, folds, code colours and paragraph flow. An edit in
 * the store updates the lines, then the folds, then the colours, and marks the affected ranges as
 * invalid. Layout follows later from a zero timer, so several changes in one turn of the event
 * loop share one pass. The flow calls back through includes and paragraph to learn which lines
 * show and how they look.
 */
#include "ui/editor-next/MarkdownEditor.h"

#include "ui/editor-next/LinePainters.h"
#include "ui/editor-next/ParagraphStyler.h"

#include <QTimerEvent>

MarkdownEditor::MarkdownEditor(const EditorStyle &style, QObject *parent)
    : QObject(parent)
    , m_style(style)
    , m_lines(m_store)
    , m_reveal(m_store, m_lines)
    , m_codeColors(m_store, m_lines)
    , m_flow(m_store, *this)
    , m_folds(m_store, m_flow, m_lines)
    , m_context{m_store, m_style, m_lines, m_reveal, m_folds, m_codeColors, m_caret, m_titlePlaceholder}
{
    connect(&m_store, &TextStore::edited, this, &MarkdownEditor::storeEdited);
}

MarkdownEditor::~MarkdownEditor() = default;

void MarkdownEditor::setStyle(const EditorStyle &style)
{
    m_style = style;
    m_flow.invalidateAll();
    scheduleLayout();
    emit styleChanged();
}

void MarkdownEditor::setSyntaxMode(SyntaxReveal::Mode mode)
{
    if (m_reveal.setMode(mode))
        restyle({{0, m_store.length()}});
}

void MarkdownEditor::setHasTitleLine(bool has)
{
    m_lines.setHasTitleLine(has);
    restyle({{0, m_store.length()}});
}

void MarkdownEditor::setTitlePlaceholder(const QString &text)
{
    // Only the title's line depends on the placeholder, so nothing is restyled when the text is
    // the same or there is no title.
    if (std::exchange(m_titlePlaceholder, text) != text && m_lines.titleLine())
        restyle({m_lines.titleLine()->line});
}

void MarkdownEditor::replaceWholeText(const QString &text)
{
    // The old caret is cut to the new length: 120 in a text of 80 becomes 80.
    const qsizetype caret = std::min(m_caret.selection.location, text.size());
    m_store.setText(text);
    m_folds.reconcile(m_caret);
    emit textReplaced(caret);
    // Lays out at once instead of waiting for the timer.
    m_flow.ensureAll();
}

void MarkdownEditor::setCaret(const CaretState &caret)
{
    m_caret = caret;
    if (m_lines.caretMoved(caret))
        restyle({{0, m_store.length()}});
    restyle(m_reveal.caretMoved(caret));
    if (!caret.isComposing)
        emit caretChanged();
}

void MarkdownEditor::textDidChange()
{
    // Text still being composed is provisional, so folds and listeners wait until it is settled.
    if (m_caret.isComposing)
        return;
    m_folds.reconcile(m_caret);
    m_folds.unfold(m_caret.selection.location, false);
    emit textChanged();
}

bool MarkdownEditor::includes(TextRange line)
{
    return !m_folds.isHidden(line.location);
}

StyledParagraph MarkdownEditor::paragraph(TextRange range)
{
    const qsizetype line = m_lines.lineIndex(range.location);
    StyledParagraph paragraph = styledLine(m_context, line);
    paragraph.painter = linePainter(m_context, line, paragraph);
    return paragraph;
}

void MarkdownEditor::storeEdited(const TextEdit &edit)
{
    if (edit.changesText) {
        // The lines go first, so that folds and colours work on the structure of the new text.
        m_lines.textEdited(edit, m_caret);
        m_folds.textEdited(edit);
        restyle(m_codeColors.textEdited(edit));
    }
    scheduleLayout();
}

void MarkdownEditor::restyle(const QList<TextRange> &ranges)
{
    for (const TextRange range : ranges)
        m_flow.invalidate(range);
    if (!ranges.isEmpty())
        scheduleLayout();
}

void MarkdownEditor::scheduleLayout()
{
    if (!m_layout.isActive())
        m_layout.start(0, this);
}

void MarkdownEditor::timerEvent(QTimerEvent *event)
{
    if (event->timerId() != m_layout.timerId())
        return QObject::timerEvent(event);
    // The timer would fire again on each turn of the loop. Stopping it before the layout also lets
    // a request made meanwhile start it anew.
    m_layout.stop();
    m_flow.ensureAll();
}
