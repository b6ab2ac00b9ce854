#include "core/markdown/MarkdownRegex.h"

#include "core/markdown/CharacterClasses.h"
#include "core/markdown/InlineScanners.h"
#include "core/markdown/WebAddresses.h"

#include <algorithm>

using CharacterClasses::isSpace;
using CharacterClasses::isWord;
using CharacterClasses::none;

// Compiled on first use, then only read.
#define VANTU_PATTERN(name, expression) \
    const Pattern &MarkdownRegex::name() \
    { \
        static const Pattern pattern(expression); \
        return pattern; \
    }

VANTU_PATTERN(heading, uR"~(^(#{1,6})(?:[ \t]+|$))~")
VANTU_PATTERN(horizontalRule, uR"~(^[ ]{0,3}([-*_])(?:[ \t]*\1){2,}[ \t]*$)~")
VANTU_PATTERN(task, uR"~(^([ \t]*)([-*+][ \t]+)\[([ xX])\](?:[ \t]+|$))~")
VANTU_PATTERN(quote, uR"~(^[ ]{0,3}>[ \t]?)~")
VANTU_PATTERN(wikiImageOnly, uR"~(^[ \t]*!\[\[([^\]\|\n]+)(?:\|[^\]\n]*)?\]\][ \t]*$)~")

#define VANTU_SCANNED(name, ...) \
    const ScannedPattern &MarkdownRegex::name() \
    { \
        static const ScannedPattern pattern(__VA_ARGS__); \
        return pattern; \
    }

// [ \t]*\[([^\]\n]*)\]\((https?://(?:\([^()\s]*\)|[^)\s])+)[ \t]+"preview"\)[ \t]*, the whole line
VANTU_SCANNED(linkCardOnly, InlineScanners::linkCardOnly)
// [ \t]*!\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\)[ \t]*, the whole line
VANTU_SCANNED(imageOnly, InlineScanners::imageOnly)
// (`+)(?!`)(.+?)(?<!`)\1(?!`)
VANTU_SCANNED(codeSpan, InlineScanners::codeSpans)
// (!?)\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\)
VANTU_SCANNED(link, InlineScanners::links)
// As above, with ((?:[^\[\]\n]|(?<=!)\[[^\[\]\n]*\]|\[[^\[\]\n]*\](?!\())*) for the label where that leads to a link;
// brackets behind a backslash are letters there
VANTU_SCANNED(labelledLink, InlineScanners::labelledLinks)
// The same, and before each the pictures in its label, as `link` finds them
VANTU_SCANNED(everyLink, InlineScanners::everyLink)
// !?\[\[([^\]\|\n]+)(?:\|([^\]\n]*))?\]\]|!?\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\)
VANTU_SCANNED(imageToken, InlineScanners::imageTokens)
// (?<![^\s(（「『【\[*~=])#([\p{L}\p{N}\p{M}_\-][\p{L}\p{N}\p{M}_\-/]*)
VANTU_SCANNED(tag, InlineScanners::tags)
VANTU_SCANNED(autolink, scanWebAddresses)

namespace {

using Emphasis = InlineScanners::Emphasis;

ScannedPattern::Scanner scanner(Emphasis rule)
{
    return [rule](QStringView text, const ScannedPattern::Visitor &visit) { InlineScanners::emphasis(rule, text, visit); };
}

// A sign that a backslash makes text counts as any other where it stands before a marker: in "\\**a**", nothing disarms the stars.

/// (?<!\\) marker (sign*+ (?=\S) .+?) (?<=[^\s\\]) marker
Emphasis plain(QList<QStringView> markers, bool acrossLines = false)
{
    return {.markers = std::move(markers),
            .opens = [](char32_t before, char32_t after) { return before != '\\' && after != none && !isSpace(after); },
            .closes = [](char32_t before, char32_t) { return before != none && before != '\\' && !isSpace(before); },
            .acrossLines = acrossLines};
}

Emphasis capturing(QList<QStringView> markers)
{
    Emphasis rule = plain(std::move(markers));
    rule.capturesMarker = true;
    return rule;
}

/// The same, but none that begins among more of its signs: in "**a****b**", two bold words meet.
Emphasis alone(QList<QStringView> markers)
{
    Emphasis rule = capturing(std::move(markers));
    rule.opensAlone = true;
    return rule;
}

/// (?<![*\\])\*(?=[^\s*])(.+?)(?<=[^\s*\\])\*(?!\*)
Emphasis singleStar()
{
    return {.markers = {u"*"},
            .opens = [](char32_t before, char32_t after) {
                return before != '*' && before != '\\' && after != none && after != '*' && !isSpace(after);
            },
            .closes = [](char32_t before, char32_t after) {
                return before != none && before != '*' && before != '\\' && !isSpace(before) && after != '*';
            }};
}

/// (?<![_\w\\])_(?=[^\s_])(.+?)(?<=[^\s_\\])_(?![_\w])
Emphasis singleUnderscore()
{
    return {.markers = {u"_"},
            .opens = [](char32_t before, char32_t after) {
                return !isWord(before) && before != '\\' && after != none && after != '_' && !isSpace(after);
            },
            .closes = [](char32_t before, char32_t after) {
                return before != none && before != '_' && before != '\\' && !isSpace(before) && !isWord(after);
            }};
}

} // namespace

VANTU_SCANNED(triple, scanner(alone({u"***", u"___"})))
VANTU_SCANNED(tripleStar, scanner(alone({u"***"})))
VANTU_SCANNED(bold, scanner(capturing({u"**", u"__"})))
VANTU_SCANNED(boldStar, scanner(capturing({u"**"})))
VANTU_SCANNED(italicStar, scanner(singleStar()))
VANTU_SCANNED(italicUnderscore, scanner(singleUnderscore()))
VANTU_SCANNED(strike, scanner(plain({u"~~"})))
VANTU_SCANNED(highlight, scanner(plain({u"=="})))
// As above, with (?:(?!\n[ \t]*\n)[\s\S])+? for the content.
VANTU_SCANNED(boldAcrossLines, scanner(plain({u"**"}, true)))
VANTU_SCANNED(strikeAcrossLines, scanner(plain({u"~~"}, true)))
VANTU_SCANNED(highlightAcrossLines, scanner(plain({u"=="}, true)))

std::optional<QStringView> MarkdownRegex::tagName(const Pattern::Match &match)
{
    QStringView name = match.text(1);
    while (name.endsWith(u'/'))
        name.chop(1);
    for (qsizetype offset = 0; offset < name.size();) {
        const char32_t character = CharacterClasses::at(name, offset);
        if (!(U_GET_GC_MASK(UChar32(character)) & U_GC_N_MASK))
            return name;
        offset += U16_LENGTH(character);
    }
    return {};
}
