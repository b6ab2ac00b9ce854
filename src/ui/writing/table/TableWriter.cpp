/*
 * Each change to the note goes through `replace`, which makes it one undo step and raises
 * `m_isWriting` while it runs. The two `allows…` methods judge edits that come from elsewhere and
 * let everything pass while that flag is up. `write` and `tidy` compare before they replace, so a
 * table that stays the same adds no undo step. Positions come from the host's structure and
 * blocks, so these have to match the note's text when a method begins.
 */
#include "ui/writing/table/TableWriter.h"

#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/EvenTable.h"
#include "ui/writing/table/DrawnTable.h"
#include "ui/text/TextSurface.h"

#include <algorithm>

namespace {

bool isLineEnd(QChar unit) { return Trim::isNewline(unit.unicode()); }

/// A row with a hyphen in every cell would be read as the rule below a header, and end the table.
MarkdownTable withoutRules(MarkdownTable table)
{
    // One escaped cell is enough: a row counts as a rule when each of its cells is one.
    for (QStringList &row : table.rows) {
        if (std::ranges::all_of(row, [](const QString &cell) { return MarkdownTable::isLongRule(Trim::blanks(cell)); }))
            row.first() = u'\\' + Trim::blanks(row.first()).toString();
    }
    return table;
}

} // namespace

std::optional<TextRange> TableWriter::tableAt(qsizetype offset) const
{
    const PlacedBlock *placed = m_host.blocks().at(offset);
    return placed && dynamic_cast<DrawnTable *>(placed->block.get()) ? std::optional(placed->range) : std::nullopt;
}

bool TableWriter::write(TextRange range, const MarkdownTable &before, const MarkdownTable &table)
{
    // A table that can't be read back from its own Markdown is never put into the note.
    const auto read = MarkdownTable::parse(withoutRules(table).markdown()); // without blanks that were typed at a cell's end
    if (!read || *read == before)
        return false;
    // `EvenTable::changed` gets the old text to work from; where it has no answer, the whole table
    // is written anew.
    QString text = EvenTable::changed(note().store().view(range).toString(), *read).value_or(read->markdown());
    // The lines are looked up while the structure still describes the old text. A neighbour with
    // content gets an empty line between, since Markdown would read a line directly below as one
    // more row.
    const auto &lines = m_host.structure().lines;
    const qsizetype first = m_host.structure().lineIndex(range.location), last = m_host.structure().lineIndex(range.end());
    if (first > 0 && lines[first - 1].contentLength > 0)
        text.prepend(u'\n');
    if (last + 1 < lines.size() && lines[last + 1].contentLength > 0)
        text += u'\n';
    return replace({range, text});
}

bool TableWriter::replace(const TextReplacement &replacement, std::optional<TextRange> selection)
{
    // The edit shrinks to what differs, but `ensure` below needs the full `replacement`: its start
    // and the length of its text tell where the new text stands.
    const TextReplacement edit = replacement.withoutCommonEnds(note().text());
    // The flag has to be up during `changeText`, or the guards would refuse a table's text with
    // its line ends. It comes down again whether or not the change was made.
    m_isWriting = true;
    note().breakUndoCoalescing();
    const bool isDone = note().changeText(edit.range, edit.text, selection);
    note().breakUndoCoalescing();
    m_isWriting = false;
    // A click below may have brought this about, and is to hit what it was aimed at.
    note().flow().ensure({replacement.range.location, replacement.text.size()});
    return isDone;
}

std::optional<qsizetype> TableWriter::insertEmpty()
{
    const QString &text = note().text();
    const qsizetype caret = note().selectedRange().location;
    // Both ends count as the title: with one from 0 to 5, a caret at 5 is refused.
    const auto title = EditedText::titleLine(text, m_host.hasTitleLine());
    if ((title && title->location <= caret && caret <= title->end()) || EditedText::isInFrontMatter(caret, text))
        return {};
    const PlacedBlock *placed = m_host.blocks().at(caret);
    // A caret in a block puts the table behind that block instead of splitting it.
    const MarkdownTable::Insertion insertion = MarkdownTable::insertion(placed ? placed->range.end() : caret, text);
    const bool isDone = replace({{insertion.location, 0}, insertion.text}, TextRange{insertion.tableStart, 0});
    return isDone ? std::optional(insertion.tableStart) : std::nullopt;
}

bool TableWriter::tidy(qsizetype start)
{
    const DocumentStructure &structure = m_host.structure();
    // `start` may be out of date. If it lies beyond the text, the line found begins before it, and
    // the comparison of the starts ends the matter.
    const StructureLine &first = m_host.lineAt(std::min(start, note().text().size()));
    if (!first.table || first.start != start)
        return false;
    TextRange range = TextRange::between(start, structure.lines[structure.table(*first.table).lastLine].contentEnd());
    auto table = MarkdownTable::parse(note().store().view(range));
    if (!table)
        return false;
    const TextRange selection = note().selectedRange();
    const bool isNew = table->rows.size() == 1;
    if (isNew)
        table->insertRow(1);
    // Return below the header asked for that row, not for an empty line.
    const bool waits = isNew && selection == TextRange{range.end() + 1, 0} && m_host.lineAt(selection.location).contentLength == 0;
    // The range takes in the line end before the caret. With a table from 0 to 20 and the caret at
    // 21, 0 to 21 is replaced, so the empty line doesn't stay below the new row.
    range.length += waits;
    const QString text = table->markdown();
    if (note().store().view(range) != text)
        replace({range, text});
    m_host.blocks().askAgain({start, text.size()});
    return waits;
}

bool TableWriter::allowsBeside(TextRange range, const QString &text) const
{
    if (m_isWriting || (range.isEmpty() && text.isEmpty()))
        return true;
    const QString &all = note().text();
    // A table behind the edit needs a line end right before it. With one at 10, "x" put in at 10
    // is refused and "x\n" is allowed; a deletion is judged by what then comes before the table.
    if (const auto behind = tableAt(range.end()); behind && behind->location == range.end()) {
        if (text.isEmpty() ? range.location > 0 && !isLineEnd(all[range.location - 1]) : !isLineEnd(text.back()))
            return false;
    }
    // The same for a table that ends where the edit begins: a line end or the end of the text has
    // to follow. The end is tested first, so nothing is read beyond it.
    const auto before = tableAt(range.location);
    return !before || before->end() != range.location
        || (text.isEmpty() ? range.end() == all.size() || isLineEnd(all[range.end()]) : isLineEnd(text.front()));
}

bool TableWriter::allowsInside(TextRange table, TextRange range, const QString &text) const
{
    if (m_isWriting)
        return true;
    if (range.location < 0 || range.end() > table.length || std::ranges::any_of(text, isLineEnd))
        return false;
    const StructureLine &line = m_host.lineAt(table.location + range.location);
    // From the table's start to the line's: with the table at 100 and the line at 120, 30 becomes
    // 10.
    const TextRange inLine = range.shifted(table.location - line.start);
    if (inLine.end() > line.contentLength || line.kind.type != StructureLineKind::TableRow)
        return false;
    // A bar typed or deleted changes the number of cells, and would shift the words behind it into
    // other columns.
    const QString before = note().store().view(line.contentRange()).toString();
    return MarkdownTable::cells(TextReplacement{inLine, text}.appliedTo(before)).size() == MarkdownTable::cells(before).size();
}
