/*
 * Sets finished HTML aside while the Markdown around it is still being worked on. Each piece goes
 * into a list, and the text gets a mark with the piece's index in its place. html() finally walks
 * the text, escapes what is plain and puts the pieces back, while Nesting keeps overlapping
 * elements well formed. Since the marks hold indices, pieces may only ever be appended.
 */
#include "core/interchange/HtmlSpans.h"

#include "core/interchange/HtmlText.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Characters that are none; `HtmlText::withoutForbidden` has taken them out of the text. A piece is the mark and its number.
constexpr char16_t mark = 0xFDD0;
// The digits have characters of their own, so a "2" that follows a piece in the text isn't taken
// for part of its number.
constexpr char16_t firstDigit = 0xFDE0;
constexpr qsizetype base = 16;

bool isDigit(QChar unit) { return unit >= firstDigit && unit.unicode() < firstDigit + base; }

} // namespace

/// Writes elements so that each lies whole in the one around it: one that reaches beyond is closed and opened again.
class HtmlSpans::Nesting {
public:
    explicit Nesting(const QList<Piece> &pieces)
        : m_pieces(pieces)
    {
    }

    // Start and end only note what should be open. Tags are written when content arrives, so an
    // element around nothing leaves no trace.
    void start(qsizetype piece) { m_wanted.append(piece); }
    void end(qsizetype piece) { m_wanted.removeOne(piece); }
    void write(const QString &html)
    {
        openOnly(m_wanted);
        m_html += html;
    }
    void writeLink(const QString &html)
    {
        // Links can't lie in one another, so those around are closed for this one. m_wanted keeps
        // them, and the next write() opens them again.
        QList<qsizetype> withoutLinks = m_wanted;
        withoutLinks.removeIf([this](qsizetype piece) { return m_pieces[piece].element == u"a"; });
        openOnly(withoutLinks);
        m_html += html;
    }
    QString finish()
    {
        openOnly({});
        return m_html;
    }

private:
    void openOnly(const QList<qsizetype> &wanted)
    {
        // What both lists share from the front stays open. If bold and italic are open and only
        // italic is wanted, nothing is shared: both are closed and italic is opened again.
        const auto [open, next] = std::ranges::mismatch(m_open, wanted);
        const qsizetype shared = open - m_open.begin();
        while (m_open.size() > shared)
            m_html += u"</"_s % m_pieces[m_open.takeLast()].element % u'>';
        for (const qsizetype piece : wanted.sliced(shared)) {
            m_html += m_pieces[piece].html;
            m_open.append(piece);
        }
    }

    const QList<Piece> &m_pieces;
    QList<qsizetype> m_wanted;
    QList<qsizetype> m_open;
    QString m_html;
};

QString HtmlSpans::add(Piece piece)
{
    QString digits;
    // Piece 0 still needs one digit, hence the second condition. Piece 18 is written as the digits
    // 1 and 2, as 18 = 1 * 16 + 2.
    for (qsizetype number = m_pieces.size(); number > 0 || digits.isEmpty(); number /= base)
        digits.prepend(QChar(char16_t(firstDigit + number % base)));
    m_pieces.append(std::move(piece));
    return QChar(mark) + digits;
}

QString HtmlSpans::around(const QString &element, const QString &attributes, QStringView content)
{
    const qsizetype start = m_pieces.size();
    // Needs a statement of its own: within one expression the order of the two add() calls
    // wouldn't be fixed, and `start` must be the index of the Start piece.
    const QString opening = add({.kind = Piece::Start, .html = u'<' % element % attributes % u'>', .element = element});
    return opening % content % add({.kind = Piece::End, .start = start});
}

QString HtmlSpans::finished(const QString &html, QStringView source)
{
    // Marks in the source are resolved before it is stored, so source() never has to look into a
    // piece twice.
    return add({.kind = Piece::Finished, .html = html, .source = this->source(source)});
}

QString HtmlSpans::finishedLink(const QString &html, QStringView source)
{
    return add({.kind = Piece::Link, .html = html, .source = this->source(source)});
}

template<typename OnText, typename OnPiece>
void HtmlSpans::read(QStringView text, const OnText &onText, const OnPiece &onPiece) const
{
    for (qsizetype at = 0; at < text.size();) {
        const qsizetype next = text.indexOf(QChar(mark), at);
        const qsizetype end = next < 0 ? text.size() : next;
        if (end > at)
            onText(text.sliced(at, end - at));
        if (next < 0)
            return;
        // Each mark must come from add(), as the number is used as an index without a check.
        qsizetype number = 0;
        for (at = next + 1; at < text.size() && isDigit(text[at]); ++at)
            number = number * base + (text[at].unicode() - firstDigit);
        onPiece(number);
    }
}

QString HtmlSpans::source(QStringView text) const
{
    QString source;
    read(text, [&](QStringView plain) { source += plain; }, [&](qsizetype piece) { source += m_pieces[piece].source; });
    return source;
}

QString HtmlSpans::html(QStringView text) const
{
    Nesting nesting(m_pieces);
    // The order matters. A character reference may stand for a forbidden character, so these are
    // removed after decoding. Escaping comes last and turns a decoded "<" back into a reference.
    const auto shown = [](QStringView plain) { return HtmlText::escaped(HtmlText::withoutForbidden(HtmlText::decoded(plain))); };
    read(text, [&](QStringView plain) { nesting.write(shown(plain)); }, [&](qsizetype number) {
        const Piece &piece = m_pieces[number];
        switch (piece.kind) {
        case Piece::Start:
            return nesting.start(number);
        case Piece::End:
            // An End piece names its Start by index, so elements may end in another order than
            // they began.
            return nesting.end(piece.start);
        case Piece::Finished:
            return nesting.write(piece.html);
        case Piece::Link:
            return nesting.writeLink(piece.html);
        }
    });
    return nesting.finish();
}
