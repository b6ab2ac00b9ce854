#include "ui/note-editor/MarkdownEditor.h"

#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/LinePainters.h"
#include "ui/note-editor/ParagraphStyler.h"
#include "ui/note-editor/RuleBlock.h"
#include "ui/media/LinkedFiles.h"

#include <QTimerEvent>

namespace {

/// What is laid out in one turn at most. A note of ordinary length is done at once; a long one goes on in slices that nobody
/// feels.
constexpr qsizetype longText = 150'000;
constexpr qsizetype slice = 4'000;
constexpr int restTime = 700; ///< Nothing far away is laid out while somebody types, or drags the window's edge.

} // namespace

MarkdownEditor::MarkdownEditor(const EditorStyle &style, QObject *parent)
    : QObject(parent)
    , m_style(style)
    , m_lines(m_store)
    , m_blocks(m_store, m_lines.structure())
    , m_reveal(m_manner, m_store, m_lines, m_blocks, m_folder)
    , m_codeColors(m_store, m_lines)
    , m_flow(m_store, *this)
    , m_folds(m_store, m_lines, m_caret)
    , m_context{m_manner, m_store, m_style, m_lines, m_blocks, m_reveal, m_folds, m_codeColors, m_tableColumns, m_caret, m_folder, m_titlePlaceholder}
{
    m_flow.setVisibleBand(0, 0); // nothing is seen yet
    m_blocks.addSource(std::make_unique<RuleSource>(m_style));
    connect(&m_store, &TextStore::edited, this, &MarkdownEditor::storeEdited);
    connect(&LinkedFiles::shared(), &LinkedFiles::found, this, &MarkdownEditor::fileFound);
    connect(&m_blocks, &DrawnBlocks::looksChanged, this, &MarkdownEditor::restyle);
    // Where something looks otherwise, there may be lines to lay out.
    connect(&m_flow, &TextFlow::damaged, this, &MarkdownEditor::scheduleLayout);
}

MarkdownEditor::~MarkdownEditor() = default;

void MarkdownEditor::setManner(const EditorManner &manner)
{
    if (std::exchange(m_manner, manner) == manner)
        return;
    const DocumentStructure before = m_lines.structure();
    m_lines.setDialect(manner.dialect);
    linesRenewed(before, {});
    m_blocks.askAgain({0, m_store.length()});
    restyle({{0, m_store.length()}});
    showMarkupAtCaret();
}

void MarkdownEditor::setStyle(const EditorStyle &style)
{
    m_style = style;
    m_flow.invalidateAll();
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
    if (std::exchange(m_titlePlaceholder, text) != text && m_lines.titleLine())
        restyle({m_lines.titleLine()->line});
}

void MarkdownEditor::setFolder(const QString &folder)
{
    if (std::exchange(m_folder, folder) != folder)
        restyle({{0, m_store.length()}});
}

/// Or it is known now that it is missing. The lines with links to it show that; a short name stands in many others, too.
void MarkdownEditor::fileFound(const QString &target)
{
    const QString &text = m_store.text();
    QList<TextRange> lines;
    for (qsizetype at = text.indexOf(target); at >= 0 && !target.isEmpty(); at = text.indexOf(target, m_lines.lineAt(at).end())) {
        const TextRange line = m_lines.lineAt(at).contentRange();
        if (m_store.view(line).contains(u'['))
            lines.append(line);
    }
    restyle(lines);
    for (const TextRange line : std::as_const(lines))
        m_blocks.askAgain(line);
}

void MarkdownEditor::replaceWholeText(const QString &text, const TextStore::Rewriting &again)
{
    m_store.changeTo(text, again);
    m_folds.reconcile(true);
}

void MarkdownEditor::setCaret(const CaretState &caret)
{
    if (m_caret.isFocused != caret.isFocused)
        restyle(TableLines::around(m_context, caret.selection));
    const TextRange before = std::exchange(m_caret, caret).selection;
    // The word that was written is held against the dictionary when the caret leaves it. What is selected looks as before.
    if (m_style.checksSpelling && before != caret.selection) {
        for (const TextRange place : {before, caret.selection}) {
            if (place.isEmpty() && place.location <= m_store.length())
                restyle({place});
        }
    }
    if (!caret.isStillSelecting)
        showMarkupAtCaret();
    if (!caret.isComposing)
        emit caretChanged();
}

void MarkdownEditor::showMarkupAtCaret()
{
    const DocumentStructure before = m_lines.structure();
    if (m_lines.caretMoved(m_caret))
        linesRenewed(before, {});
    restyle(m_reveal.caretMoved(m_caret));
    restyle(m_blocks.selectionChanged(m_caret.selection));
    // Nobody selects what he can't see.
    if (!m_caret.isPoint() && m_folds.isHidden(m_caret.selection.location))
        m_folds.unfold(m_caret.selection.location);
}

void MarkdownEditor::textDidChange()
{
    if (m_store.hasMarkedText())
        return;
    if (m_caret.isComposing) // what was composed has just been kept
        setCaret({m_caret.selection, false, m_caret.isFocused});
    m_folds.reconcile();
    m_folds.unfold(m_caret.selection.location, false);
    emit textChanged();
}

bool MarkdownEditor::includes(TextRange line)
{
    return !m_folds.isHidden(line.location) && !m_blocks.isCovered(line.location);
}

StyledParagraph MarkdownEditor::paragraph(TextRange range)
{
    const qsizetype line = m_lines.lineIndex(range.location);
    StyledParagraph paragraph = m_manner.styledLine(m_context, line, m_flow.width());
    if (!m_flow.isMeasuring()) {
        colorCode(m_context, line, paragraph);
        if (!paragraph.painter)
            paragraph.painter = linePainter(m_context, line, paragraph);
    }
    return paragraph;
}

void MarkdownEditor::storeEdited(const TextEdit &edit)
{
    if (!edit.changesText)
        return;
    const DocumentStructure before = m_lines.structure();
    const auto title = m_lines.titleLine();
    m_lines.textEdited(edit, m_caret);
    m_folds.textEdited(edit);
    linesRenewed(before, edit);
    restyleTitle(title, edit);
    if (m_store.length() > longText)
        m_layout.start(restTime, this);
}

/// Whatever looks otherwise now is laid out again, and nothing else.
void MarkdownEditor::linesRenewed(const DocumentStructure &before, const TextEdit &edit)
{
    const QList<TextEdit> parts = LineBlocks::editedParts(m_lines.structure(), edit);
    const QList<TextRange> lines = LineBlocks::changedLines(before, m_lines.structure(), m_store.text(), parts);
    QList<TextRange> edited, all = lines;
    for (const TextEdit &part : parts) {
        edited.append(part.range);
        all += TableLines::around(m_context, part.range);
    }
    all += m_blocks.textEdited(edit, edited, lines);
    all += m_reveal.textEdited(edit, edited + lines);
    all += m_codeColors.textEdited(edit);
    // Last: the view may lay lines out at once, and every part has to know them by then.
    restyle(all);
}

/// A line that has become the title, or is it no longer.
void MarkdownEditor::restyleTitle(const std::optional<TitleLine::Location> &before, const TextEdit &edit)
{
    const auto start = [](const std::optional<TitleLine::Location> &title) {
        return title ? std::optional(title->line.location) : std::nullopt;
    };
    auto old = start(before);
    if (old)
        old = edit.moved(*old);
    const auto now = start(m_lines.titleLine());
    if (old == now)
        return;
    for (const auto &place : {old, now}) {
        if (place)
            restyle({m_lines.lineAt(*place).range()});
    }
}

void MarkdownEditor::restyle(const QList<TextRange> &ranges)
{
    if (!ranges.isEmpty())
        m_flow.invalidate(ranges);
}

void MarkdownEditor::scheduleLayout()
{
    const qreal width = std::exchange(m_laidOutWidth, m_flow.width());
    if (width > 0 && width != m_laidOutWidth && m_store.length() > longText)
        m_layout.start(restTime, this);
    else if (!m_layout.isActive())
        m_layout.start(0, this);
}

void MarkdownEditor::timerEvent(QTimerEvent *event)
{
    if (event->timerId() != m_layout.timerId())
        return QObject::timerEvent(event);
    m_layout.stop();
    if (m_store.length() <= longText)
        m_flow.ensureAll();
    else if (m_flow.ensureSome(slice))
        scheduleLayout();
}
