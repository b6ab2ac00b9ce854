/*
 * Walks through a range once from left to right and tries, at each sign that may open a construct,
 * to find its closing mark. A span that is found moves the walk to its end, which is why spans
 * come out in order and neither overlap nor nest. The searches for closing marks keep their
 * results between steps, and this works because the places they are asked for only grow.
 */
#include "core/markdown/InlineParser.h"

#include "core/markdown/Ahead.h"

#include <algorithm>

namespace {

/// Reads the spans of one range. Each search for a closing mark remembers how far it looked (`Ahead`).
class Scanner {
public:
    // The text is cut at the end of the range, so no search sees a mark behind it, while offsets
    // stay those of the whole text.
    Scanner(QStringView text, TextRange range)
        : m_text(text.first(range.end()))
        , m_start(range.location)
        , m_end(range.end())
    {
    }

    QList<InlineSpan> spans()
    {
        for (m_at = m_start; m_at < m_end;) {
            // A new span is recognised by the longer list; the distance that step() answers is
            // then overridden.
            const qsizetype count = m_spans.size();
            m_at += step();
            if (m_spans.size() > count)
                m_at = m_spans.last().range.end();
        }
        return m_spans;
    }

private:
    using Kind = InlineSpan::Kind;

    // Past the end this gives a zero, which matches none of the signs, so callers may look ahead
    // without a check.
    char16_t unit(qsizetype offset) const { return offset < m_end ? m_text[offset].unicode() : u'\0'; }

    /// Adds the span that starts here, if one does; otherwise answers how far to move on.
    qsizetype step()
    {
        switch (unit(m_at)) {
        case u'`':
            // The second condition rules out empty code: the two backticks of "``" make no span.
            if (const qsizetype close = m_backtick.from(m_at + 1); close < m_end && close > m_at + 1)
                add(Kind::Code, 1, close, 1);
            return 1;
        case u'*':
            return star();
        case u'=':
            pair(Kind::Highlight, m_equals);
            return 1;
        case u'~':
            pair(Kind::Strike, m_tildes);
            return 1;
        case u'!':
            if (unit(m_at + 1) == u'[')
                link(Kind::Image, 2);
            return 1;
        case u'#':
            tag();
            return 1;
        case u'[':
            // The order matters, since all three begin with "[". The last condition refuses an
            // empty label: "[](a)" is no link, though "![](a)" is an image.
            if (!footnote() && !wikiLink() && m_linkMiddle.from(m_at + 1) != m_at + 1)
                link(Kind::Link, 1);
            return 1;
        default:
            return 1;
        }
    }

    void add(Kind kind, qsizetype openLength, qsizetype close, qsizetype closeLength, std::optional<QString> target = {})
    {
        m_spans.append({kind, TextRange::between(m_at, close + closeLength), {m_at, openLength}, {close, closeLength},
                        std::move(target)});
    }

    bool pair(Kind kind, Ahead<NextText> &closer)
    {
        if (unit(m_at + 1) != unit(m_at))
            return false;
        // A closer right behind the opener leaves nothing to style, so "====" gives no span.
        const qsizetype close = closer.from(m_at + 2);
        if (close >= m_end || close == m_at + 2)
            return false;
        add(kind, 2, close, 2);
        return true;
    }

    qsizetype star()
    {
        // Two stars are never read as italic from the first one, but the second gets its own turn
        // when no pair closes. In "**a*" the walk moves on by 1 and finds italic from offset 1 to
        // 4.
        if (unit(m_at + 1) == u'*') {
            pair(Kind::Bold, m_stars);
            return 1;
        }
        if (const qsizetype close = m_star.from(m_at + 1); close < m_end)
            add(Kind::Italic, 1, close, 1);
        return 1;
    }

    void link(Kind kind, qsizetype openLength)
    {
        const qsizetype middle = m_linkMiddle.from(m_at + openLength);
        // The closing marker takes in the whole address. For "[a](b)" the middle is at 2 and the
        // parenthesis at 5, so the closer has 5 + 1 - 2 = 4 units and the target is "b".
        const qsizetype close = middle < m_end ? m_parenthesis.from(middle + 2) : m_end;
        if (close < m_end)
            add(kind, openLength, middle, close + 1 - middle, m_text.sliced(middle + 2, close - middle - 2).toString());
    }

    bool footnote()
    {
        if (unit(m_at + 1) != u'^')
            return false;
        const qsizetype start = m_at + 2;
        const qsizetype close = m_nameEnd.from(start);
        // The search also stops at blanks, tabs and "[", so a name with one of these is no
        // footnote.
        if (close == start || unit(close) != u']')
            return false;
        add(Kind::Footnote, 2, close, 1, m_text.sliced(start, close - start).toString());
        return true;
    }

    bool wikiLink()
    {
        if (unit(m_at + 1) != u'[' || (m_at > m_start && m_text[m_at - 1] == u'!'))
            return false;
        const qsizetype start = m_at + 2;
        const qsizetype close = m_wikiEnd.from(start);
        if (close >= m_end || close == start)
            return false;
        const QStringView content = m_text.sliced(start, close - start);
        const qsizetype bar = content.indexOf(u'|');
        // With a bar, the opening marker covers the target as well: in "[[a|b]]" the bar is at 1
        // in the content, the opener "[[a|" has 1 + 3 units, and only "b" is left between the
        // markers.
        add(Kind::WikiLink, bar < 0 ? 2 : bar + 3, close, 2, (bar < 0 ? content : content.first(bar)).toString());
        return true;
    }

    void tag()
    {
        if (m_at > m_start && !QStringView(u" \t(\u3000\uFF08\u300C").contains(m_text[m_at - 1]))
            return;
        qsizetype end = m_at + 1;
        bool isName = false;
        // Digits and slashes alone make no name: "#12/3" is no tag, "#2a" is one. The markers of a
        // tag have no length, so its "#" counts as content.
        for (; end < m_end && !QStringView(u" \t#\u3000").contains(m_text[end]); ++end)
            isName = isName || !((m_text[end] >= u'0' && m_text[end] <= u'9') || m_text[end] == u'/');
        if (isName)
            m_spans.append({Kind::Tag, TextRange::between(m_at, end), {m_at, 0}, {end, 0}, {}});
    }

    // Has to stay ahead of the searches below, whose initialisers read it.
    QStringView m_text;
    qsizetype m_start;
    qsizetype m_end;
    qsizetype m_at = 0;
    QList<InlineSpan> m_spans;
    Ahead<NextText> m_backtick{{m_text, u"`"}};
    Ahead<NextText> m_star{{m_text, u"*"}};
    Ahead<NextText> m_stars{{m_text, u"**"}};
    Ahead<NextText> m_equals{{m_text, u"=="}};
    Ahead<NextText> m_tildes{{m_text, u"~~"}};
    Ahead<NextText> m_linkMiddle{{m_text, u"]("}};
    Ahead<NextText> m_parenthesis{{m_text, u")"}};
    Ahead<NextText> m_wikiEnd{{m_text, u"]]"}};
    Ahead<NextAnyOf> m_nameEnd{{m_text, u"] \t["}};
};

} // namespace

QList<InlineSpan> InlineParser::parse(QStringView text, TextRange range)
{
    return Scanner(text, range).spans();
}
