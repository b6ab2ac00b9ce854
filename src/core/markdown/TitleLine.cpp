/*
 * Finds the title at the top of a note and adds one where it is missing. The search begins behind
 * the front matter, skips blank lines and looks at the first line with text: it is a title if it
 * begins with a single "#" and a space, or if it is a paragraph with equals signs below. Adding
 * tries both forms first, so a note that has a title comes back unchanged.
 */
#include "core/markdown/TitleLine.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/MarkdownParser.h"

#include <QStringBuilder>

#include <algorithm>

namespace {

QStringView contentOf(QStringView text, const Lines::Bounds &line)
{
    return text.sliced(line.start, line.contentEnd - line.start);
}

QStringView withoutBlanksBehind(QStringView line)
{
    // A first line cut at its LF still ends with the CR of a CR LF, which must not spoil the
    // comparison with "---".
    while (!line.isEmpty() && (Trim::isSpaceOrTab(line.back().unicode()) || line.back() == u'\r'))
        line.chop(1);
    return line;
}

/// "name:" or "part:name:" at the line's start, with a blank or nothing after the last colon.
bool isKeyLine(QStringView line)
{
    if (line.isEmpty() || CharacterClasses::isSpace(line[0].unicode()) || QStringView(u":#-").contains(line[0]))
        return false;
    for (qsizetype colon = line.indexOf(u':'); colon > 0;) {
        qsizetype end = colon + 1;
        if (end == line.size() || CharacterClasses::isSpace(line[end].unicode()))
            return true;
        while (end < line.size() && line[end] != u':' && !CharacterClasses::isSpace(line[end].unicode()))
            ++end;
        colon = end < line.size() && line[end] == u':' ? end : -1;
    }
    return false;
}

/// What may stand between the keys: continued values, list items, comments.
bool belongsToFrontMatter(QStringView line)
{
    const QStringView trimmed = Trim::spacesAndTabs(line);
    // The test for an empty line comes first, as `line[0]` needs a character.
    return trimmed.isEmpty() || Trim::isSpaceOrTab(line[0].unicode()) || trimmed == u"-" || trimmed.startsWith(u"- ")
        || trimmed.startsWith(u'#');
}

/// The first line from `start` on that isn't blank.
std::optional<Lines::Bounds> firstLineWithText(QStringView text, qsizetype start)
{
    while (start < text.size()) {
        const Lines::Bounds line = Lines::lineBounds(text, {start, 0});
        if (!Trim::spacesAndTabs(contentOf(text, line)).isEmpty())
            return line;
        start = line.end;
    }
    return {};
}

} // namespace

qsizetype TitleLine::frontMatterEnd(QStringView text)
{
    const qsizetype feed = text.startsWith(u"---") ? text.indexOf(u'\n') : -1;
    // Blanks may follow the three hyphens, but a fourth hyphen makes it something else.
    if (feed < 0 || withoutBlanksBehind(text.first(feed)) != u"---")
        return 0;
    bool sawKey = false;
    for (qsizetype offset = feed + 1; offset < text.size();) {
        const Lines::Bounds bounds = Lines::lineBounds(text, {offset, 0});
        const QStringView line = contentOf(text, bounds);
        if (const QStringView mark = withoutBlanksBehind(line); mark == u"---" || mark == u"...")
            return sawKey ? bounds.end : 0;
        if (isKeyLine(line))
            sawKey = true;
        else if (!belongsToFrontMatter(line))
            return 0;
        offset = bounds.end;
    }
    // Nothing closed the block, so all of it is ordinary text.
    return 0;
}

std::optional<TitleLine::Location> TitleLine::locate(QStringView text, qsizetype start)
{
    const auto line = firstLineWithText(text, start);
    if (!line)
        return {};
    const QStringView content = contentOf(text, *line);
    if (content != u"#" && !content.startsWith(u"# "))
        return {};
    // The marker takes in every space behind the sign: 3 units in "#  Plan". "## Plan" and "#Plan"
    // were turned away above.
    qsizetype marker = 1;
    while (marker < content.size() && content[marker] == u' ')
        ++marker;
    return Location{{line->start, marker}, line->content()};
}

std::optional<TextRange> TitleLine::underlined(QStringView text, qsizetype start)
{
    const auto title = firstLineWithText(text, start);
    if (!title || title->end >= text.size())
        return {};
    const Lines::Bounds below = Lines::lineBounds(text, {title->end, 0});
    const QStringView signs = Trim::spacesAndTabs(contentOf(text, below));
    FencedCode code;
    // An empty line would pass `all_of`, hence the test before it. The line above must be a
    // paragraph by itself; a list item with equals signs below is no title.
    const bool isTitle = !signs.isEmpty() && std::ranges::all_of(signs, [](QChar unit) { return unit == u'='; })
        && MarkdownParser::classify(contentOf(text, *title), code, false).type == LineKind::Paragraph;
    return isTitle ? std::optional(TextRange::between(title->start, below.contentEnd)) : std::nullopt;
}

QString TitleLine::adding(const QString &text, QStringView name, std::optional<qsizetype> afterFrontMatter)
{
    const QStringView title = Trim::spacesAndTabs(name);
    const qsizetype position = afterFrontMatter.value_or(frontMatterEnd(text));
    if (title.isEmpty() || locate(text, position) || underlined(text, position))
        return text;
    // Other programs may read these as front matter, and would find none below a title.
    if (position == 0 && (text.startsWith(u"---") || text.startsWith(u"+++")))
        return text;

    const QStringView before = QStringView(text).first(position);
    const QStringView body = QStringView(text).sliced(position);
    const auto first = firstLineWithText(body, 0);
    // The same accented letter can be stored as one character or as a letter and a combining mark;
    // in the composed form both compare equal.
    const auto composed = [](QStringView name) { return name.toString().normalized(QString::NormalizationForm_C); };
    // A first line that already says the title is made the heading, so the words don't appear
    // twice: "  Plan" becomes "# Plan", without its indent, and blank lines above it stay.
    if (first && composed(Trim::blanksAndNewlines(contentOf(body, *first))) == composed(title)) {
        qsizetype textStart = first->start;
        while (Trim::isSpaceOrTab(body[textStart].unicode()))
            ++textStart;
        return before % body.first(first->start) % u"# " % body.sliced(textStart);
    }

    // Front matter that ends the text may lack a line break, and the heading would be stuck to its
    // closing mark.
    const bool needsLine = !before.isEmpty() && !before.endsWith(u'\n') && !before.endsWith(u'\r');
    const bool startsWithLine = body.startsWith(u'\n') || body.startsWith(u'\r');
    // Leaves one blank line below the heading: a body that begins with a line break brings half of
    // it along, and an empty body needs none.
    const QStringView gap = body.isEmpty() ? u"" : startsWithLine ? u"\n" : u"\n\n";
    return before % QStringView(needsLine ? u"\n" : u"") % u"# " % title % gap % body;
}
