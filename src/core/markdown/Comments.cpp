#include "core/markdown/Comments.h"

#include "base/Trim.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>

namespace {

constexpr QStringView opening = u"<!--", closing = u"-->";

/// `matches`: in order.
bool isIn(const QList<Pattern::Match> &matches, qsizetype place)
{
    const auto next = std::ranges::upper_bound(matches, place, {}, [](const Pattern::Match &match) { return match.range().location; });
    return next != matches.begin() && std::prev(next)->range().contains(place);
}

QList<TextRange> commentsOf(QStringView text)
{
    QList<Comments::Sign> signs;
    FencedCode code;
    for (qsizetype start = 0; start < text.size();) {
        const qsizetype feed = text.indexOf(u'\n', start), end = feed < 0 ? text.size() : feed;
        const QStringView line = text.sliced(start, end - start);
        if (code.read(line).type == FencedCode::Line::Text)
            signs += Comments::signs(line, start);
        start = end + 1;
    }
    return Comments::between(signs);
}

/// With its lines, where they hold nothing else: an empty one would part what stands around.
TextRange withLines(TextRange comment, QStringView text)
{
    qsizetype start = comment.location, end = comment.end();
    while (start > 0 && Trim::isBlank(text[start - 1].unicode()))
        --start;
    while (end < text.size() && Trim::isBlank(text[end].unicode()))
        ++end;
    const bool isAlone = (start == 0 || text[start - 1] == u'\n') && (end == text.size() || text[end] == u'\n');
    return isAlone ? TextRange::between(start, std::min(end + 1, text.size())) : comment;
}

} // namespace

QString Comments::without(QStringView text)
{
    if (!text.contains(opening))
        return text.toString();
    QString rest;
    qsizetype from = 0;
    for (const TextRange comment : commentsOf(text)) {
        const TextRange gone = withLines(comment, text);
        rest += text.sliced(from, std::max(from, gone.location) - from);
        from = gone.end();
    }
    rest += text.sliced(from);
    return rest;
}

QList<Comments::Sign> Comments::signs(QStringView line, qsizetype start)
{
    QList<Sign> signs;
    // Every line passes here, and a single letter is found in no time.
    if (!(line.contains(u'<') && line.contains(opening)) && !(line.contains(u'>') && line.contains(closing)))
        return signs;
    const QList<Pattern::Match> code = MarkdownRegex::codeSpan().matches(line), widths = ImageLine::widthNote().matches(line);
    for (qsizetype at = 0; at < line.size(); ++at) {
        const bool begins = line[at] == u'<' && line.sliced(at).startsWith(opening);
        const bool ends = line[at] == u'-' && line.sliced(at).startsWith(closing);
        // What was taken out may end in the middle of code.
        if ((!begins && !ends) || isIn(widths, at) || (begins && isIn(code, at)))
            continue;
        signs.append({start + at, start, begins});
        at += (begins ? opening : closing).size() - 1;
    }
    return signs;
}

QList<TextRange> Comments::between(const QList<Sign> &signs)
{
    struct Comment {
        Sign begin;
        qsizetype end = 0;
    };
    QList<Sign> begun; // those that haven't ended yet
    QList<Comment> found;
    for (const Sign &sign : signs) {
        if (sign.begins)
            begun.append(sign);
        else if (!begun.isEmpty())
            found.append({begun.takeLast(), sign.place + closing.size()});
    }
    const auto placeOf = [](const Comment &comment) { return comment.begin.place; };
    std::ranges::sort(found, {}, placeOf);
    // "<!-- as in <!-- this -->" is one comment, not one without an end.
    for (; !begun.isEmpty(); begun.removeLast()) {
        const auto next = std::ranges::upper_bound(found, begun.last().place, {}, placeOf);
        if (next != found.end() && next->begin.line == begun.last().line)
            next->begin = begun.last();
    }
    QList<TextRange> outer;
    for (const Comment &comment : std::as_const(found)) {
        if (outer.isEmpty() || comment.begin.place >= outer.last().end())
            outer.append(TextRange::between(comment.begin.place, comment.end));
    }
    return outer;
}

bool Comments::hide(const QList<TextRange> &comments, qsizetype place)
{
    const auto next = std::ranges::upper_bound(comments, place, {}, &TextRange::location);
    return next != comments.begin() && std::prev(next)->contains(place);
}
