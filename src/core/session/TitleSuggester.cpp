/*
 * Finds a title for a note in the note's own words. `firstLineTitle` goes from line to line:
 * `said` strips the markup, `firstSentence` cuts at the first sentence mark, and `clean` shortens
 * the rest or rejects it, which gives the next line its turn. `suggest` hands the result to a
 * callback, while `firstLineTitleEdit` makes it an edit of the title line, or of the place below
 * front matter when there is no title line. The edits are only described here; the caller applies
 * them.
 */
#include "core/session/TitleSuggester.h"

#include "base/AppSettings.h"
#include "base/Characters.h"
#include "base/Lines.h"
#include "base/Pattern.h"
#include "base/SerialQueue.h"
#include "base/Trim.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/MarkdownTable.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/ShownText.h"
#include "core/markdown/TitleLine.h"
#include "core/session/TitleInText.h"

#include <QPointer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longestTitle = 30;
/// Who has written so much has ended the first line, or at least the words that a title takes of it.
constexpr qsizetype enoughText = 50;

template <typename Expression>
QString removing(const Expression &pattern, const QString &text)
{
    return pattern.replace(text, [](const Pattern::Match &) { return QString(); });
}

QString withoutQuotes(QString text)
{
    static const std::pair<QString, QString> quotes[] = {{u"「"_s, u"」"_s}, {u"『"_s, u"』"_s}, {u"\""_s, u"\""_s}, {u"“"_s, u"”"_s},
                                                         {u"'"_s, u"'"_s},   {u"**"_s, u"**"_s}, {u"【"_s, u"】"_s}};
    for (const auto &[open, close] : quotes) {
        // Each pair is tried once, in the order of the list: 「"a"」 becomes a, but "「a」" keeps its
        // inner pair. A pair with nothing inside stays.
        if (text.size() > open.size() + close.size() && text.startsWith(open) && text.endsWith(close))
            text = text.sliced(open.size(), text.size() - open.size() - close.size());
    }
    return text;
}

QString firstSentence(const QString &text)
{
    const auto end = std::ranges::find_if(text, [](QChar unit) { return u"。！？!?"_s.contains(unit); });
    // A text that begins with such a mark is kept whole, as the cut would leave nothing: "a!b"
    // becomes "a", "?a!b" stays.
    return end == text.begin() ? text : text.first(end - text.begin());
}

/// Fences, pictures and rules say nothing.
bool saysSomething(QStringView line)
{
    return !line.isEmpty() && !line.startsWith(u"```") && !line.startsWith(u"![") && !line.startsWith(u"---");
}

/// What a row of a table says, from cell to cell: nobody wants bars in a title.
QString words(QStringView line)
{
    if (!line.startsWith(u'|'))
        return line.toString();
    const QStringList cells = MarkdownTable::cells(line);
    return std::ranges::all_of(cells, MarkdownTable::isRule) ? QString() : cells.join(u' ');
}

/// What a title could take of a line: no picture, tag or markup.
QString said(QStringView written)
{
    static const Pattern blockMarker(uR"(^(#{1,6}\s+|[-*+]\s+(\[[ xX]\]\s+)?|\d+[.)]\s+|>\s*))");
    // Trimmed first, since the checks and the pattern look at the very start: an indented "- [ ]
    // Tea" becomes "Tea".
    const QStringView line = Trim::spacesAndTabs(written);
    const QString text = saysSomething(line) ? removing(blockMarker, words(line)) : QString();
    return MarkdownText::plain(text, ShownText::hiddenParts(text, true, {InlineSpan::Kind::Tag}));
}

/// Whoever types front matter into a new note has no line left for the title: it comes below.
std::optional<TitleSuggester::Edit> titleBelowFrontMatter(const QString &text)
{
    const qsizetype body = TitleLine::frontMatterEnd(text);
    const auto title = body > 0 ? TitleSuggester::firstLineTitle(QStringView(text).sliced(body)) : std::nullopt;
    if (!title)
        return {};
    qsizetype start = body;
    // Stays inside the text: a title found below `body` means that something other than space
    // stands there.
    while (text[start].isSpace())
        ++start;
    // "Tea" alone on its line only needs "# " before it. "Tea! Then milk" stays as it is and gets
    // the line "# Tea" above it. Either way the title ends 2 units and its own length after
    // `start`.
    const bool isWholeLine = QStringView(text).sliced(start, Lines::lineBounds(text, {start, 0}).contentEnd - start) == *title;
    const QString written = isWholeLine ? u"# "_s : u"# "_s + *title + u'\n';
    return TitleSuggester::Edit{{start, 0}, written, start + 2 + title->size(), isWholeLine};
}

} // namespace

bool TitleSuggester::isEnabled()
{
    return AppSettings::suggestsTitles.value();
}

void TitleSuggester::suggest(const QString &text, QObject *context, std::function<void(const std::optional<QString> &)> then)
{
    // The title is worked out before the call, so the callback holds no reference to `text`.
    SerialQueue::onMainThread(context, [title = firstLineTitle(text), then = std::move(then)] { then(title); });
}

qsizetype TitleSuggester::bodyLength(QStringView text)
{
    return std::ranges::count_if(text, [](QChar unit) {
        // The second half of a surrogate pair is left out, so an emoji made of two units counts as
        // 1.
        return !Trim::isBlank(unit.unicode()) && !Trim::isNewline(unit.unicode()) && !unit.isLowSurrogate();
    });
}

bool TitleSuggester::saysEnough(QStringView text)
{
    qsizetype length = 0;
    // Stops at the line that brings the sum to `enoughText`: with 20, 20 and 10, the lines after
    // the third are not looked at.
    return std::ranges::any_of(Lines::splitAtLineFeeds(text), [&length](QStringView line) { return (length += bodyLength(said(line))) >= enoughText; });
}

std::optional<QString> TitleSuggester::clean(QStringView title)
{
    static const Pattern label(uR"(^(#+\s*|(題|題名|タイトル|title)\s*[:：]\s*))", Pattern::CaseInsensitive);
    const QList<QStringView> lines = Lines::splitAtLineFeeds(title);
    const auto line = std::ranges::find_if(lines, [](QStringView line) { return !line.isEmpty(); });
    if (line == lines.end())
        return {};
    QString text = FileNamer::sanitize(withoutQuotes(removing(label, Trim::blanksAndNewlines(*line).toString())));
    if (Characters::count(text) > longestTitle) {
        // A word that the limit falls into goes whole: with the limit at 30, one that starts at 27
        // is left out. One that starts at 0 is cut, or nothing would remain.
        const qsizetype end = Characters::prefix(text, longestTitle).size();
        const TextRange word = Words::range(text, end);
        text = Trim::blanks(QStringView(text).first(word.location > 0 && word.location < end ? word.location : end)).toString();
    }
    while (!text.isEmpty() && u"。.、,：:"_s.contains(text.back()))
        text.chop(1);
    // A name like those of untitled files is no title, or the note would still count as untitled.
    return text.isEmpty() || FileNamer::isUntitled(text) ? std::nullopt : std::optional(text);
}

std::optional<QString> TitleSuggester::firstLineTitle(QStringView text)
{
    for (const QStringView line : Lines::splitAtLineFeeds(text)) {
        if (const auto title = clean(firstSentence(Trim::spacesAndTabs(said(line)).toString())))
            return title;
    }
    return {};
}

std::optional<TitleSuggester::Edit> TitleSuggester::firstLineTitleEdit(const QString &text, QStringView untitledName)
{
    const auto old = TitleInText::of(text);
    if (!old)
        return titleBelowFrontMatter(text);
    if (!old->isEmptyOr(untitledName))
        return {};
    const qsizetype body = Lines::lineBounds(text, old->range).end;
    const auto title = firstLineTitle(QStringView(text).sliced(body));
    if (!title)
        return {};
    const QString written = old->written(*title, text);
    Edit edit{old->range, written, old->range.location + written.size()};
    // Looks no further than the first line with content. If that says just the title, it moves up
    // instead of standing there twice.
    for (qsizetype start = body; start < text.size();) {
        const Lines::Bounds line = Lines::lineBounds(text, {start, 0});
        start = line.end;
        const QStringView content = Trim::blanksAndNewlines(QStringView(text).sliced(line.start, line.end - line.start));
        if (content.isEmpty())
            continue;
        if (content == *title) {
            // The range now reaches over that line, and what lay between is put back: "#", an
            // empty line, "Tea" and "Milk" become "# Tea", the empty line and "Milk". `titleEnd`
            // still holds, as the start is the same.
            edit.range = TextRange::between(old->range.location, line.end);
            edit.replacement += QStringView(text).sliced(old->range.end(), line.start - old->range.end());
            edit.promoted = true;
        }
        break;
    }
    return edit;
}
