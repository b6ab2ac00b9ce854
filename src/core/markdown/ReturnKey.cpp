#include "core/markdown/ReturnKey.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/Indentation.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/ListContinuation.h"
#include "core/markdown/ListNumbers.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/TitleLine.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

EditResult inserting(const QString &text, qsizetype at, qsizetype caretStep)
{
    return {TextReplacement{{at, 0}, text}, {at + caretStep, 0}};
}

/// A line that opens a code block, perhaps in a list or a quote.
struct OpeningFence {
    QString prefix; ///< what the lines of its code begin with
    QString marks;
    bool isClosed = false; ///< further down
};

/// Whether a fence below has no other that belongs to it. `above`: as if the line that opens a block had text in its place.
/// So what stands below counts by itself, and a fence typed above a finished block doesn't take that block's opening fence
/// for its own end.
bool hasFenceToSpare(FencedCode above, qsizetype start, QStringView text)
{
    const auto namesLanguage = [](QStringView line, const FencedCode::Line &fence) {
        return fence.type == FencedCode::Line::Opens && !Trim::blanks(line.sliced(fence.info)).isEmpty();
    };
    bool isBare = false; // the fence that opened the block
    while (start < text.size()) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const QStringView content = text.sliced(start, bounds.contentEnd - start);
        const bool wasOpen = above.isOpen();
        const FencedCode::Line line = above.read(content);
        if (line.type == FencedCode::Line::Opens)
            isBare = !namesLanguage(content, line);
        // Where the next block begins, a bare fence before it has closed one.
        if (wasOpen && isBare && line.type == FencedCode::Line::Code && namesLanguage(content, FencedCode().read(content)))
            return true;
        if (wasOpen && line.type != FencedCode::Line::Code && line.type != FencedCode::Line::Closes)
            return true;
        start = bounds.end;
    }
    return above.isOpen();
}

std::optional<OpeningFence> openingFence(const EditedText::Line &line, QStringView text)
{
    if (!line.text.contains(u"```") && !line.text.contains(u"~~~"))
        return {};
    FencedCode above;
    for (qsizetype start = 0; start < line.range.location;) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        above.read(text.sliced(start, bounds.contentEnd - start));
        start = bounds.end;
    }
    const FencedCode::Line fence = FencedCode(above).read(line.text);
    if (fence.type != FencedCode::Line::Opens)
        return {};
    QString prefix = line.text.first(fence.start).toString();
    above.read(QString(prefix % u'x'));
    for (QChar &unit : prefix) {
        if (unit != u'\t' && unit != u'>')
            unit = u' ';
    }
    return OpeningFence{prefix, line.text.sliced(fence.start, fence.info - fence.start).toString(), hasFenceToSpare(above, line.range.end(), text)};
}

/// "---" in a title that comes first is meant as the first line of front matter. What stands behind it stays the title.
std::optional<EditResult> begunFrontMatter(qsizetype caret, QStringView text, bool hasTitle)
{
    const auto title = hasTitle ? TitleLine::locate(text, 0) : std::nullopt;
    if (!title || title->line.location != 0 || caret < title->marker.end() || caret > title->line.end()
        || Trim::spacesAndTabs(text.sliced(title->marker.end(), caret - title->marker.end())) != u"---")
        return {};
    const bool hasRest = !Trim::spacesAndTabs(text.sliced(caret, title->line.end() - caret)).isEmpty();
    return EditResult{TextReplacement{{0, caret}, hasRest ? u"---\n\n# "_s : u"---\n"_s}, {4, 0}};
}

EditResult continuedItem(const ListContinuation::Match &item, const EditedText::Line &line, qsizetype caret, QStringView text)
{
    const QString insertion = u'\n' + item.nextPrefix;
    EditResult result = inserting(insertion, caret, insertion.size());
    if (!item.ordered)
        return result;
    const qsizetype next = line.range.end();
    if (const auto following = ListNumbers::movedUp(next, {item.ordered->indent, item.ordered->number + 1}, text))
        result.edit = TextReplacement{TextRange::between(caret, following->range.end()),
                               insertion % text.sliced(caret, next - caret) % following->text};
    return result;
}

/// An empty item moves one level out, or stops being one.
EditResult endedItem(const ListContinuation::Match &item, const EditedText::Line &line, QStringView text)
{
    const QStringView indent = Trim::leadingSpacesAndTabs(line.text);
    const QString outdented = item.outdented ? Indentation::without(Indentation::listStep(line.range.location, text), indent) % *item.outdented : QString();
    const TextReplacement edit{TextRange::between(line.range.location, line.contentsEnd), outdented};
    const TextRange caret{line.range.location + edit.text.size(), 0};
    if (item.ordered && !edit.text.isEmpty())
        return EditedText::withNumbersInOrder(edit, caret, text);
    return {ListNumbers::withoutItem(edit, line.range, text), caret};
}

/// Where Return goes on with what the line is; no result stands for a plain line break.
std::optional<EditResult> continued(qsizetype caret, QStringView text, bool hasTitle)
{
    const EditedText::Line line = EditedText::line(caret, text);
    const qsizetype offset = caret - line.range.location;
    if (const auto heading = MarkdownRegex::heading().firstMatch(line.text)) {
        const auto title = EditedText::titleLine(text, hasTitle);
        const bool isTitle = title && title->location == line.range.location;
        const bool hasText = heading->range().length < line.text.size();
        if (hasText && offset <= heading->range().length) {
            if (isTitle)
                return EditResult{{}, {caret, 0}};
            return EditResult{TextReplacement{{line.range.location, 0}, u"\n"_s}, {caret + 1, 0}};
        }
        if (!hasText && !isTitle)
            return EditResult{TextReplacement{{line.range.location, heading->range().length}, {}}, {line.range.location, 0}};
    }
    // Of several blanks behind a marker, those behind the caret belong to the text.
    const QStringView before = line.text.first(offset);
    const auto whole = ListContinuation::match(line.text), item = before.endsWith(u' ') ? ListContinuation::match(before) : whole;
    if (!item || !whole || offset < item->prefixLength || MarkdownParser::isRule(line.text))
        return {};
    if (!Trim::spacesAndTabs(line.text.sliced(item->prefixLength, whole->prefixLength - item->prefixLength)).isEmpty())
        return {};
    if (Trim::blanksAndNewlines(line.text.sliced(item->prefixLength)).isEmpty())
        return endedItem(*item, line, text);
    return continuedItem(*item, line, caret, text);
}

} // namespace

std::optional<EditResult> ReturnKey::newline(TextRange selection, QStringView text, const DocumentStructure &structure, bool hasTitle)
{
    if (!selection.isEmpty())
        return {};
    const qsizetype caret = EditedText::within(selection, text).location;
    const EditedText::Line line = EditedText::line(caret, text);
    if (const auto result = begunFrontMatter(caret, text, hasTitle))
        return result;
    const auto fence = caret == line.contentsEnd ? openingFence(line, text) : std::nullopt;
    if (fence && !(fence->isClosed && fence->prefix.isEmpty())) {
        const QString first = u'\n' % fence->prefix;
        return inserting(fence->isClosed ? first : QString(first % first % fence->marks), caret, first.size());
    }
    if (structure.lines[structure.lineIndex(caret)].kind.type == StructureLineKind::Code) {
        const QString insertion = u'\n' % Trim::leadingSpacesAndTabs(line.text);
        return inserting(insertion, caret, insertion.size());
    }
    const LetterEdits::Note note = LetterEdits::Note::of(text, structure, hasTitle);
    const auto [place, cutsMarks] = LetterEdits::partingAt(note, caret);
    const auto result = continued(place, text, hasTitle);
    if (!result && place == caret && !cutsMarks)
        return {};
    const EditResult lines = result.value_or(inserting(u"\n"_s, place, 1));
    return cutsMarks && lines.edit && lines.edit->range.location == place ? LetterEdits::parted(note, lines) : lines;
}
