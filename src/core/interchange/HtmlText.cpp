/*
 * Converts between plain text and the way HTML writes it, in both directions, and prepares text
 * for a page. Decoding looks up names in a sorted table and computes numbers, and leaves alone
 * what it can't resolve; escaping replaces just four characters, and decoding brings them back.
 * The other functions choose the attribute for the reading direction, trim lines while keeping a
 * Japanese indent, and drop characters that a page must not contain. None of them keeps any state.
 */
#include "core/interchange/HtmlText.h"

#include "base/ReadingDirection.h"
#include "base/Trim.h"

#include <QStringBuilder>

#include <algorithm>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

// A name without its "&" and ";", and its character. One UTF-16 unit is enough for all in the
// table; characters beyond U+FFFF come only from numbers.
struct NamedCharacter {
    QStringView name;
    char16_t unit;
};

/// In the order of their names.
constexpr NamedCharacter namedCharacters[] = {
    {u"AElig", 0xC6}, {u"Aacute", 0xC1}, {u"Acirc", 0xC2}, {u"Agrave", 0xC0}, {u"Alpha", 0x391}, {u"Aring", 0xC5},
    {u"Atilde", 0xC3}, {u"Auml", 0xC4}, {u"Beta", 0x392}, {u"Ccedil", 0xC7}, {u"Chi", 0x3A7}, {u"Dagger", 0x2021},
    {u"Delta", 0x394}, {u"ETH", 0xD0}, {u"Eacute", 0xC9}, {u"Ecirc", 0xCA}, {u"Egrave", 0xC8}, {u"Epsilon", 0x395},
    {u"Eta", 0x397}, {u"Euml", 0xCB}, {u"Gamma", 0x393}, {u"Iacute", 0xCD}, {u"Icirc", 0xCE}, {u"Igrave", 0xCC},
    {u"Iota", 0x399}, {u"Iuml", 0xCF}, {u"Kappa", 0x39A}, {u"Lambda", 0x39B}, {u"Mu", 0x39C}, {u"Ntilde", 0xD1},
    {u"Nu", 0x39D}, {u"OElig", 0x152}, {u"Oacute", 0xD3}, {u"Ocirc", 0xD4}, {u"Ograve", 0xD2}, {u"Omega", 0x3A9},
    {u"Omicron", 0x39F}, {u"Oslash", 0xD8}, {u"Otilde", 0xD5}, {u"Ouml", 0xD6}, {u"Phi", 0x3A6}, {u"Pi", 0x3A0},
    {u"Prime", 0x2033}, {u"Psi", 0x3A8}, {u"Rho", 0x3A1}, {u"Scaron", 0x160}, {u"Sigma", 0x3A3}, {u"THORN", 0xDE},
    {u"Tau", 0x3A4}, {u"Theta", 0x398}, {u"Uacute", 0xDA}, {u"Ucirc", 0xDB}, {u"Ugrave", 0xD9}, {u"Upsilon", 0x3A5},
    {u"Uuml", 0xDC}, {u"Xi", 0x39E}, {u"Yacute", 0xDD}, {u"Yuml", 0x178}, {u"Zeta", 0x396}, {u"aacute", 0xE1},
    {u"acirc", 0xE2}, {u"acute", 0xB4}, {u"aelig", 0xE6}, {u"agrave", 0xE0}, {u"alefsym", 0x2135}, {u"alpha", 0x3B1},
    {u"amp", 0x26}, {u"and", 0x2227}, {u"ang", 0x2220}, {u"apos", 0x27}, {u"aring", 0xE5}, {u"asymp", 0x2248},
    {u"atilde", 0xE3}, {u"auml", 0xE4}, {u"bdquo", 0x201E}, {u"beta", 0x3B2}, {u"brvbar", 0xA6}, {u"bull", 0x2022},
    {u"cap", 0x2229}, {u"ccedil", 0xE7}, {u"cedil", 0xB8}, {u"cent", 0xA2}, {u"chi", 0x3C7}, {u"circ", 0x2C6},
    {u"clubs", 0x2663}, {u"cong", 0x2245}, {u"copy", 0xA9}, {u"crarr", 0x21B5}, {u"cup", 0x222A}, {u"curren", 0xA4},
    {u"dArr", 0x21D3}, {u"dagger", 0x2020}, {u"darr", 0x2193}, {u"deg", 0xB0}, {u"delta", 0x3B4}, {u"diams", 0x2666},
    {u"divide", 0xF7}, {u"eacute", 0xE9}, {u"ecirc", 0xEA}, {u"egrave", 0xE8}, {u"empty", 0x2205}, {u"emsp", 0x2003},
    {u"ensp", 0x2002}, {u"epsilon", 0x3B5}, {u"equiv", 0x2261}, {u"eta", 0x3B7}, {u"eth", 0xF0}, {u"euml", 0xEB},
    {u"euro", 0x20AC}, {u"exist", 0x2203}, {u"fnof", 0x192}, {u"forall", 0x2200}, {u"frac12", 0xBD},
    {u"frac14", 0xBC}, {u"frac34", 0xBE}, {u"frasl", 0x2044}, {u"gamma", 0x3B3}, {u"ge", 0x2265}, {u"gt", 0x3E},
    {u"hArr", 0x21D4}, {u"harr", 0x2194}, {u"hearts", 0x2665}, {u"hellip", 0x2026}, {u"iacute", 0xED},
    {u"icirc", 0xEE}, {u"iexcl", 0xA1}, {u"igrave", 0xEC}, {u"image", 0x2111}, {u"infin", 0x221E}, {u"int", 0x222B},
    {u"iota", 0x3B9}, {u"iquest", 0xBF}, {u"isin", 0x2208}, {u"iuml", 0xEF}, {u"kappa", 0x3BA}, {u"lArr", 0x21D0},
    {u"lambda", 0x3BB}, {u"lang", 0x2329}, {u"laquo", 0xAB}, {u"larr", 0x2190}, {u"lceil", 0x2308},
    {u"ldquo", 0x201C}, {u"le", 0x2264}, {u"lfloor", 0x230A}, {u"lowast", 0x2217}, {u"loz", 0x25CA}, {u"lrm", 0x200E},
    {u"lsaquo", 0x2039}, {u"lsquo", 0x2018}, {u"lt", 0x3C}, {u"macr", 0xAF}, {u"mdash", 0x2014}, {u"micro", 0xB5},
    {u"middot", 0xB7}, {u"minus", 0x2212}, {u"mu", 0x3BC}, {u"nabla", 0x2207}, {u"nbsp", 0xA0}, {u"ndash", 0x2013},
    {u"ne", 0x2260}, {u"ni", 0x220B}, {u"not", 0xAC}, {u"notin", 0x2209}, {u"nsub", 0x2284}, {u"ntilde", 0xF1},
    {u"nu", 0x3BD}, {u"oacute", 0xF3}, {u"ocirc", 0xF4}, {u"oelig", 0x153}, {u"ograve", 0xF2}, {u"oline", 0x203E},
    {u"omega", 0x3C9}, {u"omicron", 0x3BF}, {u"oplus", 0x2295}, {u"or", 0x2228}, {u"ordf", 0xAA}, {u"ordm", 0xBA},
    {u"oslash", 0xF8}, {u"otilde", 0xF5}, {u"otimes", 0x2297}, {u"ouml", 0xF6}, {u"para", 0xB6}, {u"part", 0x2202},
    {u"permil", 0x2030}, {u"perp", 0x22A5}, {u"phi", 0x3C6}, {u"pi", 0x3C0}, {u"piv", 0x3D6}, {u"plusmn", 0xB1},
    {u"pound", 0xA3}, {u"prime", 0x2032}, {u"prod", 0x220F}, {u"prop", 0x221D}, {u"psi", 0x3C8}, {u"quot", 0x22},
    {u"rArr", 0x21D2}, {u"radic", 0x221A}, {u"rang", 0x232A}, {u"raquo", 0xBB}, {u"rarr", 0x2192}, {u"rceil", 0x2309},
    {u"rdquo", 0x201D}, {u"real", 0x211C}, {u"reg", 0xAE}, {u"rfloor", 0x230B}, {u"rho", 0x3C1}, {u"rlm", 0x200F},
    {u"rsaquo", 0x203A}, {u"rsquo", 0x2019}, {u"sbquo", 0x201A}, {u"scaron", 0x161}, {u"sdot", 0x22C5},
    {u"sect", 0xA7}, {u"shy", 0xAD}, {u"sigma", 0x3C3}, {u"sigmaf", 0x3C2}, {u"sim", 0x223C}, {u"spades", 0x2660},
    {u"sub", 0x2282}, {u"sube", 0x2286}, {u"sum", 0x2211}, {u"sup", 0x2283}, {u"sup1", 0xB9}, {u"sup2", 0xB2},
    {u"sup3", 0xB3}, {u"supe", 0x2287}, {u"szlig", 0xDF}, {u"tau", 0x3C4}, {u"there4", 0x2234}, {u"theta", 0x3B8},
    {u"thetasym", 0x3D1}, {u"thinsp", 0x2009}, {u"thorn", 0xFE}, {u"tilde", 0x2DC}, {u"times", 0xD7},
    {u"trade", 0x2122}, {u"uArr", 0x21D1}, {u"uacute", 0xFA}, {u"uarr", 0x2191}, {u"ucirc", 0xFB}, {u"ugrave", 0xF9},
    {u"uml", 0xA8}, {u"upsih", 0x3D2}, {u"upsilon", 0x3C5}, {u"uuml", 0xFC}, {u"weierp", 0x2118}, {u"xi", 0x3BE},
    {u"yacute", 0xFD}, {u"yen", 0xA5}, {u"yuml", 0xFF}, {u"zeta", 0x3B6}, {u"zwj", 0x200D}, {u"zwnj", 0x200C},
};

// A binary search, so the table has to stay sorted by character code: capitals come before small
// letters, and "Zeta" before "aacute". Case matters, as "Dagger" and "dagger" are different signs.
std::optional<char32_t> named(QStringView name)
{
    const auto found = std::ranges::lower_bound(namedCharacters, name, {}, &NamedCharacter::name);
    // The search gives the first name that isn't smaller, which need not be the same: "foo" ends
    // at "forall". Beyond the last name there is no entry to compare.
    if (found == std::end(namedCharacters) || found->name != name)
        return {};
    return found->unit;
}

/// "38" or "x26".
std::optional<char32_t> numbered(QStringView number)
{
    const bool isHexadecimal = number.startsWith(u'x');
    bool isNumber = false;
    // Without digits, as in "&#;" or "&#x;", the conversion fails and there is no character.
    const uint code = number.sliced(isHexadecimal ? 1 : 0).toUInt(&isNumber, isHexadecimal ? 16 : 10);
    // Zero, numbers above 0x10FFFF and halves of surrogate pairs are no characters that could
    // stand in a text.
    if (!isNumber || code == 0 || code > QChar::LastValidCodePoint || QChar::isSurrogate(code))
        return {};
    return code;
}

} // namespace

// Copies the text in pieces: "done" is the end of the last reference that was replaced, and what
// lies between it and the next one is taken over unchanged.
QString HtmlText::decoded(QStringView html)
{
    // Counts the ";" but not the "&". The longest names and numbers, such as "thetasym" and
    // "#x10ffff", have eight characters, so they fit. A lone "&" costs no search through the rest
    // of the text.
    constexpr qsizetype longestReference = 10;

    QString text;
    qsizetype done = 0;
    for (qsizetype start = html.indexOf(u'&'); start >= 0; start = html.indexOf(u'&', start + 1)) {
        const qsizetype length = html.sliced(start + 1).first(std::min(longestReference, html.size() - start - 1)).indexOf(u';');
        // Either no ";" is near, or nothing stands before it, as in "&;".
        if (length < 1)
            continue;
        const QStringView reference = html.sliced(start + 1, length);
        const auto character = reference.startsWith(u'#') ? numbered(reference.sliced(1)) : named(reference);
        // The search goes on right behind this "&", not behind the ";". In "&x&lt;" the first try
        // reads "x&lt" and fails, and the second still finds "lt".
        if (!character)
            continue;
        text += html.sliced(done, start - done) % QStringView(QChar::fromUcs4(*character));
        done = start + length + 2;
        // The loop adds 1, so it goes on right after the reference. What was decoded is not read
        // again: "&amp;lt;" becomes "&lt;" and not "<".
        start = done - 1;
    }
    return done == 0 ? html.toString() : text % html.sliced(done);
}

QString HtmlText::escaped(QStringView text)
{
    QString html;
    // The least that is needed: each replaced character makes the text longer.
    html.reserve(text.size());
    // One pass over the source, so the "&" of a reference just written is not escaped in turn.
    for (const QChar unit : text) {
        if (unit == u'&')
            html += u"&amp;";
        else if (unit == u'<')
            html += u"&lt;";
        else if (unit == u'>')
            html += u"&gt;";
        else if (unit == u'"')
            html += u"&quot;";
        else
            html += unit;
    }
    return html;
}

// The attribute begins with a blank, so that it can follow the name of a tag directly. Where the
// text has no direction, there is no attribute at all.
QString HtmlText::direction(QStringView text) { return readingDirection(text) ? u" dir=\"auto\""_s : QString(); }

QString HtmlText::directionAround(QStringView text)
{
    // A browser passes over what has a direction of its own, so it would find none.
    return readingDirection(text) == Qt::RightToLeft ? u" dir=\"rtl\""_s : direction(text);
}

QStringView HtmlText::line(QStringView text)
{
    const QStringView words = Trim::blanks(text);
    // What was trimmed at the front, found by comparing pointers: the trimmed words have to be a
    // view into the same text. A line of nothing but blanks has no front, and so stays empty.
    const qsizetype indent = text.first(words.isEmpty() ? 0 : words.data() - text.data()).indexOf(u'\u3000');
    // Keeps everything from the first wide space on. With a blank, a wide space and "word" in
    // front of a last blank, the indent is 1, and the result is the wide space and "word".
    return indent < 0 ? words : text.sliced(indent, words.data() + words.size() - text.data() - indent);
}

QString HtmlText::withoutForbidden(QString text)
{
    text.removeIf([](QChar unit) {
        const char16_t code = unit.unicode();
        // Tabs, line feeds and carriage returns are the only control characters that stay.
        const bool isControl = (code < 0x20 && code != u'\t' && code != u'\n' && code != u'\r') || (code >= 0x7F && code < 0xA0);
        // Tests single UTF-16 units. Surrogates lie outside these ranges, so characters made of
        // two units stay whole.
        return isControl || (code >= 0xFDD0 && code <= 0xFDEF) || code >= 0xFFFE;
    });
    return text;
}
