#include "ui/note-editor/Deletions.h"

#include "core/markdown/ListNumbers.h"
#include "ui/commands/CopiedData.h"
#include "ui/note-editor/CopyRules.h"
#include "ui/note-editor/DeletedRanges.h"
#include "ui/note-editor/DeletionRules.h"
#include "ui/note-editor/FollowingNumbers.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/writing/MarkdownSurface.h"

#include <QMimeData>

void Deletions::erase(TextRange range)
{
    const auto erase = [&] {
        if (!joinHalves(range))
            m_edits.erase(range);
    };
    // A selection may come back: cut, or copied and deleted. That a part of it stays, which something else needs, is no matter.
    if (range.isEmpty() || range != m_surface.selectedRange() || m_surface.hasMarkedText())
        return erase();
    const TextRange chosen = m_gate.chosen().contains(range) && m_gate.chosen().end() <= m_surface.store().length() ? m_gate.chosen() : range;
    const QString before = m_surface.text(), copied = CopyRules::copied(m_context, chosen).markdown, marker = joinedMarker(range);
    erase();
    m_cutText.remember(before, chosen, m_surface.text(), m_surface.selectedRange().location, copied, marker);
}

/// What goes of an item or the like whose text joins another line. The marks of a quote come by themselves.
QString Deletions::joinedMarker(TextRange deleted) const
{
    const StructureLine first = m_context.lines.lineAt(deleted.location), last = m_context.lines.lineAt(deleted.end());
    const qsizetype start = last.start + (last.quote ? last.quote->markersLength : 0), text = SelectionRules::textStart(m_context, last);
    const bool joins = first.start != last.start && deleted.end() <= text && !DeletedRanges::wholeLines(m_context, deleted);
    return joins && start < text ? m_surface.store().view(TextRange::between(start, text)).toString() : QString();
}

/// Whether a line end goes that Return has put into a line, which then is what it was.
bool Deletions::joinHalves(TextRange deleted)
{
    const auto line = m_surface.hasMarkedText() ? std::nullopt : m_typing.joined(deleted);
    if (!line)
        return false;
    m_gate.bringsBack();
    m_surface.store().beginUndoGroup();
    QList<TextReplacement> numbers = ListNumbers::without(deleted, m_surface.text());
    for (TextReplacement &number : numbers)
        number.range.location -= m_surface.text().size(); // they stand below
    m_surface.apply(*line);
    FollowingNumbers::write(m_surface, numbers);
    m_surface.store().endUndoGroup();
    return true;
}

/// Nothing else goes along but the number of an item that joins the one above.
void Deletions::eraseOnly(TextRange range)
{
    m_surface.store().beginUndoGroup();
    const QList<TextReplacement> numbers = FollowingNumbers::without(m_context, range);
    if (!m_edits.replace(range, {}))
        m_surface.TextSurface::insertText({}, range);
    FollowingNumbers::write(m_surface, numbers);
    m_surface.store().endUndoGroup();
}

/// The line end and the marker before a caret in an item with code below, which would have no place without that marker.
TextRange Deletions::markerOfCode(qsizetype caret) const
{
    const StructureLines &lines = m_context.lines.lines();
    const qsizetype index = m_context.lines.lineIndex(caret);
    qsizetype below = index + 1;
    while (below < lines.size() && lines[below].contentLength == 0)
        ++below;
    const bool isAtText = index > 0 && lines[index].kind.isListItem() && caret == lines[index].start + lines[index].kind.marker;
    const bool hasCode = below < lines.size() && lines[below].codeBlock && m_surface.text()[lines[below].start].isSpace();
    return isAtText && hasCode ? TextRange::between(lines[index - 1].contentEnd(), caret) : TextRange{caret, 0};
}

bool Deletions::applyRule(bool forward)
{
    if (m_surface.hasMarkedText() || !m_surface.selectedRange().isEmpty())
        return false;
    // What Return has divided becomes one again, also where the halves are a title or a rule by themselves.
    const qsizetype caret = m_surface.selectedRange().location;
    if (joinHalves({caret - !forward, 1}) || (!forward && joinHalves(markerOfCode(caret))))
        return true;
    const DeletionRules::Rule rule = DeletionRules::atCaret(m_context, caret, forward);
    if (const auto *deletion = std::get_if<DeletionRules::Delete>(&rule)) {
        const TextRange range = deletion->range;
        const bool isBehindMarks = !range.contains(TextRange{m_surface.selectedRange().location, 0});
        if (isBehindMarks) // as from within them
            m_surface.setSelectedRange({forward ? range.location : range.end(), 0});
        if (isBehindMarks)
            erase(range);
        else if (!joinHalves(range))
            eraseOnly(range);
    } else if (const auto *replacement = std::get_if<DeletionRules::Replace>(&rule)) {
        if (m_surface.changeText(replacement->range, replacement->text, TextRange{replacement->caret, 0}))
            m_surface.scrollRangeToVisible(m_surface.selectedRange());
    } else if (const auto *move = std::get_if<DeletionRules::Move>(&rule)) {
        m_surface.setSelectedRange({move->caret, 0});
        m_surface.scrollRangeToVisible(m_surface.selectedRange());
    } else if (const auto *unfold = std::get_if<DeletionRules::Unfold>(&rule)) {
        m_surface.unfold(unfold->offset);
    }
    return !std::holds_alternative<DeletionRules::Standard>(rule);
}

/// Where markup or a block is near, larger deletions go by the rules for one character.
bool Deletions::deletesSingly(bool forward)
{
    if (m_surface.hasMarkedText() || !m_surface.selectedRange().isEmpty() || !DeletionRules::needsSingleSteps(m_context, m_surface.selectedRange().location, forward))
        return false;
    deleteTo({Motion::Character, forward ? Motion::Forward : Motion::Backward});
    return true;
}

/// The line keeps its marker.
bool Deletions::deleteToLineStart(qsizetype lineStart)
{
    if (m_surface.hasMarkedText() || !m_surface.selectedRange().isEmpty())
        return false;
    const qsizetype place = m_surface.selectedRange().location;
    const auto start = DeletionRules::protectedLineStart(m_context, place);
    if (!start)
        return deletesSingly(false);
    const TextRange range = TextRange::between(std::max(*start, lineStart), place);
    if (range.isEmpty()) // at the start of a wrapped line
        return false;
    erase(range);
    return true;
}

void Deletions::deleteTo(Motion motion)
{
    const bool isBackspace = motion.by == Motion::Character && motion.way == Motion::Backward;
    if (isBackspace && m_typing.takeBackMark())
        return;
    if (isBackspace && m_surface.hasWaitingStyles() && m_surface.store().view({0, m_surface.selectedRange().location}).endsWith(u' ')) {
        // A blank too many: what is written next has its styles all the same.
        const FormatState formats = m_surface.formatState();
        m_surface.forgetWaitingStyles();
        deleteTo(motion);
        return m_surface.goOnWith(formats);
    }
    if (isBackspace && m_typing.isBehindNewMarks())
        m_surface.setSelectedRange({SelectionRules::textStart(m_context, m_context.lines.lineAt(m_surface.selectedRange().location)), 0});
    const auto typing = m_surface.blocks().typing();
    const bool forward = motion.way == Motion::Forward;
    const bool isDone = motion.by == Motion::Character        ? applyRule(forward)
        : forward || motion.by == Motion::Word                ? deletesSingly(forward)
        : motion.by == Motion::LineEdge                       ? deleteToLineStart(m_surface.flow().visualLine(m_surface.caret()).location)
                                                              : deleteToLineStart(0);
    if (!isDone)
        m_surface.TextSurface::deleteTo(motion);
}

bool Deletions::bringBack()
{
    const QMimeData *data = m_surface.hasMarkedText() ? nullptr : copiedData();
    if (!data)
        return false;
    // The same words from elsewhere may bring another look. A part of a line of code has none.
    const QString copied = data->hasFormat(markdownType) || data->hasHtml() ? QString::fromUtf8(data->data(markdownType)) : data->text();
    // In place of what says the same, it changes nothing.
    const TextRange selection = m_surface.selectedRange();
    if (!selection.isEmpty() && data->hasFormat(markdownType) && copied == CopyRules::copied(m_context, selection).markdown) {
        m_surface.setSelectedRange({selection.end(), 0});
        return true;
    }
    const auto back = m_cutText.pasted(copied, selection, m_surface.text());
    if (back) {
        m_gate.bringsBack();
        m_surface.apply(*back);
    }
    return back.has_value();
}

QString Deletions::completed(const QString &pasted) const
{
    const TextRange place = m_surface.selectedRange();
    const bool isInText = place.location > SelectionRules::textStart(m_context, m_context.lines.lineAt(place.location))
        && place.end() < m_context.lines.lineAt(place.end()).contentEnd();
    return isInText ? m_cutText.beforeText(pasted) : pasted;
}
