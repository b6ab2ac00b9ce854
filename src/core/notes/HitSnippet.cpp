#include "core/notes/NoteSummary.h"

#include "base/Characters.h"
#include "base/Trim.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/TitleLine.h"
#include "core/notes/HitLine.h"
#include "core/notes/SearchBytes.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "core/notes/SnippetLine.h"

#include <mutex>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype snippetLength = 160;
constexpr qsizetype before = 20; ///< units shown in front of the hit
/// Up to it, a hit is found while the row is painted.
constexpr qsizetype shortText = 100'000;

/// A position in a text that is read line by line.
struct Place {
    qsizetype line = 0;   ///< where the line starts
    qsizetype column = 0; ///< the hit in it
};

template <typename View>
qsizetype lineEnd(View text, qsizetype at)
{
    const qsizetype end = text.indexOf('\n', at);
    return end < 0 ? text.size() : end;
}

bool isTitle(QStringView line) { return line.startsWith("# "_L1); }

/// The earliest place of any term, at or after `from`.
qsizetype firstHit(QByteArrayView text, const QList<QByteArray> &terms, qsizetype from)
{
    qsizetype first = -1;
    for (const QByteArray &term : terms) {
        const qsizetype at = HitLine::find(text, term, from);
        if (at >= 0 && (first < 0 || at < first))
            first = at;
    }
    return first;
}

/// Walks two texts with the same lines together: the folded one tells where to look in the one that was written.
class WrittenLines {
public:
    WrittenLines(QByteArrayView folded, QStringView written) : m_foldedText(folded), m_writtenText(written) {}

    /// The start of the written line that holds the offset of the folded text.
    qsizetype lineAt(qsizetype foldedOffset)
    {
        for (qsizetype end = lineEnd(m_foldedText, m_folded); end < foldedOffset; end = lineEnd(m_foldedText, m_folded)) {
            m_folded = end + 1;
            m_written = std::min(lineEnd(m_writtenText, m_written) + 1, m_writtenText.size());
        }
        return m_written;
    }

private:
    const QByteArrayView m_foldedText;
    const QStringView m_writtenText;
    qsizetype m_folded = 0;
    qsizetype m_written = 0;
};

QString lineText(QStringView text, qsizetype start) { return text.sliced(start, lineEnd(text, start) - start).toString(); }

/// Where the text begins in the folded one, behind the title and the front matter.
qsizetype bodyStart(QByteArrayView folded, QStringView written)
{
    const QStringView note = written.sliced(std::min(lineEnd(written, 0) + 1, written.size()));
    qsizetype start = lineEnd(folded, 0) + 1;
    for (qsizetype lines = note.first(TitleLine::frontMatterEnd(note)).count(u'\n'); lines > 0 && start < folded.size(); --lines)
        start = lineEnd(folded, start) + 1;
    return std::min(start, folded.size());
}

/// The first line that has a term where it stands written, outside the title; better one that has them all. Front matter only
/// counts where the text doesn't say all of it, and what nobody sees, like the targets of links, where nothing else is left.
std::optional<Place> writtenHit(QByteArrayView folded, QStringView written, const QStringList &terms)
{
    QList<QByteArray> bytes;
    for (const QString &term : terms)
        bytes.append(SearchBytes::of(term));
    const auto placeIn = [&](qsizetype line) {
        const auto range = SearchText::firstRange(terms, lineText(written, line), 0);
        return Place{line, range ? range->location : 0};
    };
    const auto isSeen = [&](qsizetype line) {
        const QString seen = SearchText::fold(SnippetLine::plain(lineText(written, line)));
        return std::ranges::any_of(terms, [&seen](const QString &term) { return seen.contains(term); });
    };
    const auto hitFrom = [&](qsizetype from, bool mustBeSeen) -> std::optional<Place> {
        WrittenLines lines(folded, written);
        while (from < folded.size()) {
            const qsizetype hit = firstHit(folded, bytes, from);
            if (hit < 0)
                break;
            from = lineEnd(folded, hit) + 1;
            const qsizetype line = lines.lineAt(hit);
            if (!isTitle(written.sliced(line)) && (!mustBeSeen || isSeen(line)))
                return placeIn(line);
        }
        return {};
    };
    // The index begins with the title; the note repeats it in its first heading.
    const qsizetype start = lineEnd(folded, 0) + 1, body = bodyStart(folded, written);
    const bool isInBody = std::ranges::all_of(bytes, [&](const QByteArray &term) { return HitLine::find(folded, term, body) >= 0; });
    if (const auto together = terms.size() > 1 ? HitLine::withAll(folded, isInBody ? body : start, terms) : std::nullopt) {
        const qsizetype line = WrittenLines(folded, written).lineAt(*together);
        if (!isTitle(written.sliced(line)) && isSeen(line))
            return placeIn(line);
    }
    std::optional<Place> hit = isInBody ? hitFrom(body, true) : std::nullopt;
    if (!hit)
        hit = hitFrom(start, true);
    return hit ? hit : hitFrom(start, false);
}

/// The first line that has a term once its Markdown is gone.
std::optional<Place> plainHit(QStringView written, const QStringList &terms)
{
    for (qsizetype line = lineEnd(written, 0) + 1; line < written.size(); line = lineEnd(written, line) + 1) {
        if (isTitle(written.sliced(line)))
            continue;
        const QString folded = SearchText::fold(SnippetLine::plain(lineText(written, line)));
        if (std::any_of(terms.begin(), terms.end(), [&folded](const QString &term) { return folded.contains(term); }))
            return Place{line, 0};
    }
    return {};
}

/// A line, or the rest of one, as a reader wants it; empty when there is nothing to read.
QString readable(QStringView line, qsizetype start, bool isCode)
{
    const QStringView whole = Trim::blanksAndNewlines(line);
    if (isCode)
        return Trim::blanks(SnippetLine::code(start > 0 ? line.sliced(start) : whole)).toString();
    if (whole.isEmpty() || CodeFence::opening(whole) || whole.startsWith("!["_L1) || SnippetLine::isRule(whole))
        return {};
    if (start > 0) {
        const QString rest = SnippetLine::plain(line, {InlineSpan::Kind::Footnote}, start);
        return Trim::blanks(whole.startsWith(u'|') ? SnippetLine::withCellsApart(rest) : rest).toString();
    }
    const auto heading = SnippetLine::heading(whole);
    return Trim::blanks(SnippetLine::plain(SnippetLine::withoutMarkers(heading ? heading->text : whole))).toString();
}

/// Where an excerpt may begin: not inside a character or a link, nor inside a word of letters, unless it is too long to be one.
qsizetype beginning(const QString &line, qsizetype start)
{
    if (start <= 0)
        return 0;
    using Kind = InlineSpan::Kind;
    for (const InlineSpan &span : InlineAnalyzer::spans(line, {0, line.size()}, true)) {
        if ((span.kind == Kind::Link || span.kind == Kind::WikiLink) && span.range.contains(start))
            start = span.range.location;
    }
    const auto isLetter = [&line](qsizetype place) { return line[place].isLetterOrNumber() && line[place].unicode() < 0x2E80; };
    qsizetype word = start;
    while (word > 0 && isLetter(word) && isLetter(word - 1))
        --word;
    return Characters::range(line, start - word < before ? word : start).location;
}

QString textAround(QStringView written, Place hit)
{
    qsizetype start = beginning(lineText(written, hit.line), hit.column - before);
    const bool isCut = start > 0;
    QStringList pieces;
    qsizetype length = 0;
    FencedCode code;
    for (qsizetype line = 0; line < hit.line; line = lineEnd(written, line) + 1)
        code.read(written.sliced(line, lineEnd(written, line) - line));
    for (qsizetype line = hit.line; line < written.size() && length < snippetLength; line = lineEnd(written, line) + 1, start = 0) {
        const QString text = lineText(written, line);
        const QString piece = readable(text, start, code.read(text).type == FencedCode::Line::Code);
        if (piece.isEmpty())
            continue;
        pieces.append(piece);
        length += Characters::count(piece) + 1;
    }
    if (pieces.isEmpty())
        return {};
    const QString joined = pieces.join(u' ');
    return (isCut ? u"…"_s : QString()) + Characters::prefix(joined, snippetLength).toString();
}

} // namespace

struct NoteSummary::Shown {
    const PackedText snippet;
    const QStringList terms;
    const bool isHit = false; ///< then the text around it stands for the snippet
    std::once_flag once = {};
    QString excerpt = {};
};

void NoteSummary::show(const PackedText &snippet, const QStringList &terms)
{
    m_shown.reset(new Shown{snippet, terms});
}

void NoteSummary::showHits(const QStringList &terms)
{
    m_shown.reset(new Shown{snippet(), terms, true});
    if (m_facts->texts.content().search().size() > shortText)
        excerpt();
}

QString NoteSummary::excerpt() const
{
    if (!m_shown || !m_shown->isHit)
        return snippet();
    std::call_once(m_shown->once, [this] { m_shown->excerpt = hitSnippet(m_shown->terms).value_or(QString(m_shown->snippet)); });
    return m_shown->excerpt;
}

PackedText NoteSummary::snippet() const { return m_shown ? m_shown->snippet : m_facts->snippet; }

QStringList NoteSummary::hitTerms() const { return m_shown ? m_shown->terms : QStringList(); }

std::optional<QString> NoteSummary::hitSnippet(const QStringList &terms) const
{
    const SearchableText::Content &texts = m_facts->texts.content();
    const QString written = texts.written();
    std::optional<Place> hit = writtenHit(texts.search(), written, terms);
    if (!hit && !texts.plain().isEmpty())
        hit = plainHit(written, terms);
    if (!hit)
        return {};
    const QString text = textAround(written, *hit);
    return text.isEmpty() ? std::nullopt : std::optional(text);
}
