#include "core/markdown/TagPlaces.h"

#include "base/Pattern.h"

#include <algorithm>

namespace {

/// No label is longer.
constexpr qsizetype longestLabel = 999;
/// Nobody writes more of a style sheet into a note, and a look back may not cost more.
constexpr qsizetype longestStyleSheet = 10'000;

/// The first "]" that nothing opens; -1 without one.
qsizetype unopened(QStringView text)
{
    int depth = 0;
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (text[at] == u'[')
            ++depth;
        else if (text[at] == u']' && depth-- == 0)
            return at;
    }
    return -1;
}

/// The last "[" that nothing closes; -1 without one.
qsizetype unclosed(QStringView text)
{
    int depth = 0;
    for (qsizetype at = text.size() - 1; at >= 0; --at) {
        if (text[at] == u']')
            ++depth;
        else if (text[at] == u'[' && depth-- == 0)
            return at;
    }
    return -1;
}

/// Whether a label that ends there belongs to a link.
bool endsLink(QStringView text, qsizetype bracket)
{
    return bracket >= 0 && bracket + 1 < text.size() && (text[bracket + 1] == u'(' || text[bracket + 1] == u'[');
}

/// What a label can reach from a line on, and up to it: no blank line.
QStringView below(QStringView text, qsizetype end)
{
    const QStringView next = text.sliced(end, std::min(longestLabel, text.size() - end));
    const qsizetype blank = next.indexOf(u"\n\n", next.startsWith(u'\n') ? 1 : 0);
    return next.startsWith(u"\n\n") ? QStringView() : blank < 0 ? next : next.first(blank);
}

QStringView above(QStringView text, qsizetype start)
{
    const qsizetype length = std::min(longestLabel, start);
    const QStringView previous = text.sliced(start - length, length);
    return previous.sliced(previous.lastIndexOf(u"\n\n") + 1);
}

bool isInStyleSheet(QStringView text, qsizetype place)
{
    const qsizetype length = std::min(longestStyleSheet, place);
    const QStringView before = text.sliced(place - length, length);
    const qsizetype start = before.lastIndexOf(u"<style");
    return start >= 0 && before.indexOf(u"</style", start) < 0;
}

} // namespace

TextRange TagPlaces::in(QStringView text, TextRange line)
{
    static const Pattern definition(uR"~(^[ ]{0,3}\[(?!\^)[^\]\n]+\]:[ \t]*\S+(?:[ \t]+["'(].*)?[ \t]*$)~");
    const QStringView content = text.sliced(line.location, line.length);
    const bool mayBeStyle = content.contains(u':') || content.contains(u'{');
    if ((content.contains(u"]:") && definition.occursIn(content)) || (mayBeStyle && isInStyleSheet(text, line.location)))
        return {line.location, 0};
    TextRange part = line;
    if (const qsizetype end = unopened(content); endsLink(content, end) && unclosed(above(text, line.location)) >= 0)
        part = TextRange::between(line.location + end, line.end());
    if (const qsizetype start = unclosed(content); start >= 0) {
        const QStringView next = below(text, line.end());
        if (endsLink(next, unopened(next)))
            part.length = std::max<qsizetype>(0, line.location + start - part.location);
    }
    return part;
}
