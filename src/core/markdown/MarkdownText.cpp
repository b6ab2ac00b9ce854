/*
 * Derives from a note what is shown or looked up apart from its text: headings as plain titles,
 * the outline with its folds, and the tags. `outline` walks the text with `MarkdownParser` and
 * cleans the headings through `plain`; `headingNamed`, `visibleOutline` and `currentHeading` then
 * work on that list in document order. `tags` takes those of the front matter first and then the
 * inline ones outside code, through one `TagList` that drops repeats. The front matter is read by
 * small helpers that cover lists in brackets, between commas and below the key.
 */
#include "core/markdown/MarkdownText.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/ShownText.h"
#include "core/markdown/TagPlaces.h"
#include "core/markdown/TitleLine.h"

#include <QSet>
#include <QStringBuilder>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;
using namespace CharacterClasses;

namespace {

/// Takes the marks of footnotes out of headings. Only those that the text has: "[^a-z]" may be something else.
class FootnoteMarks {
public:
    explicit FootnoteMarks(QStringView text) : m_text(text) {}

    QString removedFrom(QStringView heading)
    {
        if (!heading.contains(u"[^"))
            return heading.toString();
        // In a note with a line "[^1]: Source", the heading "Plan[^1]" becomes "Plan". A mark
        // without such a line stays as written.
        return DocumentStructure::footnoteReference().replace(heading, [this](const Pattern::Match &mark) {
            return names().contains(mark.text(1).toString()) ? QString() : mark.text().toString();
        });
    }

private:
    const QSet<QString> &names()
    {
        static const Pattern note(uR"(^\[\^([^\]\[\s]+)\]:)", Pattern::Multiline);
        // Collected at the first heading that has a mark and then kept, so a text without such
        // headings is not searched for notes.
        if (!m_names) {
            m_names.emplace();
            note.forEach(m_text, [this](const Pattern::Match &match) {
                m_names->insert(match.text(1).toString());
                return true;
            });
        }
        return *m_names;
    }

    QStringView m_text;
    std::optional<QSet<QString>> m_names; ///< once somebody asks
};

/// Removes the number signs that close a heading.
QString withoutClosingSigns(const QString &text)
{
    qsizetype end = text.size();
    if (text.endsWith(u"\r\n"))
        end -= 2;
    else if (end > 0 && Trim::isNewline(text[end - 1].unicode()))
        --end;
    const auto skipBack = [&text](qsizetype from, auto belongs) {
        while (from > 0 && belongs(text[from - 1].unicode()))
            --from;
        return from;
    };
    // Works backwards from the end: in "Plan ##" the signs end at 7 and start at 5, and the blank
    // starts at 4, which leaves "Plan". With no blank before the signs, as in "C#", or with signs
    // alone, `start` equals `signs` and the text stays as it is.
    const qsizetype signsEnd = skipBack(end, Trim::isSpaceOrTab);
    const qsizetype signs = skipBack(signsEnd, [](char16_t unit) { return unit == u'#'; });
    const qsizetype start = skipBack(signs, Trim::isSpaceOrTab);
    if (signs == signsEnd || start == signs)
        return text;
    return text.first(start) + text.sliced(end);
}

/// Composed, since one name can be written with other characters. Keeps the first of several spellings that differ only in case.
class TagList {
public:
    void add(const QString &written)
    {
        const QString tag = written.normalized(QString::NormalizationForm_C);
        const QString key = tag.toLower();
        if (m_seen.contains(key))
            return;
        m_seen.insert(key);
        m_tags.append(tag);
    }
    QStringList tags() const { return m_tags; }

private:
    QStringList m_tags;
    QSet<QString> m_seen;
};

/// A tag as it is written in the front matter: possibly quoted, or with a number sign. Empty when it is none, as a bare number.
QStringView frontMatterTag(QStringView piece)
{
    QStringView tag = Trim::spacesAndTabs(piece);
    const bool isQuoted = tag.size() >= 2 && tag.front() == tag.back() && (tag.front() == u'"' || tag.front() == u'\'');
    if (isQuoted)
        tag = tag.sliced(1).chopped(1);
    while (tag.startsWith(u'#'))
        tag = tag.sliced(1);
    tag = Trim::spacesAndTabs(tag);
    const auto isWhite = [](QChar unit) { return isSpace(unit.unicode()); };
    const auto isNumber = [](QChar unit) { return isDigit(unit.unicode()); };
    // An empty tag passes the test for numbers and is dropped with them. Quotation marks make a
    // tag even of "2024".
    if (std::any_of(tag.begin(), tag.end(), isWhite) || (!isQuoted && std::all_of(tag.begin(), tag.end(), isNumber)))
        return {};
    return tag;
}

/// Without a comment, which a number sign between blanks begins; one before a word may be a tag's.
QStringView withoutComment(QStringView line)
{
    QChar quote;
    for (qsizetype at = 0; at < line.size(); ++at) {
        // A quotation mark opens only where a value can begin, so the apostrophe in "don't" does
        // not hide a comment behind it. "tags: a # old" is cut at the sign, while "tags: #work"
        // stays whole.
        const bool isAfterBlank = at == 0 || Trim::isSpaceOrTab(line[at - 1].unicode());
        if (!quote.isNull())
            quote = line[at] == quote ? QChar() : quote;
        else if ((line[at] == u'"' || line[at] == u'\'') && (isAfterBlank || line[at - 1] == u'[' || line[at - 1] == u','))
            quote = line[at];
        else if (line[at] == u'#' && isAfterBlank && (at + 1 == line.size() || Trim::isSpaceOrTab(line[at + 1].unicode())))
            return line.first(at);
    }
    return line;
}

/// The pieces between commas, of which quoted text may hold some.
QList<QStringView> listed(QStringView list)
{
    QList<QStringView> pieces;
    for (qsizetype start = 0; start <= list.size();) {
        const QStringView rest = list.sliced(start);
        const qsizetype blanks = Trim::leadingSpacesAndTabs(rest).size();
        const bool isQuoted = blanks < rest.size() && (rest[blanks] == u'"' || rest[blanks] == u'\'');
        const qsizetype quote = isQuoted ? rest.indexOf(rest[blanks], blanks + 1) : -1;
        // The comma is sought from the closing quotation mark on, so '"a, b", c' gives '"a, b"'
        // and ' c'. A mark that is not closed gives -1, and the piece ends at its first comma like
        // plain text.
        const qsizetype comma = rest.indexOf(u',', std::max<qsizetype>(0, quote));
        pieces.append(comma < 0 ? rest : rest.first(comma));
        start = comma < 0 ? list.size() + 1 : start + comma + 1;
    }
    return pieces;
}

/// What an item of a list says; a line without text in between is an empty one.
std::optional<QStringView> listItem(QStringView line)
{
    const QStringView text = Trim::spacesAndTabs(line);
    // There are three answers: the text of an item, an empty view that lets the list go on, and
    // nothing, which ends it. A line of three hyphens ends it, as no blank follows the first.
    return text.isEmpty() || text == u"-" ? std::optional(QStringView()) : text.startsWith(u"- ") ? std::optional(text.sliced(2)) : std::nullopt;
}

/// The value of a "tags:" line, or nothing for any other line.
std::optional<QStringView> tagsValue(QStringView line)
{
    const qsizetype colon = line.indexOf(u':');
    if (colon < 0 || Trim::isSpaceOrTab(line[0].unicode()))
        return {};
    const QStringView key = Trim::spacesAndTabs(line.first(colon));
    if (key.compare(u"tags", Qt::CaseInsensitive) != 0 && key.compare(u"tag", Qt::CaseInsensitive) != 0)
        return {};
    return Trim::spacesAndTabs(line.sliced(colon + 1));
}

bool mayHoldTag(QStringView line)
{
    for (qsizetype sign = line.indexOf(u'#'); sign >= 0; sign = line.indexOf(u'#', sign + 1)) {
        if (isTagCharacter(at(line, sign + 1)))
            return true;
    }
    return false;
}

} // namespace

QString MarkdownText::plain(QStringView text, bool keepUnderscores) { return plain(text, ShownText::hiddenParts(text, !keepUnderscores)); }

QString MarkdownText::plain(QStringView text, const QList<TextRange> &hidden)
{
    // The hidden ranges count in the text as given, so they have to be cut out before anything
    // else is shortened.
    return Trim::spacesAndTabs(withoutClosingSigns(ShownText::without(text, hidden))).toString();
}

QList<OutlineItem> MarkdownText::outline(QStringView text)
{
    const qsizetype frontMatterEnd = TitleLine::frontMatterEnd(text);
    QList<OutlineItem> items;
    FootnoteMarks marks(text);
    MarkdownParser::forEachLine(text, [&](const MarkdownParser::Visited &line) {
        // The front matter is still walked, since the parser's state runs through it, but its
        // lines give no headings.
        if (line.kind.type != LineKind::Heading || line.range.location < frontMatterEnd)
            return true;
        const QString title = plain(marks.removedFrom(line.text.sliced(line.kind.markerLength)), line.kind.level == 1);
        if (!title.isEmpty())
            items.append({line.range.location, line.kind.level, title, line.range});
        return true;
    });
    return items;
}

std::optional<OutlineItem> MarkdownText::headingNamed(QStringView name, const QList<OutlineItem> &items)
{
    const auto written = [](QStringView text) {
        return Trim::spacesAndTabs(text).toString().normalized(QString::NormalizationForm_C).toLower();
    };
    const auto shortened = [&written](QStringView text) {
        return written(text).removeIf([](QChar unit) { return !unit.isLetterOrNumber() && !unit.isMark() && !unit.isSurrogate(); });
    };
    // The written form is tried on all headings first, so a title that matches in full wins over
    // an earlier one that differs in its signs. In the second form, "my-plan" and "My Plan!" both
    // become "myplan".
    for (const auto &form : {std::function<QString(QStringView)>(written), std::function<QString(QStringView)>(shortened)}) {
        const QString wanted = form(name);
        const auto item = std::ranges::find_if(items, [&](const OutlineItem &item) { return form(item.title) == wanted; });
        // A name of signs alone shortens to nothing and would otherwise match a title that does so
        // too.
        if (item != items.end() && !wanted.isEmpty())
            return *item;
    }
    return {};
}

QList<OutlineEntry> MarkdownText::visibleOutline(const QList<OutlineItem> &items, const QSet<qsizetype> &foldedHeadings,
                                                 std::optional<qsizetype> titleID)
{
    QList<OutlineEntry> entries;
    std::optional<int> foldedLevel;
    for (qsizetype index = 0; index < items.size(); ++index) {
        const OutlineItem &item = items[index];
        // Items deeper than a folded heading are passed over until one of its own level or above
        // ends the fold. With level 2 folded, levels 3 and 4 vanish until the next 2 or 1.
        if (foldedLevel && item.level > *foldedLevel)
            continue;
        const bool canFold = item.id != titleID;
        const bool isFolded = canFold && foldedHeadings.contains(item.id);
        // Looks at the next item of the full outline, not of the entries, so a folded heading
        // still counts as having children.
        const bool hasChildren = canFold && index + 1 < items.size() && items[index + 1].level > item.level;
        entries.append({item, isFolded, hasChildren});
        foldedLevel = isFolded ? std::optional(item.level) : std::nullopt;
    }
    return entries;
}

// The headings must be in order of position. One whose line still reaches `top` wins, then the
// next one if it starts by `zoneEnd`, then the last one above. With a heading from 0 to 8 and
// another at 100, a `top` of 50 gives the one at 100 for a `zoneEnd` of 120, but the one at 0 for
// 80.
std::optional<qsizetype> MarkdownText::currentHeading(const QList<OutlineItem> &items, qsizetype top, qsizetype zoneEnd)
{
    const auto next = std::ranges::upper_bound(items, top, {}, &OutlineItem::id);
    const auto last = next == items.begin() ? items.end() : next - 1;
    if (last != items.end() && last->range.end() >= top)
        return last->id;
    if (next != items.end() && next->id <= zoneEnd)
        return next->id;
    if (last != items.end())
        return last->id;
    return {};
}

QStringList MarkdownText::frontMatterTags(QStringView text)
{
    QList<QStringView> lines = text.first(TitleLine::frontMatterEnd(text)).split(u'\n');
    lines.removeFirst();
    for (QStringView &line : lines) {
        while (line.startsWith(u'\r'))
            line = line.sliced(1);
        while (line.endsWith(u'\r'))
            line.chop(1);
        line = withoutComment(line);
    }

    TagList tags;
    const auto add = [&tags](QStringView piece) {
        if (const QStringView tag = frontMatterTag(piece); !tag.isEmpty())
            tags.add(tag.toString());
    };
    for (qsizetype index = 0; index < lines.size(); ++index) {
        auto value = tagsValue(lines[index]);
        if (!value)
            continue;
        const auto next = index + 1 < lines.size() ? listItem(lines[index + 1]) : std::nullopt;
        // A value that begins with a number sign, such as "#topics", is passed over like a comment
        // when an item with text follows; otherwise it is read as a tag.
        if (value->isEmpty() || (value->startsWith(u'#') && next && !next->isEmpty())) {
            // Looks one line ahead, so the line that ends the list is left for the outer loop,
            // which may find another key there.
            for (; index + 1 < lines.size(); ++index) {
                const auto item = listItem(lines[index + 1]);
                if (!item)
                    break;
                add(*item);
            }
            continue;
        }
        // Declared outside the block because `value` may come to point into it and is read
        // afterwards.
        QString list;
        if (value->startsWith(u'[')) {
            list = value->sliced(1).toString();
            const auto goesOn = [](QStringView line) { return line.isEmpty() || line[0] == u']' || Trim::isSpaceOrTab(line[0].unicode()); };
            // Lines are joined by commas, so "[a" and "  b]" give two tags. A comma already at the
            // end of a line makes an empty piece, which `add` ignores. Without a closing bracket,
            // the list stops before the first line that starts with other text.
            while (!list.contains(u']') && index + 1 < lines.size() && goesOn(lines[index + 1]))
                list += u',' % lines[++index];
            value = QStringView(list).first(list.contains(u']') ? list.lastIndexOf(u']') : list.size());
        }
        for (const QStringView piece : listed(*value))
            add(piece);
    }
    return tags.tags();
}

QStringList MarkdownText::tags(QStringView text)
{
    TagList tags;
    // These go first, so a spelling in the front matter wins over one in the body.
    for (const QString &tag : frontMatterTags(text))
        tags.add(tag);

    MarkdownParser::forEachLine(text, [&](const MarkdownParser::Visited &line) {
        const LineKind::Type type = line.kind.type;
        if (type == LineKind::Blank || type == LineKind::CodeFence || type == LineKind::Code || !mayHoldTag(line.text))
            return true;
        for (const InlineSpan &span : InlineAnalyzer::spans(text, {line.range.location, line.text.size()}, true)) {
            if (span.kind == InlineSpan::Kind::Tag)
                tags.add(*span.target);
        }
        return true;
    });
    return tags.tags();
}
