#include "core/notes/SnippetLine.h"

#include "base/Trim.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/MarkdownText.h"

using namespace Qt::StringLiterals;

// Ten thousand notes are read at once, so a look at the line comes before every pattern.

namespace {

template <typename AnyPattern>
QString removing(const AnyPattern &pattern, const QString &line)
{
    return pattern.replace(line, [](const Pattern::Match &) { return QString(); });
}

/// Changes the text of a line, but not the code in it, nor signs behind a backslash: there a sign is a sign. Nor, with
/// `keepsSigns`, where its links lead.
template <typename Change>
QString withCode(QStringView line, bool keepsSigns, Change change)
{
    static const Pattern text(uR"(\\([!-/:-@\[-`{-~])|`([^`]+)`)");
    static const Pattern textAndTargets(uR"(\\[!-/:-@\[-`{-~]|`[^`]+`|\[\[[^\]]+\]\]|\]\([^)]*\))");
    if (!line.contains(u'`') && !line.contains(u'\\') && !(keepsSigns && line.contains(u'[')))
        return change(line.toString());
    QStringList kept;
    constexpr char16_t firstStandIn = 0xF600; // for private use
    const QString open = (keepsSigns ? textAndTargets : text).replace(line, [&kept, keepsSigns](const Pattern::Match &match) {
        kept.append(match.text(keepsSigns ? 0 : match.group(1) ? 1 : 2).toString());
        return QString(QChar(char16_t(firstStandIn + (kept.size() - 1) % 0x100)));
    });
    QString changed = change(open);
    for (qsizetype place = 0; place < std::min<qsizetype>(kept.size(), 0x100); ++place)
        changed.replace(QChar(char16_t(firstStandIn + place)), kept[place]);
    return changed;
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
    static const Pattern belowTableHead(uR"(^\|[|:\-\s]*-[|:\-\s]*$)");
    if (line.startsWith(u'|'))
        return belowTableHead.occursIn(line);
    return (line.startsWith(u'-') || line.startsWith(u'*') || line.startsWith(u'_'))
        && MarkdownRegex::horizontalRule().occursIn(line);
}

QString SnippetLine::withoutTags(QStringView line)
{
    if (!line.contains(u'#'))
        return line.toString();
    return withCode(line, true, [](const QString &text) {
        // "#12" only looks like one.
        return Trim::blanks(MarkdownRegex::tag().replace(text, [](const Pattern::Match &match) {
            return MarkdownRegex::tagName(match) ? QString() : match.text().toString();
        })).toString();
    });
}

QString SnippetLine::withoutMarkers(QStringView line)
{
    static const Pattern callout(uR"(^>\s*\[![A-Za-z][A-Za-z0-9_-]*\][+-]?\s*)");
    static const Pattern quote(uR"(^(>\s*)+)");
    static const Pattern marker(uR"(^([-*+]|\d+[.)])\s+(\[[ xX]\](\s+|$))?)");
    static const Pattern footnote(uR"(\[\^[^\]\[\s]+\]:?)");
    QString text = line.toString();
    if (text.startsWith(u'>'))
        text = removing(quote, removing(callout, text));
    if (!text.isEmpty() && (u"-*+"_s.contains(text[0]) || text[0].isDigit()))
        text = removing(marker, text);
    if (text.startsWith(u'|')) { // a table's row: its cells, apart from each other
        static const Pattern bar(uR"(\s*(?<!\\)\|\s*)");
        text = bar.replace(text, [](const Pattern::Match &) { return u"  "_s; });
        text.replace("\\|"_L1, "|"_L1);
    }
    if (text.contains("[^"_L1))
        text = removing(footnote, text);
    return Trim::blanks(text).toString();
}

QString SnippetLine::plain(QStringView line)
{
    const QString text = withCode(line, false, [](const QString &text) { return MarkdownText::plain(text, false); });
    if (!text.contains("   "_L1))
        return text;
    static const Pattern gap(u" {3,}"); // columns that blanks line up stand apart like a table's cells
    return gap.replace(text, [](const Pattern::Match &) { return u"  "_s; });
}
