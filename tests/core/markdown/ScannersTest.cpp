/*
 * Compares hand-written scanners with regular expressions that describe the same thing, on random
 * texts. Each Twin joins a scanner, its expression and the pieces its texts are made of, and both
 * the agreement test and the cost test walk the list from twins(). The character classes are
 * checked against expressions over a long run of code points, and MarkdownParser::classify against
 * kindByPattern, which applies one pattern after another. The generators have fixed seeds, so a
 * disagreement comes back on the next run.
 */
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/WikiLinks.h"
#include "tests/core/markdown/LinearTime.h"

#include <QRandomGenerator>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// A scanned pattern, the expression that it must agree with, and pieces that its texts are made of.
struct Twin {
    const char *name;
    // The list of twins lives until the program ends, so the scanner bound here must live as long.
    const ScannedPattern &scanned;
    Pattern expression;
    QStringList pieces;
};

// Openers stand here twice so that they are drawn more often, which gives many links that begin
// inside another or never end.
const QStringList linkPieces{u"["_s, u"["_s, u"]("_s, u"]("_s, u"]"_s, u"("_s, u")"_s, u"!"_s, u"|"_s, u" "_s, u"\""_s, u"\n"_s, u"a"_s, u"あ"_s, u"]]"_s, u"[["_s};
// The mathematical digit takes two UTF-16 units, so a scanner that looks at just one unit beside a
// sign would judge it wrongly. The ideographic space has to count as a blank.
const QStringList emphasisPieces{u"*"_s, u"***"_s, u"___"_s, u"**"_s, u"_"_s, u"__"_s, u"~~"_s, u"=="_s, u"~"_s, u"="_s, u"\\"_s, u" "_s, u"\n"_s, u"\r"_s, u"a"_s, u"が"_s, u"𝟏"_s, u"\u3000"_s, u"."_s};

const QList<Twin> &twins()
{
    // Built on the first call and shared by the tests, so each expression is set up once. A new
    // scanner gets both the agreement and the cost test by being added here.
    static const QList<Twin> all{
        {"codeSpan", MarkdownRegex::codeSpan(), Pattern(uR"~((`+)(?!`)(.+?)(?<!`)\1(?!`))~"), {u"`"_s, u"`"_s, u"``"_s, u"a"_s, u" "_s, u"\n"_s}},
        {"link", MarkdownRegex::link(), Pattern(uR"~((!?)\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\))~"), linkPieces},
        {"wikiLink", WikiLinks::regex(), Pattern(uR"~((?<!!)\[\[(?!#?[\]|\n])([^\]\|#\n]*)(#[^\]\|\n]*)?(?:\|([^\]\n]*))?\]\](?!\((?:#[^)\s]*|[^)\s]*/[^)\s]*)\)))~"), linkPieces + QStringList{u"#"_s, u"![["_s, u"/"_s}},
        {"labelledLink", MarkdownRegex::labelledLink(), Pattern(uR"~((!?)\[((?!\[[^\[\]\n]*\]\](?!\((?:#[^)\s]*|[^)\s]*/[^)\s]*)\)))(?:[^\[\]\n]|(?<=!)\[[^\[\]\n]*\]|\[[^\[\]\n]*\](?!\())*+|[^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\))~"), linkPieces + QStringList{u"#"_s, u"/"_s}},
        {"imageToken", MarkdownRegex::imageToken(), Pattern(uR"~(!?\[\[([^\]\|\n]+)(?:\|([^\]\n]*))?\]\]|!?\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\))~"), linkPieces},
        {"imageOnly", MarkdownRegex::imageOnly(), Pattern(uR"~(^[ \t]*!\[([^\]\n]*)\]\(((?:\([^()\s]*\)|[^)\s])+)(?:[ \t]+"[^"\n]*")?\)[ \t]*$)~"), {u"![a](b"_s, u"!["_s, u"]("_s, u")"_s, u"("_s, u" "_s, u" \"a\")"_s, u"a"_s, u"\n"_s}},
        {"linkCardOnly", MarkdownRegex::linkCardOnly(), Pattern(uR"~(^[ \t]*\[([^\]\n]*)\]\((https?://(?:\([^()\s]*\)|[^)\s])+)[ \t]+"preview"\)[ \t]*$)~"), {u"[a](https://b"_s, u"["_s, u"](http://"_s, u" \"preview\")"_s, u" \"preview\")"_s, u")"_s, u"("_s, u" "_s, u"a"_s}},
        {"tag", MarkdownRegex::tag(), Pattern(uR"~((?<![^\s(（「『【\[*~=])#(?![\uFE0F\u20E3])([\p{L}\p{N}\p{M}_\-][\p{L}\p{N}\p{M}_\-/]*))~"), {u"#"_s, u"#"_s, u"/"_s, u"（"_s, u"["_s, u"a"_s, u"1"_s, u"か\u3099"_s, u"𠮷"_s, u" "_s, u"-"_s, u"。"_s, u"\u3000"_s}},
        {"widthNote", ImageLine::widthNote(), Pattern(uR"~([ \t]*<!--[ \t]*vantu-width:[ \t]*([1-9][0-9]{0,3})[ \t]*-->)~"), {u" "_s, u"\t"_s, u"<!--"_s, u"<!--vantu-width:"_s, u"vantu-width:"_s, u"12"_s, u"0"_s, u"-->"_s}},
        {"triple", MarkdownRegex::triple(), Pattern(uR"~((?<!\\)((?<!\*)\*\*\*(?!\*)|(?<!_)___(?!_))((?=\S).+?)(?<=[^\s\\])\1)~"), emphasisPieces},
        {"tripleStar", MarkdownRegex::tripleStar(), Pattern(uR"~((?<![*\\])(\*\*\*)(?!\*)((?=\S).+?)(?<=[^\s\\])\1)~"), emphasisPieces},
        {"bold", MarkdownRegex::bold(), Pattern(uR"~((?<!\\)(\*\*|__)((?:(?<=\*)\*|(?<=_)_)*+(?=\S).+?)(?<=[^\s\\])\1)~"), emphasisPieces},
        {"boldStar", MarkdownRegex::boldStar(), Pattern(uR"~((?<!\\)(\*\*)(\**+(?=\S).+?)(?<=[^\s\\])\1)~"), emphasisPieces},
        {"italicStar", MarkdownRegex::italicStar(), Pattern(uR"~((?<![*\\])\*(?=[^\s*])(.+?)(?<=[^\s*\\])\*(?!\*))~"), emphasisPieces},
        {"italicUnderscore", MarkdownRegex::italicUnderscore(), Pattern(uR"~((?<![_\w\\])_(?=[^\s_])(.+?)(?<=[^\s_\\])_(?![_\w]))~"), emphasisPieces},
        {"strike", MarkdownRegex::strike(), Pattern(uR"~((?<!\\)~~(~*+(?=\S).+?)(?<=[^\s\\])~~)~"), emphasisPieces},
        {"highlight", MarkdownRegex::highlight(), Pattern(uR"~((?<!\\)==(=*+(?=\S).+?)(?<=[^\s\\])==)~"), emphasisPieces},
        {"boldAcrossLines", MarkdownRegex::boldAcrossLines(), Pattern(uR"~((?<!\\)\*\*(\**+(?=\S)(?:(?!\n[ \t]*\n)[\s\S])+?)(?<=[^\s\\])\*\*)~"), emphasisPieces},
        {"strikeAcrossLines", MarkdownRegex::strikeAcrossLines(), Pattern(uR"~((?<!\\)~~(~*+(?=\S)(?:(?!\n[ \t]*\n)[\s\S])+?)(?<=[^\s\\])~~)~"), emphasisPieces},
        {"highlightAcrossLines", MarkdownRegex::highlightAcrossLines(), Pattern(uR"~((?<!\\)==(=*+(?=\S)(?:(?!\n[ \t]*\n)[\s\S])+?)(?<=[^\s\\])==)~"), emphasisPieces},
    };
    return all;
}

QString randomText(QRandomGenerator &random, const QStringList &pieces, int longest)
{
    QString text;
    // The upper bound is left out: a longest of 5 gives one to four pieces.
    for (int count = random.bounded(1, longest); count > 0; --count)
        text += pieces[random.bounded(pieces.size())];
    return text;
}

QString describe(const QList<Pattern::Match> &matches)
{
    QString result;
    for (const Pattern::Match &match : matches) {
        for (int group = 0; group < 6; ++group) {
            // A group that took no part prints nothing, while an empty one prints a length of 0,
            // so the comparison tells the two apart. Group 0 is the whole match.
            if (const auto range = match.group(group))
                result += u"%1:%2+%3 "_s.arg(group).arg(range->location).arg(range->length);
        }
        result += u"; "_s;
    }
    return result;
}

/// A sign that a backslash makes text is like any other for the marks beside it, which no pattern can say.
QString withPlainSigns(QString text)
{
    for (qsizetype at = 1; at < text.size(); ++at) {
        // Goes from left to right and sees its own changes. In two backslashes before a star, the
        // second becomes a slash, so the star behind it is no longer escaped and stays a mark.
        if (text[at - 1] != u'\\' || !u"\\*_~="_s.contains(text[at]))
            continue;
        // A slash is neither a blank nor a word character, and as it takes one unit like the sign
        // it replaces, the offsets of both sides stay comparable.
        text[at] = u'/';
    }
    return text;
}

// 1: the indent
const Pattern &bullet()
{
    static const Pattern pattern(uR"~(^([ \t]*)[-*+][ \t]+)~");
    return pattern;
}
const Pattern &ordered()
{
    static const Pattern pattern(uR"~(^([ \t]*)\d{1,9}[.)][ \t]+)~");
    return pattern;
}
const Pattern &table()
{
    static const Pattern pattern(uR"~(^[ \t]*\|)~");
    return pattern;
}

/// A line's kind by the patterns alone.
LineKind kindByPattern(const QString &line, bool allowBareHeading)
{
    using namespace MarkdownRegex;
    // Without allowBareHeading something must follow the signs: for "##" alone both lengths are 2,
    // and the line is no heading.
    if (const auto match = heading().firstMatch(line); match && (allowBareHeading || match->group(1)->length < match->range().length))
        return {.type = LineKind::Heading, .level = int(match->group(1)->length), .markerLength = match->range().length};
    // The order decides where several patterns fit: a line that could also be a list item is a
    // rule first.
    if (horizontalRule().occursIn(line))
        return {.type = LineKind::HorizontalRule};
    const auto item = [](LineKind::Type type, const Pattern::Match &match) {
        const qsizetype indent = match.group(1)->length;
        // The match includes the indent, the marker length doesn't: "  - a" matches 4 units, of
        // which 2 are indent and 2 are marker.
        return LineKind{.type = type, .level = MarkdownParser::level(match.text(1)), .indent = indent, .markerLength = match.range().length - indent};
    };
    // Must come before the bullet, whose pattern also fits "- [ ] a" and would lose the box.
    if (const auto match = task().firstMatch(line)) {
        LineKind kind = item(LineKind::Task, *match);
        kind.boxOffset = match->group(2)->length;
        kind.checked = match->text(3) != u" ";
        return kind;
    }
    if (const auto match = bullet().firstMatch(line))
        return item(LineKind::Bullet, *match);
    if (const auto match = ordered().firstMatch(line))
        return item(LineKind::Ordered, *match);
    if (const auto match = quote().firstMatch(line))
        return {.type = LineKind::Quote, .markerLength = match->range().length};
    if (table().occursIn(line))
        return {.type = LineKind::Table};
    // What fits none of the patterns is compared with a LineKind of default values.
    return {};
}

} // namespace

class ScannersTest : public QObject {
    Q_OBJECT

private slots:
    void characterClassesAreThoseOfThePatterns()
    {
        const Pattern space(u"\\s"), word(u"\\w"), digit(u"\\d"), tag(u"[\\p{L}\\p{N}\\p{M}_\\-]");
        QString all;
        // Covers the whole basic plane and the first 4096 characters behind it, so that pairs of
        // units are tested too. Surrogates are left out, as they are no characters on their own.
        for (char32_t character = 0; character < 0x11000; ++character) {
            if (character < 0xD800 || character > 0xDFFF)
                all += QString::fromUcs4(&character, 1);
        }
        const auto compare = [&all](const Pattern &pattern, bool (*belongs)(char32_t)) {
            QList<qsizetype> expected, got;
            for (const Pattern::Match &match : pattern.matches(all))
                expected.append(match.range().location);
            // Steps over one or two units, so that an offset never lands inside a pair and can be
            // compared with where a match starts.
            for (qsizetype offset = 0; offset < all.size(); offset += U16_LENGTH(CharacterClasses::at(all, offset))) {
                if (belongs(CharacterClasses::at(all, offset)))
                    got.append(offset);
            }
            return expected == got;
        };
        QVERIFY(compare(space, CharacterClasses::isSpace));
        QVERIFY(compare(word, CharacterClasses::isWord));
        QVERIFY(compare(digit, CharacterClasses::isDigit));
        QVERIFY(compare(tag, CharacterClasses::isTagCharacter));
    }

    void scannersAgreeWithTheirPatterns()
    {
        QRandomGenerator random(7);
        for (const Twin &twin : twins()) {
            int found = 0;
            for (int round = 0; round < 3000; ++round) {
                // Short and long texts take turns: the short ones show edge cases plainly, the
                // long ones let several matches interact.
                const QString text = randomText(random, twin.pieces, round % 2 ? 24 : 5);
                found += twin.scanned.occursIn(text);
                const QString got = describe(twin.scanned.matches(text));
                // Only the expression gets the changed text; the scanner has to deal with the
                // backslashes itself.
                const QString expected = describe(twin.expression.matches(withPlainSigns(text)));
                if (got != expected)
                    QFAIL(qPrintable(u"%1 in %2: got %3, expected %4"_s.arg(QLatin1StringView(twin.name), QDebug::toString(text), got, expected)));
            }
            // Two sides that never find anything would agree as well, so a fair number of texts
            // must hold a match.
            QVERIFY2(found > 20, twin.name);
        }
    }

    void linesAreClassifiedAsByTheirPatterns()
    {
        const QStringList starts{u""_s, u""_s, u" "_s, u"   "_s, u"\t"_s, u"#"_s, u"##"_s, u"-"_s, u"*"_s, u"_"_s, u"+"_s, u"1"_s, u"12345678"_s, u"."_s, u")"_s, u"[ ]"_s, u"[x]"_s, u">"_s, u"|"_s, u"１"_s, u"a"_s};
        QRandomGenerator random(8);
        for (int round = 0; round < 30000; ++round) {
            const QString line = randomText(random, starts, 9);
            // The pieces include empty ones, so a line can be empty. The blank test comes first
            // and keeps line[0] within the text.
            if (QStringView(line).trimmed().isEmpty() || line[0] == u'a' || line[0] == u'１' || line[0] == u'[' || line[0] == u'.' || line[0] == u')')
                continue;
            // Fresh for each line, so that no fence from an earlier round changes how this one is
            // read.
            FencedCode code;
            const bool allowBareHeading = round % 2;
            if (MarkdownParser::classify(line, code, allowBareHeading) != kindByPattern(line, allowBareHeading))
                QFAIL(qPrintable(line));
        }
    }

    void anyTextCostsLinearTime_data()
    {
        QTest::addColumn<QString>("piece");
        // Many of these open something that is never closed. In "**a " repeated, each later pair
        // of stars follows a blank and can't close, so a scanner that searched to the end from
        // every opener would take quadratic time.
        for (const QString &piece : {u"*a *a "_s, u"`"_s, u"`a"_s, u"["_s, u"("_s, u"[a]("_s, u"[[a|"_s, u"**a "_s, u"_a "_s, u"![a](b "_s, u" "_s, u"`a``b"_s, u"a\n  "_s, u"[a](b \""_s, u"#a"_s, u"<!--"_s, u"~~a\n"_s})
            QTest::addRow("%s", qPrintable(piece)) << piece;
    }

    void anyTextCostsLinearTime()
    {
        QFETCH(QString, piece);
        // About 60,000 units whatever the length of the piece, the size that costsLinearTime
        // expects.
        const QString text = piece.repeated(60000 / piece.size());
        // Taking the half is timed as well, but copying is itself linear and doesn't hide a slow
        // scanner.
        for (const Twin &twin : twins())
            QVERIFY2(costsLinearTime([&](int divisor) { twin.scanned.matches(text.left(text.size() / divisor)); }), twin.name);
    }
};

QTEST_GUILESS_MAIN(ScannersTest)
#include "ScannersTest.moc"
