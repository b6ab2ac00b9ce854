#include "core/markdown/TitleLine.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"

#include <QStringBuilder>

namespace {

QStringView contentOf(QStringView text, const Lines::Bounds &line)
{
    return text.sliced(line.start, line.contentEnd - line.start);
}

/// "name:" at the line's start, with a blank or nothing after the colon.
bool isKeyLine(QStringView line)
{
    if (line.isEmpty() || CharacterClasses::isSpace(line[0].unicode()) || QStringView(u":#-").contains(line[0]))
        return false;
    const qsizetype colon = line.indexOf(u':');
    return colon > 0 && (colon + 1 == line.size() || CharacterClasses::isSpace(line[colon + 1].unicode()));
}

/// What may stand between the keys: continued values, list items, comments.
bool belongsToFrontMatter(QStringView line)
{
    const QStringView trimmed = Trim::spacesAndTabs(line);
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
    if (!text.startsWith(u"---\n") && !text.startsWith(u"---\r\n"))
        return 0;
    bool sawKey = false;
    for (qsizetype offset = text.indexOf(u'\n') + 1; offset < text.size();) {
        const Lines::Bounds bounds = Lines::lineBounds(text, {offset, 0});
        const QStringView line = contentOf(text, bounds);
        if (line == u"---" || line == u"...")
            return sawKey ? bounds.end : 0;
        if (isKeyLine(line))
            sawKey = true;
        else if (!belongsToFrontMatter(line))
            return 0;
        offset = bounds.end;
    }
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
    qsizetype marker = 1;
    while (marker < content.size() && content[marker] == u' ')
        ++marker;
    return Location{{line->start, marker}, line->content()};
}

QString TitleLine::adding(const QString &text, QStringView name, std::optional<qsizetype> afterFrontMatter)
{
    const QStringView title = Trim::spacesAndTabs(name);
    const qsizetype position = afterFrontMatter.value_or(frontMatterEnd(text));
    if (title.isEmpty() || locate(text, position))
        return text;

    const QStringView before = QStringView(text).first(position);
    const QStringView body = QStringView(text).sliced(position);
    const auto first = firstLineWithText(body, 0);
    if (first && Trim::blanksAndNewlines(contentOf(body, *first)) == title) {
        qsizetype textStart = first->start;
        while (Trim::isSpaceOrTab(body[textStart].unicode()))
            ++textStart;
        return before % body.first(first->start) % u"# " % body.sliced(textStart);
    }

    const bool needsLine = !before.isEmpty() && !before.endsWith(u'\n') && !before.endsWith(u'\r');
    const bool startsWithLine = body.startsWith(u'\n') || body.startsWith(u'\r');
    const QStringView gap = body.isEmpty() ? u"" : startsWithLine ? u"\n" : u"\n\n";
    return before % QStringView(needsLine ? u"\n" : u"") % u"# " % title % gap % body;
}
