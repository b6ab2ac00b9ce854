/*
 * Takes the Markdown signs out of single lines so that they read as plain text in a list. Markers
 * at the start go by patterns, each tried only after a cheap look at the first characters; markup
 * inside a line goes by the hidden ranges of `ShownText`. Each function works on its line alone
 * and keeps no state but its compiled patterns.
 */
#include "core/notes/SnippetLine.h"

#include "base/Trim.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/ShownText.h"

using namespace Qt::StringLiterals;

// Ten thousand notes are read at once, so a look at the line comes before every pattern.

namespace {

template <typename AnyPattern>
QString removing(const AnyPattern &pattern, const QString &line)
{
    return pattern.replace(line, [](const Pattern::Match &) { return QString(); });
}

/// Columns that blanks line up stand apart like a table's cells.
QString withColumnsTogether(const QString &text)
{
    static const Pattern gap(u" {3,}");
    return text.contains("   "_L1) ? gap.replace(text, [](const Pattern::Match &) { return u"  "_s; }) : text;
}

} // namespace

std::optional<SnippetLine::Heading> SnippetLine::heading(QStringView line)
{
    if (!line.startsWith(u'#'))
        return {};
    const auto match = MarkdownRegex::heading().firstMatch(line);
    if (!match)
        return {};
    return Heading{int(match->text(1).size()), line.sliced(match->range().end())};
}

bool SnippetLine::isRule(QStringView line)
{
    // Needs at least one hyphen, so `|---|:-:|` matches but a row of empty cells doesn't.
    static const Pattern belowTableHead(uR"(^\|[|:\-\s]*-[|:\-\s]*$)");
    if (line.startsWith(u'|'))
        return belowTableHead.occursIn(line);
    return (line.startsWith(u'-') || line.startsWith(u'*') || line.startsWith(u'_'))
        && MarkdownRegex::horizontalRule().occursIn(line);
}

QString SnippetLine::withoutMarkers(QStringView line)
{
    static const Pattern callout(uR"(^>\s*\[![A-Za-z][A-Za-z0-9_-]*\][+-]?\s*)");
    static const Pattern quote(uR"(^(>\s*)+)");
    static const Pattern marker(uR"(^([-*+]|\d+[.)])\s+(\[[ xX]\](\s+|$))?)");
    static const Pattern footnote(uR"(^\[\^[^\]\[\s]+\]:)");
    QString text = line.toString();
    // The callout goes first, since its pattern needs the `>` that the quote's pattern takes away.
    if (text.startsWith(u'>'))
        text = removing(quote, removing(callout, text));
    // Nothing may be left after a bare `>`, and then there is no first character to look at. Of `>
    // - [x] Milk`, the quote has left `- [x] Milk`, and this leaves `Milk`.
    if (!text.isEmpty() && (u"-*+"_s.contains(text[0]) || text[0].isDigit()))
        text = removing(marker, text);
    if (text.startsWith(u'|'))
        text = withCellsApart(text);
    if (text.startsWith("[^"_L1))
        text = removing(footnote, text);
    return Trim::blanks(text).toString();
}

QString SnippetLine::withCellsApart(const QString &row)
{
    // A bar behind a backslash is text: `a | b\|c` becomes `a  b|c`.
    static const Pattern bar(uR"(\s*(?<!\\)\|\s*)");
    return bar.replace(row, [](const Pattern::Match &) { return u"  "_s; }).replace("\\|"_L1, "|"_L1);
}

QString SnippetLine::plain(QStringView line, std::initializer_list<InlineSpan::Kind> without, qsizetype from)
{
    QList<TextRange> hidden = ShownText::hiddenParts(line, true, without);
    hidden.removeIf([from](TextRange part) { return part.end() <= from; });
    // All before `from` becomes one hidden range, joined with one that reaches across. With `from`
    // 4, a range from 2 to 6 becomes 0 to 6; if the first begins at 8, the range 0 to 4 is put
    // before it.
    if (!hidden.isEmpty() && hidden.first().location <= from)
        hidden.first() = TextRange::between(0, hidden.first().end());
    else
        hidden.prepend({0, from});
    return withColumnsTogether(MarkdownText::plain(line, hidden));
}

QString SnippetLine::code(QStringView line)
{
    return CodeFence::opening(line) ? QString() : withColumnsTogether(withoutMarkers(line));
}
