#include "core/markdown/MarkdownRegex.h"

// Compiled on first use, then only read.
#define VANTU_PATTERN(name, expression) \
    const Pattern &MarkdownRegex::name() \
    { \
        static const Pattern pattern(expression); \
        return pattern; \
    }

VANTU_PATTERN(fence, uR"~(^[ ]{0,3}(`{3,}|~{3,}))~")
VANTU_PATTERN(heading, uR"~(^(#{1,6})(?:[ \t]+|$))~")
VANTU_PATTERN(horizontalRule, uR"~(^[ ]{0,3}([-*_])(?:[ \t]*\1){2,}[ \t]*$)~")
VANTU_PATTERN(task, uR"~(^([ \t]*)([-*+][ \t]+)\[([ xX])\](?:[ \t]+|$))~")
VANTU_PATTERN(bullet, uR"~(^([ \t]*)[-*+][ \t]+)~")
VANTU_PATTERN(ordered, uR"~(^([ \t]*)\d{1,9}[.)][ \t]+)~")
VANTU_PATTERN(quote, uR"~(^[ ]{0,3}>[ \t]?)~")
VANTU_PATTERN(table, uR"~(^[ \t]*\|)~")
VANTU_PATTERN(wikiImageOnly, uR"~(^[ \t]*!\[\[([^\]\|\n]+)(?:\|[^\]\n]*)?\]\][ \t]*$)~")
VANTU_PATTERN(linkCardOnly, uR"~(^[ \t]*\[([^\]\n]*)\]\((https?://(?:\([^()\s]*\)|[^)\s])+)[ \t]+"preview"\)[ \t]*$)~")
VANTU_PATTERN(imageOnly, uR"~(^[ \t]*!\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\)[ \t]*$)~")
VANTU_PATTERN(autolink, uR"~((?<![A-Za-z0-9_/(\]"'])https?://(?:[!-'*-;=?-Z\\^-~]|\([!-'*-;=?-Z\\^-~]*\))*(?:[#-&*+\-/0-9=@-Z\\^-~]|\([!-'*-;=?-Z\\^-~]*\)))~")
VANTU_PATTERN(tag, uR"~((?<![^\s(（「『【\[*~=])#([\p{L}\p{N}\p{M}_\-][\p{L}\p{N}\p{M}_\-/]*))~")
#undef VANTU_PATTERN

#define VANTU_SCANNED(name, expression) \
    const ScannedPattern &MarkdownRegex::name() \
    { \
        static const Pattern pattern(expression); \
        static const ScannedPattern scanned([](QStringView text, const ScannedPattern::Visitor &visit) { pattern.forEach(text, visit); }); \
        return scanned; \
    }

VANTU_SCANNED(codeSpan, uR"~((`+)(?!`)(.+?)(?<!`)\1(?!`))~")
VANTU_SCANNED(link, uR"~((!?)\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\))~")
VANTU_SCANNED(imageToken, uR"~(!?\[\[([^\]\|\n]+)(?:\|([^\]\n]*))?\]\]|!?\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\))~")
VANTU_SCANNED(triple, uR"~((?<!\\)(\*\*\*|___)(?=\S)(.+?)(?<=[^\s\\])\1)~")
VANTU_SCANNED(tripleStar, uR"~((?<!\\)(\*\*\*)(?=\S)(.+?)(?<=[^\s\\])\1)~")
VANTU_SCANNED(bold, uR"~((?<!\\)(\*\*|__)(?=\S)(.+?)(?<=[^\s\\])\1)~")
VANTU_SCANNED(boldStar, uR"~((?<!\\)(\*\*)(?=\S)(.+?)(?<=[^\s\\])\1)~")
VANTU_SCANNED(italicStar, uR"~((?<![*\\])\*(?=[^\s*])(.+?)(?<=[^\s*\\])\*(?!\*))~")
VANTU_SCANNED(italicUnderscore, uR"~((?<![_\w\\])_(?=[^\s_])(.+?)(?<=[^\s_\\])_(?![_\w]))~")
VANTU_SCANNED(strike, uR"~((?<!\\)~~(?=\S)(.+?)(?<=[^\s\\])~~)~")
VANTU_SCANNED(highlight, uR"~((?<!\\)==(?=\S)(.+?)(?<=[^\s\\])==)~")
VANTU_SCANNED(boldAcrossLines, uR"~((?<!\\)\*\*(?=\S)((?:(?!\n[ \t]*\n)[\s\S])+?)(?<=[^\s\\])\*\*)~")
VANTU_SCANNED(strikeAcrossLines, uR"~((?<!\\)~~(?=\S)((?:(?!\n[ \t]*\n)[\s\S])+?)(?<=[^\s\\])~~)~")
VANTU_SCANNED(highlightAcrossLines, uR"~((?<!\\)==(?=\S)((?:(?!\n[ \t]*\n)[\s\S])+?)(?<=[^\s\\])==)~")
#undef VANTU_SCANNED

std::optional<QStringView> MarkdownRegex::tagName(const Pattern::Match &match)
{
    QStringView name = match.text(1);
    while (name.endsWith(u'/'))
        name.chop(1);
    if (name.isEmpty())
        return {};
    return name;
}
