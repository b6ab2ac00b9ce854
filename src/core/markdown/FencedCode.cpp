#include "core/markdown/FencedCode.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace {

/// Blocks may stand this far to the right of where they belong.
constexpr int margin = 3;
constexpr int tabWidth = 4;

/// The columns up to one, as bits.
quint64 upTo(int column)
{
    return column >= 63 ? ~quint64(0) : (quint64(2) << column) - 1;
}

/// Where the text of the innermost item begins that holds a column; 0 outside of lists.
int itemColumn(quint64 items, int column)
{
    const quint64 around = items & upTo(column);
    return around ? std::bit_width(around) - 1 : 0;
}

bool mayMatter(char16_t first)
{
    return QStringView(u" \t>-+*`~").contains(first) || (first >= u'0' && first <= u'9');
}

} // namespace

/// A place in a line, and the column that it has on the screen, counted from the innermost quote marker.
struct FencedCode::Place {
    QStringView line;
    qsizetype at = 0;
    int column = 0;
    int quotes = 0;
    int quoteColumn = 0; ///< of the first quote marker

    char16_t unit(qsizetype ahead = 0) const { return at + ahead < line.size() ? line[at + ahead].unicode() : u'\0'; }
    bool isAtEnd() const { return at == line.size(); }

    void skipBlanks()
    {
        for (; Trim::isSpaceOrTab(unit()); ++at)
            column = unit() == u'\t' ? (column / tabWidth + 1) * tabWidth : column + 1;
    }

    /// The length of a list marker without the blank behind it; 0 for other text.
    qsizetype listMarker() const
    {
        qsizetype length = 0;
        while (length < 9 && unit(length) >= u'0' && unit(length) <= u'9')
            ++length;
        const bool isMarker = length > 0 ? unit(length) == u'.' || unit(length) == u')' : unit() == u'-' || unit() == u'+' || unit() == u'*';
        return isMarker && Trim::isSpaceOrTab(unit(length + 1)) ? length + 1 : 0;
    }
};

FencedCode::Place FencedCode::afterQuotes(QStringView line, int most) const
{
    Place place{.line = line};
    place.skipBlanks();
    while (place.quotes < most && place.unit() == u'>' && place.column - itemColumn(place.quotes ? 0 : m_items, place.column) <= margin) {
        if (place.quotes++ == 0)
            place.quoteColumn = place.column;
        place.at += 1 + (place.unit(1) == u' ');
        place.column = 0;
        place.skipBlanks();
    }
    return place;
}

/// Leaves the items that the line doesn't belong to, and enters those that it begins.
void FencedCode::enterItems(Place &place)
{
    quint64 &items = place.quotes ? m_quotedItems : m_items;
    items &= upTo(place.column);
    while (const qsizetype length = place.listMarker()) {
        const int start = place.column;
        items &= upTo(start);
        place.at += length;
        place.column += int(length);
        place.skipBlanks();
        // A tab is deep enough for the text of any item.
        const int text = std::min(place.column, start + tabWidth);
        if (text < 64)
            items |= quint64(1) << text;
    }
}

FencedCode::Line FencedCode::read(QStringView line, bool closesWithText)
{
    if (!isOpen() && !line.isEmpty() && !mayMatter(line[0].unicode())) {
        *this = {};
        return {};
    }
    if (isOpen()) {
        const Place place = afterQuotes(line, m_quotes);
        if (place.quotes == m_quotes && (place.isAtEnd() || place.column >= m_column)) {
            const bool mayClose = m_column > 0 || place.column <= margin; // as where it opens
            const auto fence = mayClose ? CodeFence::marks(line.sliced(place.at)) : std::nullopt;
            const bool closes = fence && m_fence.isClosedBy(*fence)
                && (closesWithText || Trim::blanksAndNewlines(line.sliced(place.at + fence->count)).isEmpty());
            if (closes)
                m_fence = {.count = 0}, m_column = 0;
            return {.type = closes ? Line::Closes : Line::Code, .isQuoted = m_quotes > 0, .start = place.at};
        }
        m_fence = {.count = 0};
        m_column = 0;
    }

    Place place = afterQuotes(line, std::numeric_limits<int>::max());
    if (place.quotes != m_quotes)
        m_quotedItems = 0;
    m_quotes = place.quotes;
    if (m_quotes > 0)
        m_items &= upTo(place.quoteColumn);
    Line result{.isQuoted = m_quotes > 0, .start = place.at};
    if (place.isAtEnd())
        return result;
    enterItems(place);
    result.beginsItem = place.at > result.start;
    result.start = place.at;
    const auto fence = CodeFence::marks(line.sliced(place.at));
    const int column = itemColumn(m_quotes ? m_quotedItems : m_items, place.column);
    // In a list, more blanks than needed are a habit; elsewhere, they keep a fence from being one.
    if (!fence || (column == 0 && place.column > margin))
        return result;
    result.info = place.at + fence->count;
    if (fence->mark == u'`' && line.sliced(result.info).contains(u'`')) // "```code```" is text in a code span
        return result;
    result.type = Line::Opens;
    m_fence = *fence;
    m_column = column;
    return result;
}
