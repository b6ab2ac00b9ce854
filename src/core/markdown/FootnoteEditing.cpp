/*
 * Finds the notes of a text and writes new ones, with a reference at the caret and the note's head
 * at the end of the text. `insertParts` gives the two as separate changes, `insert` joins them
 * into one, and `missingNote` gives the head for a reference that is already there. New heads go
 * through `atEnd`, which puts a separator in place of the line feeds that end the text.
 */
#include "core/markdown/FootnoteEditing.h"

#include "base/Trim.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/MarkdownRegex.h"

#include <QSet>

#include <limits>

using namespace Qt::StringLiterals;

namespace {

bool isOnTitle(qsizetype position, QStringView text, bool hasTitle)
{
    const auto title = EditedText::titleLine(text, hasTitle);
    // Both ends count: a caret right behind the title is still on it.
    return title && position >= title->location && position <= title->end();
}

/// One more than the largest number in use; names such as "memo" don't count.
qint64 nextNumber(QStringView text)
{
    QSet<qint64> used;
    qint64 largest = 0;
    DocumentStructure::footnoteReference().forEach(text, [&](const Pattern::Match &match) {
        bool isNumber = false;
        const qint64 number = match.text(1).toLongLong(&isNumber);
        // The largest value is left out, as one more would overflow.
        if (isNumber && number != std::numeric_limits<qint64>::max()) {
            used.insert(number);
            largest = std::max(largest, number);
        }
        return true;
    });
    if (largest + 1 != std::numeric_limits<qint64>::max())
        return largest + 1;
    // The numbers above are used up here, so the smallest unused one serves: 3 if 1 and 2 are
    // taken.
    qint64 free = 1;
    while (used.contains(free))
        ++free;
    return free;
}

/// Notes stand below each other at the end, the first one after a blank line.
QString separator(QStringView lastLine)
{
    return FootnoteEditing::definition().occursIn(lastLine) ? u"\n"_s : u"\n\n"_s;
}

QStringView lastLine(QStringView text)
{
    return text.isEmpty() ? text : EditedText::line(text.size() - 1, text).text;
}

/// The end of the note from its last content on, to be replaced by footnotes.
TextReplacement atEnd(qsizetype notBefore, QStringView text, const QString &notes)
{
    // With `notBefore` at 0, "Text" and two line feeds end at 4, and both are replaced. With 6
    // they stay, as nothing before `notBefore` is touched.
    const qsizetype end = notBefore + EditedText::withoutTrailingLineFeeds(TextRange::between(notBefore, text.size()), text).length;
    return {TextRange::between(end, text.size()), separator(lastLine(text.first(end))) + notes};
}

/// The same for a new one that is going to be written.
TextReplacement tail(qsizetype notBefore, QStringView text, const QString &name) { return atEnd(notBefore, text, u"[^"_s + name + u"]: "_s); }

bool isInsideCode(TextRange reference, QStringView line)
{
    const QStringView before = line.first(reference.location);
    if (!before.contains(u'`'))
        return false;
    // Backticks before the reference, less those of spans that end before it: "`a` [^1]" leaves 2
    // - 2 = 0, but "`a [^1]" leaves 1, so code that isn't closed yet counts as well.
    qsizetype backticks = before.count(u'`');
    bool isInside = false;
    MarkdownRegex::codeSpan().forEach(line, [&](const Pattern::Match &span) {
        isInside = span.range().contains(reference);
        if (span.range().end() <= reference.location)
            backticks -= span.text().count(u'`');
        return !isInside && span.range().end() <= reference.location;
    });
    return isInside || backticks > 0;
}

} // namespace

const Pattern &FootnoteEditing::definition()
{
    static const Pattern pattern(uR"(^\[\^([^\]\[\s]+)\]:[ \t]?)"_s);
    return pattern;
}

QList<FootnoteEditing::Note> FootnoteEditing::notes(const QList<QStringView> &lines)
{
    QList<Note> notes;
    FencedCode code;
    for (qsizetype first = 0; first < lines.size(); ++first) {
        // `read` tells code by the lines it has seen, so lines outside of notes go through it in
        // order. A head between fences is no note.
        const bool isCode = code.read(lines[first]).type != FencedCode::Line::Text;
        const auto head = isCode ? std::nullopt : definition().firstMatch(lines[first]);
        if (!head)
            continue;
        qsizetype last = first;
        for (qsizetype next = first + 1; next < lines.size(); ++next) {
            if (Trim::blanks(lines[next]).isEmpty())
                continue;
            if (!lines[next].startsWith(u"    ") && !lines[next].startsWith(u'\t'))
                break;
            last = next;
        }
        notes.append({head->text(1).toString(), {first, last}});
        first = last;
    }
    return notes;
}

TextReplacement FootnoteEditing::appended(const QString &notes, QStringView text)
{
    // `atEnd` takes away all line feeds at the end, so one is put back if there was any.
    return atEnd(0, text, notes + (text.endsWith(u'\n') ? u"\n"_s : QString()));
}

std::optional<FootnoteEditing::NewFootnote> FootnoteEditing::insertParts(TextRange selection, QStringView text, bool hasTitle)
{
    const qsizetype at = EditedText::within(selection, text).end();
    if (isOnTitle(at, text, hasTitle) || EditedText::isInFrontMatter(at, text))
        return {};
    const QString name = QString::number(nextNumber(text));
    // Both places are counted in the unchanged text; putting in the reference first moves the tail
    // by its length.
    return NewFootnote{at, u"[^"_s + name + u']', tail(at, text, name)};
}

std::optional<EditResult> FootnoteEditing::insert(TextRange selection, QStringView text, bool hasTitle)
{
    const auto parts = insertParts(selection, text, hasTitle);
    if (!parts)
        return {};
    // The separator depends on the last line as it will read, with the reference in it.
    const QString changed = TextReplacement{{parts->at, 0}, parts->reference}.appliedTo(text);
    const TextReplacement end = tail(parts->at + parts->reference.size(), changed, parts->reference.sliced(2).chopped(1));
    // In "Word" with the caret at 4, this is "[^1]" and 8 more units for two line feeds and the
    // head, 12 in all, so the caret ends up at 16, where the note is to be typed.
    const QString replacement = changed.sliced(parts->at, end.range.location - parts->at) + end.text;
    return EditResult{TextReplacement{TextRange::between(parts->at, text.size()), replacement}, {parts->at + replacement.size(), 0}};
}

std::optional<FootnoteEditing::MissingNote> FootnoteEditing::missingNote(qsizetype end, QStringView text, bool hasTitle,
                                                                        const QHash<QString, qsizetype> &existingNotes)
{
    static const Pattern typedReference(uR"(\[\^([^\]\[\s]+)\]$)"_s);
    if (end <= 0 || end > text.size() || text[end - 1] != u']' || isOnTitle(end, text, hasTitle))
        return {};
    const EditedText::Line line = EditedText::line(end, text);
    // The line is cut at `end`, so that the pattern's `$` finds only a reference that stops right
    // there.
    const auto reference = typedReference.firstMatch(line.text.first(end - line.range.location));
    // At the start of a line it is the head of a note itself.
    if (!reference || reference->range().location == 0)
        return {};
    const QString name = reference->text(1).toString();
    if (existingNotes.contains(name) || isInsideCode(reference->range(), line.text))
        return {};
    return MissingNote{name, tail(end, text, name)};
}
