#include "core/markdown/Comments.h"

#include "base/Trim.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>

namespace {

using Matches = QList<Pattern::Match>;

constexpr QStringView opening = u"<!--", closing = u"-->";

/// In order.
bool isIn(const Matches &matches, qsizetype place)
{
    const auto next = std::ranges::upper_bound(matches, place, {}, [](const Pattern::Match &match) { return match.range().location; });
    return next != matches.begin() && std::prev(next)->range().contains(place);
}

/// Finds the comments of a text. A chapter that was taken out may hold some itself.
class Reader {
public:
    QList<TextRange> comments(QStringView text)
    {
        FencedCode code;
        for (qsizetype start = 0; start < text.size();) {
            const qsizetype feed = text.indexOf(u'\n', start), end = feed < 0 ? text.size() : feed;
            const QStringView line = text.sliced(start, end - start);
            if (code.read(line).type == FencedCode::Line::Text && (line.contains(opening) || (!m_begun.isEmpty() && line.contains(closing))))
                read(line, start);
            start = end + 1;
        }
        std::ranges::sort(m_found, {}, &TextRange::location);
        endWithinLine(text);
        QList<TextRange> outer;
        for (const TextRange comment : std::as_const(m_found)) {
            if (outer.isEmpty() || comment.location >= outer.last().end())
                outer.append(comment);
        }
        return outer;
    }

private:
    void read(QStringView line, qsizetype start)
    {
        const Matches code = MarkdownRegex::codeSpan().matches(line), widths = ImageLine::widthNote().matches(line);
        for (qsizetype at = 0; at < line.size(); ++at) {
            const bool begins = line[at] == u'<' && line.sliced(at).startsWith(opening);
            const bool ends = !m_begun.isEmpty() && line[at] == u'-' && line.sliced(at).startsWith(closing);
            if ((!begins && !ends) || isIn(widths, at) || (begins && isIn(code, at)))
                continue;
            if (begins)
                m_begun.append(start + at);
            else
                m_found.append(TextRange::between(m_begun.takeLast(), start + at + closing.size()));
            at += (begins ? opening : closing).size() - 1;
        }
    }

    /// "<!-- as in <!-- this -->" is one comment, not one without an end.
    void endWithinLine(QStringView text)
    {
        for (; !m_begun.isEmpty(); m_begun.removeLast()) {
            const qsizetype begun = m_begun.last();
            const auto next = std::ranges::upper_bound(m_found, begun, {}, &TextRange::location);
            if (next != m_found.end() && !text.sliced(begun, next->location - begun).contains(u'\n'))
                *next = TextRange::between(begun, next->end());
        }
    }

    QList<qsizetype> m_begun; ///< those that haven't ended yet
    QList<TextRange> m_found;
};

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
    for (const TextRange comment : Reader().comments(text)) {
        const TextRange gone = withLines(comment, text);
        rest += text.sliced(from, std::max(from, gone.location) - from);
        from = gone.end();
    }
    rest += text.sliced(from);
    return rest;
}
