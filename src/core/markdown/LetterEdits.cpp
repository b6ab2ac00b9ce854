/*
 * Changes and copies Markdown as letters that carry marks, so that styles and links stay whole
 * wherever a text is cut. The text around a place is read into letters, these are divided, dropped
 * or joined, and the outcome is written as Markdown again. The note itself stays as it is: edits
 * come back as a replacement, mostly of the whole paragraph, with the new caret. Text, structure
 * and title of a note must belong together, as places in one are looked up in the others.
 */
#include "core/markdown/LetterEdits.h"

#include "core/markdown/EditedText.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/StylesOverLines.h"

#include <QStringBuilder>

#include <algorithm>

using Kind = InlineSpan::Kind;
using Marks = Letters::Marks;

namespace {

/// What is left of a text on both sides of a range.
struct Sides {
    // Keeps the part it was read from, though its letters end at the range; together with the part
    // behind, it tells what an edit has to replace.
    Letters before;
    Letters behind;
    Marks around;  ///< the start of the range
    Marks replaced; ///< around the first letter in it
    Marks aroundEnd;
};

// In "abcdefg", the range from 2 to 5 leaves "ab" before and "fg" behind. A range that leaves the
// first paragraph has its other side read from the paragraph at its end.
Sides sides(const LetterEdits::Note &note, TextRange range)
{
    const Letters first = LetterEdits::lettersAt(note, range.location);
    const bool isOne = range.end() <= first.part.end();
    const Letters last = isOne ? first : LetterEdits::lettersAt(note, range.end());
    const size_t start = first.indexAt(range.location), end = last.indexAt(range.end());
    Sides sides{first, last, first.marksAt(range.location), {}, last.marksAt(range.end())};
    // Words typed over a selection look like its first letter. Where no letter begins inside the
    // range, as at a bare caret, the marks around its start stand in.
    sides.replaced = start < first.letters.size() && range.contains(first.letters[start].place) ? first.letters[start].marks : sides.around;
    sides.before.letters.resize(start);
    sides.behind.letters.erase(sides.behind.letters.begin(), sides.behind.letters.begin() + std::ptrdiff_t(end));
    return sides;
}

bool hasMark(const Marks &marks, const Letters::Mark &mark)
{
    return std::ranges::any_of(marks, [&mark](const Letters::Mark &other) { return LetterRules::areOne(mark, other); });
}

LetterMarks::Written marked(const Letters &letters, const LetterMarks::Caret &caret = {})
{
    // The first way may give nothing; the second then supplies the text, so callers needn't handle
    // a failure.
    const auto readable = LetterMarks::written(letters, caret);
    return readable ? *readable : LetterMarks::asMeant(letters, caret);
}

/// Whether a span can be cut in two that both read like the whole.
bool canBeParted(const InlineSpan &span)
{
    // A wiki link whose opening is longer than its two brackets shows a name apart from its
    // target, so both halves can repeat the target. Without one, the text is the target, and
    // halves would lead elsewhere.
    return LetterRules::isStyle(span.kind) || span.kind == Kind::Code || span.kind == Kind::Link || (span.kind == Kind::WikiLink && span.open.length > 2);
}

/// Parts of one link that meet again become one.
void joinLinks(std::vector<Letters::Letter> &letters, size_t seam)
{
    // With nothing on one side, there is nothing to join; this also keeps the index before the
    // seam valid.
    if (seam == 0 || seam >= letters.size())
        return;
    for (const Letters::Mark &mark : Marks(letters[seam - 1].marks)) {
        const auto isSame = [&mark](const Letters::Mark &other) { return other.kind == mark.kind && other.open == mark.open && other.close == mark.close; };
        const bool hasName = mark.kind == Kind::Link || (mark.kind == Kind::WikiLink && mark.open.size() > 2);
        for (size_t i = seam; hasName && i < letters.size(); ++i) {
            const auto same = std::ranges::find_if(letters[i].marks, isSame);
            if (same == letters[i].marks.end())
                break;
            // Taking over the span's number makes both parts count as one. The loop ends at the
            // first letter without this link, so a later link to the same target stays separate.
            same->span = mark.span;
        }
    }
}

/// Signs that somebody types may be meant as marks, but none with brackets in the text of a link, which these would end.
bool hasSigns(QStringView text, const Marks &around)
{
    // The answer decides how typed letters are written in the end: as they are meant, or first in
    // the way that may fail.
    const bool isInLink = std::ranges::find(around, Kind::Link, &Letters::Mark::kind) != around.end();
    return !(isInLink && InlineMarks::mayEndLink(text)) && std::ranges::any_of(text, [](QChar unit) { return QStringView(u"\\`*_~=[]()<>!#").contains(unit); });
}

/// Words with marks of their own, within others. In code and links, these are text.
std::vector<Letters::Letter> within(const Marks &around, const QString &markdown, Letters::Rules rules)
{
    if (!std::ranges::all_of(around, LetterRules::isStyle, &Letters::Mark::kind))
        rules.marks = Letters::Rules::None;
    std::vector<Letters::Letter> letters = Letters::read(markdown, {0, markdown.size()}, rules).letters;
    for (Letters::Letter &letter : letters) {
        Marks marks = around;
        for (Letters::Mark mark : std::as_const(letter.marks)) {
            const auto isAlike = [&mark](const Letters::Mark &other) { return other.kind == mark.kind; };
            // Bold words put into bold text would otherwise carry the style twice.
            if (LetterRules::isStyle(mark.kind) && std::ranges::any_of(around, isAlike))
                continue;
            // Turns 0 into -2 and 1 into -3: numbers stay distinct among the new words, but don't
            // meet those counted from 0 in the text around them.
            mark.span = -2 - mark.span; // none of this text's
            marks.append(mark);
        }
        // Built anew from sign and marks, because the place it was read at belongs to the inserted
        // words and not to the note.
        letter = {letter.unit, marks};
    }
    return letters;
}

} // namespace

LetterEdits::Note LetterEdits::Note::of(QStringView text, const DocumentStructure &structure, bool hasTitle)
{
    // The title is looked for behind the front matter; without a title, no line is treated as one.
    return {text, structure, hasTitle ? TitleLine::locate(text, TitleLine::frontMatterEnd(text)) : std::nullopt};
}

Letters LetterEdits::lettersAt(const Note &note, qsizetype place)
{
    // A paragraph is read as a whole, since styles may go over its lines. In code, and where a
    // paragraph is too long or there is none, the one line must do.
    const qsizetype index = note.structure.lineIndex(place);
    const StructureLine line = note.structure.lines[index];
    const bool isTitle = note.title && note.title->line.location == line.start;
    const Letters::Rules rules{!isTitle, line.codeBlock ? Letters::Rules::None : Letters::Rules::All};
    const auto paragraph = line.codeBlock ? std::nullopt : StylesOverLines::paragraphAround(note.structure, index);
    if (paragraph && paragraph->length <= StylesOverLines::longestParagraph)
        return Letters::read(note.text, *paragraph, rules);
    // List markers and the like aren't letters and stay out of the part. In code, blanks at the
    // start are text, so nothing is skipped.
    const qsizetype lead = line.codeBlock ? 0 : std::max(line.kind.marker, EditedText::leadLength(note.text.sliced(line.start, line.contentLength)));
    // A place inside the lead still has to lie in the part: for a line from 10 to 20 with a lead
    // of 2, place 11 makes it begin at 11 instead of 12. The line's end bounds a lead that is all
    // there is.
    return Letters::read(note.text, TextRange::between(std::min({line.start + lead, line.contentEnd(), place}), line.contentEnd()), rules);
}

// Finds where a text can be cut near the caret without tearing a marker, and tells whether marks
// must be closed before the cut and opened again behind it.
LetterEdits::Parting LetterEdits::partingAt(const Note &note, qsizetype caret)
{
    const Letters line = lettersAt(note, caret);
    const QList<InlineSpan> spans = Letters::spans(line.text, line.part, line.rules);
    for (const InlineSpan &span : spans) {
        // Goes to the nearer edge, and to the end from the middle: in a span from 4 to 10, 6
        // becomes 4, but 7 becomes 10. Spans that follow are checked against the moved caret.
        if (!canBeParted(span) && span.range.location < caret && caret < span.range.end())
            caret = caret - span.range.location < span.range.end() - caret ? span.range.location : span.range.end();
    }
    const size_t next = line.indexAt(caret);
    const Marks before = next > 0 ? line.letters[next - 1].marks : Marks(), behind = next < line.letters.size() ? line.letters[next].marks : Marks();
    // Marks that end between the two letters close before the cut. If fewer end than the letter
    // before carries, the others go on across it.
    const LetterJoint joint(before, behind, LetterRules::areOneAsRead);
    const auto ended = std::ranges::count(joint.ends, true);
    // An empty line ends all styles.
    const bool endsParagraph = (next > 0 && line.letters[next - 1].unit == u'\n') || (next < line.letters.size() && line.letters[next].unit == u'\n');
    const qsizetype start = next > 0 ? line.letters[next - 1].place + 1 : line.part.location;
    return {start + joint.places[ended].offset, ended < before.size() && !endsParagraph};
}

qsizetype LetterEdits::behindHolders(const Note &note, qsizetype place)
{
    // Code, links and other spans that aren't styles are left at their end, whereas styles can be
    // cut. A place on the edge of a span is outside already.
    const Letters line = lettersAt(note, place);
    for (const InlineSpan &span : Letters::spans(line.text, line.part, line.rules)) {
        if (!LetterRules::isStyle(span.kind) && span.range.location < place && place < span.range.end())
            place = span.range.end();
    }
    return place;
}

std::optional<EditResult> LetterEdits::withBlock(const Note &note, TextRange selection, const std::function<std::optional<EditResult>(TextRange)> &insert)
{
    if (!selection.isEmpty())
        return insert(selection);
    // Leaving links and code comes first; the cut is then sought from there, where only styles
    // should still be open.
    const Parting parting = partingAt(note, behindHolders(note, selection.location));
    const auto result = insert({parting.place, 0});
    // The halves are computed for this very place. If the insertion went elsewhere or replaced
    // something, its result stands as it is.
    const bool isPutThere = result && result->edit && result->edit->range == TextRange{parting.place, 0};
    return parting.cutsMarks && isPutThere ? parted(note, *result) : result;
}

QString LetterEdits::cutOut(const Letters &line, TextRange range, Without without)
{
    const size_t first = line.indexAt(range.location), end = line.indexAt(range.end());
    Letters part = line;
    part.letters = {line.letters.begin() + std::ptrdiff_t(first), line.letters.begin() + std::ptrdiff_t(end)};
    if (part.letters.empty())
        return {};
    // For a part that starts at the first letter, the index before it wraps round to a huge
    // number, which the comparison with the size turns down.
    const auto goesOn = [&](size_t outside, const Letters::Mark &mark) {
        return outside < line.letters.size() && std::ranges::any_of(line.letters[outside].marks, [&mark](const Letters::Mark &other) { return LetterRules::areOneAsRead(mark, other); });
    };
    Marks gone;
    // The two outer letters are enough: a mark that goes on outside, or is around all letters, is
    // on at least one of them.
    for (const Marks &marks : {part.letters.front().marks, part.letters.back().marks}) {
        for (const Letters::Mark &mark : marks) {
            // Half a link or tag is copied as plain words. Styles and code that are cut stay,
            // since they can be closed at the cut.
            const bool isHalf = !LetterRules::isStyle(mark.kind) && mark.kind != Kind::Code && (goesOn(first - 1, mark) || goesOn(end, mark));
            const auto isAround = [&mark](const Letters::Letter &letter) { return hasMark(letter.marks, mark); };
            const bool goes = without == Without::Marks || (without == Without::Styles && mark.kind != Kind::Code);
            if (isHalf || (goes && std::ranges::all_of(part.letters, isAround)))
                gone += mark;
        }
    }
    for (Letters::Letter &letter : part.letters) {
        if (letter.marks.removeIf([&gone](const Letters::Mark &mark) { return hasMark(gone, mark); }) > 0)
            letter.isKept = false;
    }
    return without == Without::Nothing ? marked(part).text : LetterMarks::asMeant(part).text;
}

QString LetterEdits::copied(const Note &note, TextRange range, Without without)
{
    // Asks at the line's end and not at the place itself, because a place inside a list marker
    // would make the marker part of the letters.
    const auto lineAt = [&note](qsizetype place) { return lettersAt(note, note.structure.lines[note.structure.lineIndex(place)].contentEnd()); };
    const auto raw = [&note](qsizetype start, qsizetype end) { return start < end ? note.text.sliced(start, end - start) : QStringView(); };
    const Letters first = lineAt(range.location);
    // A marker that the range covers is copied as it stands; this is empty if the range begins
    // behind it.
    const QStringView marker = raw(range.location, std::min(first.part.location, range.end()));
    if (range.end() <= first.part.end())
        return marker % cutOut(first, range, without);
    const Letters last = lineAt(range.end());
    // What lies between the two outer parts is taken over unread. The bounds keep it from
    // repeating letters of the first part or from going beyond a range that ends inside the last
    // marker.
    return marker % cutOut(first, range) % raw(std::max(range.location, first.part.end()), std::min(last.part.location, range.end())) % cutOut(last, range);
}

// Needs an edit that inserts at a place where marks go on. In "**ab**", a rule put at 3 gives
// "**a**", the rule and "**b**": the first half gets its closing marker, the second an opening
// one.
EditResult LetterEdits::parted(const Note &note, const EditResult &edit)
{
    const qsizetype place = edit.edit->range.location;
    const Sides halves = sides(note, {place, 0});
    const TextRange whole = TextRange::between(halves.before.part.location, std::max(edit.edit->range.end(), halves.behind.part.end()));
    QString lines = edit.edit->text % note.text.sliced(edit.edit->range.end(), whole.end() - edit.edit->range.end());
    const QStringView rest = note.text.sliced(place, halves.behind.part.end() - place);
    // Looks for the untouched rest from the caret of the insertion onwards, so that the same words
    // within the inserted text aren't taken for it.
    const qsizetype caret = lines.indexOf(rest, edit.selection.location - place);
    // The insertion has changed the rest, which can't be replaced then.
    if (caret < 0)
        return edit;
    const QString first = marked(halves.before).text;
    // An opening marker before a blank wouldn't be read as one, so the caret gets no marks there.
    const bool beginsBlank = !halves.behind.letters.empty() && LetterRules::isBlank(halves.behind.letters.front().unit); // which stays outside
    const LetterMarks::Written second = marked(halves.behind, {0, beginsBlank ? Marks() : halves.around});
    lines.replace(caret, rest.size(), second.text);
    return {TextReplacement{whole, first % lines}, {whole.location + first.size() + caret + second.caret, 0}};
}

EditResult LetterEdits::replaced(const Note &note, TextRange range, const QString &with, Put put)
{
    // Lines put at a caret leave words whole where no mark goes on; otherwise both halves are
    // written anew around them.
    if (put == Put::Lines && range.isEmpty()) {
        const Parting parting = partingAt(note, range.location);
        const EditResult lines{TextReplacement{{parting.place, 0}, with}, {parting.place + with.size(), 0}};
        return parting.cutsMarks ? parted(note, lines) : lines;
    }
    Sides sides = ::sides(note, range);
    const TextRange whole = sides.before.part.united(sides.behind.part);
    // Each side is written on its own, so no mark reaches across the new lines.
    if (put == Put::Lines) {
        const QString before = marked(sides.before).text % with;
        return {TextReplacement{whole, before % marked(sides.behind).text}, {whole.location + before.size(), 0}};
    }
    const bool isInAddress = std::ranges::find(sides.around, Kind::AngleLink, &Letters::Mark::kind) != sides.around.end();
    if (put == Put::Words && range.isEmpty() && isInAddress) // of which every sign counts
        return {TextReplacement{range, with}, {range.location + with.size(), 0}};
    Letters line = std::move(sides.before);
    LetterMarks::Caret caret{line.letters.size(), put == Put::Markdown ? sides.around : sides.replaced};
    // Inserted Markdown takes on just the styles that surround both ends of the range: between a
    // bold word and a plain one, it stays plain.
    if (put == Put::Markdown)
        caret.marks.removeIf([&sides](const Letters::Mark &mark) { return !LetterRules::isStyle(mark.kind) || !hasMark(sides.aroundEnd, mark); });
    else if (!with.isEmpty()) // a link of which nothing else is left goes, as a backslash goes with its sign
        caret.marks.removeIf([&sides](const Letters::Mark &mark) {
            return !LetterRules::isStyle(mark.kind) && mark.kind != Kind::Code && (mark.kind == Kind::Escape || !hasMark(sides.around, mark));
        });
    // Words and Markdown are read for marks of their own, while typed letters go in one by one
    // with those of the caret.
    if (put != Put::Letters) {
        const std::vector<Letters::Letter> words = within(caret.marks, with, line.rules);
        const auto isCode = [](const std::vector<Letters::Letter> &letters) { return !letters.empty() && std::ranges::find(letters.back().marks, Kind::Code, &Letters::Mark::kind) != letters.back().marks.end(); };
        if (isCode(words) && isCode(line.letters)) // both become one
            caret.marks = words.back().marks;
        line.letters.insert(line.letters.end(), words.begin(), words.end());
    } else {
        for (const QChar unit : with)
            line.letters.push_back({unit.unicode(), caret.marks});
    }
    // Behind an item or a heading, the lines below are a paragraph of their own.
    const auto lineEnd = std::ranges::find(sides.behind.letters, u'\n', &Letters::Letter::unit);
    const StructureLine first = note.structure.lines[note.structure.lineIndex(range.location)];
    if (lineEnd != sides.behind.letters.end() && range.location > first.start && !StylesOverLines::isPlain(first)) {
        // Without marks on the line feed, a style of the item can't run on into the paragraph
        // below.
        lineEnd->marks.clear();
        lineEnd->isKept = false;
    }
    // Must be taken before the letters behind are added: it is both the caret and the seam at
    // which links are joined.
    caret.letter = line.letters.size();
    line.letters.insert(line.letters.end(), sides.behind.letters.begin(), sides.behind.letters.end());
    joinLinks(line.letters, caret.letter);
    // The line began as the side before the range, so what follows it and the part it replaces
    // have to be set for both sides together.
    line.behind = sides.behind.behind;
    line.part = whole;
    const bool isAsTyped = put == Put::Letters && hasSigns(with, caret.marks);
    const LetterMarks::Written result = isAsTyped ? LetterMarks::asMeant(line, caret) : marked(line, caret);
    return {TextReplacement{whole, result.text}, {whole.location + result.caret, 0}};
}

// Puts words in place of a part of a link's text and gives back that part alone, as it has to be
// written there.
std::optional<QString> LetterEdits::writtenInLink(QStringView link, TextRange part, const QString &words)
{
    Letters letters = Letters::read(link, {0, link.size()}, {});
    const auto first = letters.letters.begin() + std::ptrdiff_t(letters.indexAt(part.location)), end = letters.letters.begin() + std::ptrdiff_t(letters.indexAt(part.end()));
    std::vector<Letters::Letter> put;
    // The words take the marks of the first letter they replace, so the part must begin at a
    // letter, and this must happen before that letter is erased.
    for (const QChar unit : words)
        put.push_back({unit.unicode(), first->marks});
    letters.letters.insert(letters.letters.erase(first, end), put.begin(), put.end());
    // There is no second way here: if the words can't be written so that they read as meant, the
    // caller gets nothing.
    const auto written = LetterMarks::written(letters);
    // If the link around the part comes out differently, no slice of it could be put back at the
    // old place.
    if (!written || !written->text.startsWith(link.first(part.location)) || !written->text.endsWith(link.sliced(part.end())))
        return {};
    // With "ab" in "[ab](u)" replaced by "xyz", 8 - 7 + 2 gives the 3 letters from 1 on; added
    // backslashes are counted in the same way.
    return written->text.sliced(part.location, written->text.size() - link.size() + part.length);
}
