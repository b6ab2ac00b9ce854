/*
 * Finds bare addresses with a pattern, then cuts them where a style closes. The pattern takes in
 * stars and underscores, since an address may hold them; OpenStyles follows the text up to each
 * match and knows which marks were opened before it. One pass serves the whole text, so the
 * matches have to come in ascending order.
 */
#include "core/markdown/WebAddresses.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/InlineStyles.h"

#include <algorithm>
#include <array>

using namespace CharacterClasses;

namespace {

const Pattern &address()
{
    // The last unit comes from a narrower set or is a closed pair of parentheses, so a full stop
    // or comma behind an address stays outside. The lookbehind passes over link targets, which
    // follow a parenthesis.
    static const Pattern pattern(
        uR"~((?<![A-Za-z0-9_/(\]"'])https?://(?:[!-'*-;=?-Z\\^-~]|\([!-'*-;=?-Z\\^-~]*\))*(?:[#-&*+\-/0-9=@-Z\\^-~]|\([!-'*-;=?-Z\\^-~]*\)))~");
    return pattern;
}

/// Which styles are open at a place of a line. Asked for places that only grow.
class OpenStyles {
public:
    explicit OpenStyles(QStringView text) : m_text(text) {}

    void moveTo(qsizetype place)
    {
        while (m_at < place) {
            // Styles end with their line.
            if (Trim::isNewline(m_text[m_at].unicode()))
                m_isOpen.fill(false);
            m_at += step(m_at);
        }
    }

    /// Where something closes one of them before `end`.
    std::optional<qsizetype> closerBefore(qsizetype end) const
    {
        // Looks ahead without moving on; moveTo takes in the same marks later, on its way to the
        // next address.
        for (qsizetype at = m_at; at < end; ++at) {
            for (size_t i = 0; i < markers.size(); ++i) {
                if (m_isOpen[i] && isMarker(i, at) && closes(i, at))
                    return at;
            }
        }
        return {};
    }

private:
    static constexpr auto &markers = InlineStyles::marks;

    bool isMarker(size_t marker, qsizetype at) const { return m_text.sliced(at).startsWith(markers[marker]); }
    bool closes(size_t marker, qsizetype at) const
    {
        const char32_t left = before(m_text, at);
        const bool isInWord = markers[marker] == u"_" && isWord(CharacterClasses::at(m_text, at + 1));
        return left != none && left != '\\' && !isSpace(left) && !isInWord;
    }
    bool opens(size_t marker, qsizetype at) const
    {
        const char32_t right = CharacterClasses::at(m_text, at + markers[marker].size());
        return before(m_text, at) != '\\' && right != none && !isSpace(right);
    }

    /// Takes in the marker that stands there, and answers its length.
    qsizetype step(qsizetype at)
    {
        for (size_t i = 0; i < markers.size(); ++i) {
            if (!isMarker(i, at))
                continue;
            // The first mark that fits is taken, so a longer one has to stand ahead of one that it
            // begins with.
            m_isOpen[i] = m_isOpen[i] ? !closes(i, at) : opens(i, at);
            return markers[i].size();
        }
        return 1;
    }

    QStringView m_text;
    qsizetype m_at = 0;
    std::array<bool, markers.size()> m_isOpen{};
};

} // namespace

void scanWebAddresses(QStringView text, const ScannedPattern::Visitor &visit)
{
    if (!text.contains(u"://"))
        return;
    OpenStyles styles(text);
    address().forEach(text, [&](const Pattern::Match &match) {
        styles.moveTo(match.range().location);
        const auto closer = styles.closerBefore(match.range().end());
        if (!closer)
            return visit(match);
        const auto shorter = address().firstMatch(text, TextRange::between(match.range().location, *closer));
        return !shorter || visit(*shorter);
    });
}
