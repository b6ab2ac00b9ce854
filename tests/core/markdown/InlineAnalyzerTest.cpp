/*
 * Checks which inline spans are found in a line, in a title and across line ends, in both
 * dialects, and that long lines cost linear time. described() turns spans into one string in the
 * order found, which most tests compare with an expected string. That order is part of the
 * expectation: code comes before links, and links before emphasis. For emphasis over several
 * lines, the spans of each line are joined with the pieces of the longer ones cut to that line.
 */
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/ShownText.h"
#include "tests/core/markdown/LinearTime.h"

#include <QTest>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;

namespace {

/// "kind[open|content|close]target", in the order in which the spans are found.
QString described(const QString &text, const QList<InlineSpan> &spans)
{
    // Indexed by the number of the kind, so the names must stay in the order of the enumeration; a
    // kind added there needs its name at the same place here.
    static const char *const names[]{"bold", "italic", "code", "strike", "highlight", "link", "image", "wiki",
                                     "tag", "plainLink", "autolink", "footnote", "escape", "angle", "imageText", "html"};
    QStringList parts;
    for (const InlineSpan &span : spans) {
        const QString content = text.mid(span.open.end(), span.close.location - span.open.end());
        QString part = QString::fromLatin1(names[int(span.kind)]) + u'[' + text.mid(span.open.location, span.open.length) + u'|' + content
            + u'|' + text.mid(span.close.location, span.close.length) + u']' + span.target.value_or(QString());
        parts.append(part);
        // The markers must lie at the very edges of the span's range. A breach shows up as extra
        // text, which no row expects.
        if (span.open.location != span.range.location || span.close.end() != span.range.end())
            parts.append(u"(markers don't enclose it)"_s);
    }
    return parts.join(u' ');
}

} // namespace

class InlineAnalyzerTest : public QObject {
    Q_OBJECT

private slots:
    void findsTheSpansOfALine_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("expected");
        // The text is the row's name as well, so a failure shows it.
        const auto row = [](const char *text, const char *expected) { QTest::newRow(text) << QString::fromUtf8(text) << QString::fromUtf8(expected); };
        row("今日は雨。", "");
        // Three stars count as the markers of the bold span; the italic one inside has empty
        // markers.
        row("***a***", "bold[***|a|***] italic[|a|]");
        row("a **b *c* d** ==e==", "bold[**|b *c* d|**] italic[*|c|*] highlight[==|e|==]");
        row("***a** b*", "bold[**|a|**] italic[*|**a** b|*]");
        row("***a* b**", "bold[**|*a* b|**] italic[*|a|*]");
        row("**b *a***", "bold[**|b *a*|**] italic[*|a|*]");
        // The run of three is shared out: one star closes the italic, two open the bold.
        row("*a***b**", "bold[**|b|**] italic[*|a|*]");
        row("**a *b***、**a *b***", "bold[**|a *b*|**] bold[**|a *b*|**] italic[*|b|*] italic[*|b|*]");
        row("***a** b*は***c***", "bold[***|c|***] italic[|c|] bold[**|a|**] italic[*|**a** b|*]");
        // The ** after the 2 finds no partner, and the single star between the digits doesn't
        // close anything.
        row("2**10は***2*3***", "bold[***|2*3|***] italic[|2*3|]");
        row("==x **b** y==", "bold[**|b|**] highlight[==|x **b** y|==]");
        row("\\*a\\*", "escape[\\|*|] escape[\\|*|]");
        row("`#a` `[[b`", "code[`|#a|`] code[`|[[b|`]");
        row("`[[` [[a]] `[` [b](c)", "code[`|[[|`] code[`|[|`] wiki[[[|a|]]]a link[[|b|](c)]c");
        row("**a****b** **c****d**", "bold[**|a|**] bold[**|b|**] bold[**|c|**] bold[**|d|**]");
        row("**a `b` c**", "code[`|b|`] bold[**|a `b` c|**]");
        // Code is settled first, so the stars inside it can't pair with those behind it.
        row("`a**` b**", "code[`|a**|`]");
        row("`*.md` and *b*", "code[`|*.md|`] italic[*|b|*]");
        row("[**b**](u) ![**b**](p)", "link[[|**b**|](u)]u imageText[|![**b**](p)|]p bold[**|b|**]");
        // The stars in the two labels don't pair with each other, as a pair may not cross the edge
        // of a link.
        row("[a*](u) b [c*](v) *d*", "link[[|a*|](u)]u link[[|c*|](v)]v italic[*|d|*]");
        row("*a [b*](u) [**c**](v) d*", "link[[|b*|](u)]u link[[|**c**|](v)]v italic[*|a [b*](u) [**c**](v) d|*] bold[**|c|**]");
        // A link with an empty label has nothing to show in place of its source, so it is of
        // another kind and has no markers.
        row("[](u) [a `b` c](v)", "code[`|b|`] plainLink[|[](u)|]u link[[|a `b` c|](v)]v");
        row("[[48]](https://a.b) [[B]: c](d)", "link[[|[48]|](https://a.b)]https://a.b link[[|[B]: c|](d)]d");
        // An image as label makes one span: the opening marker takes in both openings, and the
        // target is the link's, not the picture's.
        row("[![a](b.svg)](c/d)", "link[[![|a|](b.svg)](c/d)]c/d");
        row("[[#p]] [a #b]: c", "wiki[[[|#p|]]]#p tag[|#b|]b");
        row("[a](<b c.md>) ![d](<e f(.png> \"t\") [g](<https://h.i/j>)", "link[[|a|](<b c.md>)]b c.md imageText[|![d](<e f(.png> \"t\")|]e f(.png link[[|g|](<https://h.i/j>)]https://h.i/j");
        row("\\[a [b](c)", "escape[\\|[|] link[[|b|](c)]c");
        // An escaped bracket doesn't close a label while a later one can; compare the row with
        // "C:\\a\\", where the only bracket closes it although it is reported as escaped.
        row("[a\\]b](c) [\\[d](e)", "escape[\\|]|] escape[\\|[|] link[[|a\\]b|](c)]c link[[|\\[d|](e)]e");
        row("[a [1\\]2] b](c)", "escape[\\|]|] link[[|a [1\\]2] b|](c)]c");
        row("[C:\\a\\](b) [c](d)", "escape[\\|]|] link[[|C:\\a\\|](b)]b link[[|c|](d)]d");
        row("[#a]: b", "");
        // With an alias, the page name and the bar belong to the opening marker, so that only the
        // alias is content.
        row("[[p#h|alias]] [[p#h]] ![[p]]", "wiki[[[p#h||alias|]]]p#h wiki[[[|p#h|]]]p#h image[|![[p]]|]p");
        row("a[^1] \\[^1]", "escape[\\|[|] footnote[[^|1|]]1");
        // The slash at the end is in the span but not in the target. Digits alone make no tag, nor
        // does a # within a word.
        row("#tag/ #2024 a#b #旅行/京都", "tag[|#tag/|]tag tag[|#旅行/京都|]旅行/京都");
        row("<https://a.b> \\<https://a.b>", "escape[\\|<|] angle[<|https://a.b|>]https://a.b autolink[|https://a.b|]https://a.b");
        // The full stop after the address isn't part of it.
        row("https://a.b/c. <b>x</b>", "html[|<b>|] html[|</b>|] autolink[|https://a.b/c|]https://a.b/c");
        // The closing stars aren't swallowed by the address, while == within an address doesn't
        // start a highlight.
        row("**https://a.b/x** https://a.b/?a==b", "autolink[|https://a.b/x|]https://a.b/x autolink[|https://a.b/?a==b|]https://a.b/?a==b "
                                                   "bold[**|https://a.b/x|**]");
        row("*a **==~~https://a.b/x~~==** c*", "autolink[|https://a.b/x|]https://a.b/x bold[**|==~~https://a.b/x~~==|**] "
                                               "italic[*|a **==~~https://a.b/x~~==** c|*] strike[~~|https://a.b/x|~~] highlight[==|~~https://a.b/x~~|==]");
        // Stars in an address are its own, and a star between spaces is a plain one.
        row("*c* 2 * 3 https://a.b/**/*.md", "autolink[|https://a.b/**/*.md|]https://a.b/**/*.md italic[*|c|*]");
        row("snake_case_name _a_ __b__", "bold[__|b|__] italic[_|a|_]");
        // Strikethrough takes two tildes and some content: one isn't enough, and four in a row
        // enclose nothing.
        row("~~a~~ ~b~ ~~~~", "strike[~~|a|~~]");
        row("======", "");
        row("Name: ________ Date: ____", "");
        row("a === b && c === d, x_____y", "");
    }

    // The closing marker is put right behind the address. If it were read as part of that, the
    // second toggle couldn't find the pair and would not give back the plain text.
    void stylesHoldAddresses()
    {
        const QString plain = u"siehe https://a.b/x"_s;
        for (const QString &marker : {u"**"_s, u"*"_s, u"~~"_s, u"=="_s}) {
            const auto styled = InlineFormatting::toggle(marker, {0, plain.size()}, plain, false);
            QVERIFY(styled && styled->edit);
            QCOMPARE(styled->edit->text, marker + plain + marker);
            const auto again = InlineFormatting::toggle(marker, {0, styled->edit->text.size()}, styled->edit->text, false);
            QCOMPARE(again->edit->text, plain);
        }
    }

    void findsTheSpansOfALine()
    {
        QFETCH(QString, text);
        QTEST(described(text, InlineAnalyzer::spans(text, {0, text.size()}, true)), "expected");
    }

    // Escapes, HTML tags and footnotes aren't found in this dialect, and an image is reported as a
    // link that opens with "![". Nested labels are read alike in both, which the second comparison
    // holds fast.
    void theClassicDialectKnowsLess()
    {
        const QString text = u"\\*a\\* <b> [^1] ![c](d) **e**"_s;
        QCOMPARE(described(text, InlineAnalyzer::spans(text, {0, text.size()}, true, Dialect::Classic)), u"link[![|c|](d)]d bold[**|e|**]"_s);
        const QString labels = u"[[48]](https://a.b) [![a](b.svg)](c/d)"_s;
        QCOMPARE(InlineAnalyzer::spans(labels, {0, labels.size()}, true, Dialect::Classic), InlineAnalyzer::spans(labels, {0, labels.size()}, true));
    }

    void titlesHaveNoUnderscoreEmphasis()
    {
        const QString text = u"# _a_ __b__ ***c***"_s;
        // The range starts behind "# ", and false turns off emphasis by underscores; stars still
        // work.
        QCOMPARE(described(text, InlineAnalyzer::spans(text, {2, text.size() - 2}, false)), u"bold[***|c|***] italic[|c|]"_s);
    }

    void emphasisGoesOnOverLineEnds_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QStringList>("expected");
        QTest::newRow("two lines") << u"x **a\nb** y"_s << QStringList{u"bold[**|a|]"_s, u"bold[|b|**]"_s};
        // A span over three lines has its opening marker in the first piece, its closing one in
        // the last and none in the middle.
        QTest::newRow("three") << u"~~a\nb\nc~~"_s << QStringList{u"strike[~~|a|]"_s, u"strike[|b|]"_s, u"strike[|c|~~]"_s};
        QTest::newRow("in code") << u"`**a`\nb**"_s << QStringList{u"code[`|**a|`]"_s, u""_s};
        // The second mark pairs within its own line, so the first is left without a partner and
        // the line above stays plain.
        QTest::newRow("a forgotten mark") << u"**a\n**b:** c"_s << QStringList{u""_s, u"bold[**|b:|**]"_s};
        QTest::newRow("around others") << u"**a\nb **c** d**"_s << QStringList{u"bold[**|a|]"_s, u"bold[**|c|**] bold[|b **c** d|**]"_s};
        QTest::newRow("taken by another") << u"==a **b** c\nd=="_s << QStringList{u"bold[**|b|**] highlight[==|a **b** c|]"_s, u"highlight[|d|==]"_s};
    }

    void emphasisGoesOnOverLineEnds()
    {
        QFETCH(QString, text);
        // Read once over the whole text, as a single line can't show where a span that began
        // earlier ends.
        const QList<InlineSpan> across = InlineAnalyzer::acrossLines(text, {0, text.size()});
        QStringList lines;
        // The last line ends at the text's size, which puts start one beyond it and ends the loop.
        // With <=, a text ending in a line feed would yield an empty last line too.
        for (qsizetype start = 0; start <= text.size();) {
            const qsizetype feed = text.indexOf(u'\n', start);
            const TextRange line = TextRange::between(start, feed < 0 ? text.size() : feed);
            QList<InlineSpan> spans = InlineAnalyzer::spans(text, line, true);
            // Whole spans come first and cut pieces after them; the expected strings rely on it.
            spans += InlineAnalyzer::cutToLine(across, line);
            lines.append(described(text, spans));
            start = line.end() + 1;
        }
        QTEST(lines, "expected");
    }

    void aParagraphIsReadAsOne()
    {
        const auto read = [](const QString &text) { return described(text, InlineAnalyzer::inParagraph(text, {0, text.size()}, false)); };
        // With false the underscores of the first line don't count, so _a_ stays plain, but _e_ in
        // the second line is italic.
        QCOMPARE(read(u"_a_ **b\n*c* d** _e_"_s), u"bold[**|b\n*c* d|**] italic[*|c|*] italic[_|e|_]"_s);
        QCOMPARE(read(u"**a\n**b:** c"_s), u"bold[**|b:|**]"_s); // the first mark is none
    }

    void aLongLineCostsLinearTime_data()
    {
        QTest::addColumn<QString>("piece");
        // Apart from the first, these leave something open, which tempts a search to run to the
        // end of the line from every piece.
        for (const char *piece : {"<b>`a`[a](b)", "[[", "[[a|", "![[", "[a](", "*a ", "` ``", "==a**"})
            QTest::newRow(piece) << QString::fromLatin1(piece);
    }
    void aLongLineCostsLinearTime()
    {
        QFETCH(QString, piece);
        // About 400,000 units whatever the piece: "[[" is repeated 200,000 times.
        const QString text = piece.repeated(400'000 / piece.size());
        // A view of the first part of the text, so cutting it down copies nothing that would count
        // towards the time.
        const auto part = [&text](int divisor) { return QStringView(text).first(text.size() / divisor); };
        QVERIFY(costsLinearTime([&](int divisor) { ShownText::hiddenParts(part(divisor), true); }));
    }
};

QTEST_GUILESS_MAIN(InlineAnalyzerTest)
#include "InlineAnalyzerTest.moc"
