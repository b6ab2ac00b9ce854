/*
 * Converts pieces of HTML with HtmlToMarkdown and compares the whole output with the Markdown
 * expected. Two tables of named rows, one for a converter built without arguments and one for
 * Source::Page, each feed a test that takes a new converter for each row. Another test watches
 * what the converter hands to its media function and where the answer ends up. The last one
 * repeats short fragments to great length and checks for both sources that the text behind them
 * survives in bounded time.
 */
#include "core/interchange/HtmlToMarkdown.h"

#include <QtTest>

#include <ctime>

using namespace Qt::StringLiterals;
using Source = HtmlToMarkdown::Source;

// Qt Test runs a slot ending in _data before the slot of the same name without that ending, which
// then runs once for each row. The two names must change together.
class HtmlToMarkdownTest : public QObject {
    Q_OBJECT

private slots:
    void notes_data();
    void notes();
    void pages_data();
    void pages();
    void asksForMedia();
    void staysQuickWithBrokenHtml_data();
    void staysQuickWithBrokenHtml();
};

void HtmlToMarkdownTest::notes_data()
{
    QTest::addColumn<QString>("html");
    QTest::addColumn<QString>("markdown");
    // Each row holds a name, the HTML and the exact Markdown, blank lines and tabs included. In
    // the list that starts at 3, two items take 3 and 4, value=7 sets the third to 7 and the last
    // goes on with 8. The row of 201 cells expects a line for each cell instead of a table;
    // chopped(1) takes off the line break behind the last.
    const std::tuple<const char *, QString, QString> rows[] = {
        {"a style over two paragraphs", u"<strike><p>1行目</p><p>2行目</p></strike>"_s, u"~~1行目~~\n\n\n~~2行目~~"_s},
        {"a style over a line break", u"<b>a<br>b</b>"_s, u"**a**\n**b**"_s},
        {"at most two blank lines", u"<div>a</div><div><br></div><div><br></div><div><br></div><div>b</div>"_s, u"a\n\n\nb"_s},
        {"nothing but space", u"<div><p> <br></p>\n</div>"_s, QString()},
        {"characters by name and number", u"&amp;lt; &#x41;&#65; &#X41; &#xD800; a&nbsp;b &hellip; &foo; AT&T"_s,
         u"&lt; AA &#X41; &#xD800; a b … &foo; AT&T"_s},
        {"links", u"<a href='x.md'>x.md</a> <a href='b'></a> <a href='#c'>c</a> <a href='d'>[d</a> <a href='e f)'>e</a>"_s,
         u"<x.md> <b> c [［d](d) [e](e%20f%29)"_s},
        {"a link that never ends", u"<p>前<a href='x'>リンク</p><p>後</p>"_s, u"前[リンク](x)\n\n後"_s},
        {"a table's cells", u"<table><tr><td>a<br>b|c</td><td><p>d</p><p>e</p></td></tr><tr><td>f</td></tr></table>"_s,
         u"| a b\\|c | d e |\n| --- | --- |\n| f |  |"_s},
        {"a table within a table", u"<table><tr><td>a<table><tr><td>b</td><td>c</td></tr></table>d</td><td>e</td></tr><tr><td>f<tr><td>g</table>h"_s,
         u"a\n| b | c |\n| --- | --- |\n\nd\n\ne\nf\ng\nh"_s},
        {"a table that no page holds", u"<table><tr>"_s + u"<td>a"_s.repeated(201) + u"</table>"_s, u"a\n"_s.repeated(201).chopped(1)},
        {"cells without a table", u"<td>a</td><td>b</td>"_s, u"a\nb"_s},
        {"two tables", u"<table><tr><td>a<td>b</table><table><tr><td><img src='x'>c<td><en-todo checked='true'/>d</table>e"_s,
         u"| a | b |\n| --- | --- |\n\n| <x> c | [x] d |\n| --- | --- |\n\ne"_s},
        {"a table for looks", u"<table><tr><td><table><tr><td><img src='x'></td></tr><tr><td><h1>a</h1><div>b</div><div>c</div></td></tr></table></td></tr></table>"_s,
         u"<x>\n\n# a\nb\nc"_s},
        {"tasks", u"<ul><li class='checked'>a</li></ul><ul class='checklist'><li class='unchecked'>b<ol><li>c</li></ol></li></ul><li>d"_s,
         u"- [x] a\n- [ ] b\n\t1. c\n- d"_s},
        {"a list that goes on counting", u"<ol start=3><li>a</li><li>b</li><li value=7>c</li><li>d</li></ol>"_s, u"3. a\n4. b\n7. c\n8. d"_s},
        {"tasks by element", u"<en-todo checked='true'/>a<ul><li><en-todo/>b<ul><li><en-todo/>c</li></ul></li></ul>"_s, u"- [x] a\n- [ ] b\n\t- [ ] c"_s},
        {"tasks by style", u"<ul style='--en-todo:true;'><li style='--en-checked:true;'><div>a</div><ul style='--en-todo:true;'><li style='--en-checked:false;'><div>b</div></li>"
                           "</ul></li></ul>"_s, u"- [x] a\n\t- [ ] b"_s},
        {"code", u"<pre>a  b\n```\n\n\n\nc</pre><code>d</code>"_s, u"````\na  b\n```\n\n\n\nc\n````\n\n`d`"_s},
        {"code by style", u"<div style='padding:8px;-en-codeblock:true;'>\n<div>if a:</div>\n<div>&nbsp;&nbsp;  b(<a href='https://c.de'>c</a>)</div><div><br/></div><div># d</div></div><div>e</div>"_s,
         u"```\nif a:\n    b(c)\n\n# d\n```\n\ne"_s},
        {"text that looks like a fence", u"<div>~<s>30 €</s></div><div>```</div><div>- a</div><div>- ~~~b</div><div>&gt; 1. ```</div>"_s, u"\\~~~30 €~~\n\\```\n- a\n- \\~~~b\n> 1. \\```"_s},
        {"raised and lowered numbers", u"10<sup>6</sup> m<span style='vertical-align:super'>−2</span> 5<sup>th</sup> 101<sub>2</sub> H<sub>2</sub>O<pre>2<sup>–3</sup></pre>"_s, u"10⁶ m⁻² 5th 101₂ H2O\n```\n2⁻³\n```"_s},
        {"a heading of two lines", u"<h2>a<br>b</h2>c<h3><div>d</div><div><b>e</b></div></h3>"_s, u"## a b\nc\n### d **e**"_s},
        {"encrypted parts", u"a <en-crypt cipher='AES' hint='cat'>UkM0x+</en-crypt> b"_s, u"a （暗号化された部分。ヒント: cat） b"_s},
        {"quotes", u"<blockquote><p>a</p><blockquote>b</blockquote></blockquote>c"_s, u"> a\n>\n> > b\nc"_s},
        {"what nobody reads", u"<head>x<title>a</title><style>b<c></style></head><!-- d > <b>e</b> --><script>if (a<b) f()</script>g<script/>h"_s, u"gh"_s},
        {"less than a tag", u"1 < 2, a<b title='>'>c</b> <3"_s, u"1 < 2, a**c** <3"_s},
        {"crossed styles", u"<b>a<i>b</b>c</i> <b> d </b>e"_s, u"**a*b****c* **d** e"_s},
        {"definitions", u"<dl><dt>a<dd>b</dl>"_s, u"a\nb"_s},
    };
    for (const auto &[name, html, markdown] : rows)
        QTest::newRow(name) << html << markdown;
}

void HtmlToMarkdownTest::notes()
{
    QFETCH(QString, html);
    HtmlToMarkdown converter;
    // Angle brackets show in the expected text where a picture went: src='x' becomes <x>. The
    // attribute is read without asking whether it is there, so a picture in these rows needs a
    // src.
    converter.media = [](const HtmlTag &tag) { return std::optional(u'<' + *tag.attribute(u"src") + u'>'); };
    QTEST(converter.convert(html).markdown, "markdown");
}

void HtmlToMarkdownTest::pages_data()
{
    QTest::addColumn<QString>("html");
    QTest::addColumn<QString>("markdown");
    // With rowspan=2 the cell a also takes the first place of the second row, which therefore
    // begins with an empty cell, and colspan=2 leaves an empty one behind b; so all three rows
    // have three places. In the lists of a word processor the marker decides: a) and b) give 1.
    // and 2., 1.3 gives 3. and o gives a dash, while level2 in the style gives the tab.
    const std::tuple<const char *, QString, QString> rows[] = {
        {"paragraphs stand apart", u"<h2 style='font-weight:700'>題</h2><p>一\n二 three\nfour</p><ul><li><p>a</p><p>b</p></li><li>c<ul><li>d</ul></ul><p>e<br>f</p>"_s,
         u"## 題\n\n一二 three four\n\n- a\n\tb\n- c\n\t- d\n\ne\nf"_s},
        {"styles by style sheet", u"<b style='font-weight:normal'>a <span style='color:red; font-weight:700'>b</span> "
                                  "<span style='font-style:italic;text-decoration:line-through'>c</span></b>"_s,
         u"a **b** *~~c~~*"_s},
        {"links", u"<a href='https://example.com/a_(b)'>[a]</a> <a href='mailto:x@example.com'>x</a> <a href='https://example.com/'>https://example.com</a>"
                  "<sup><a href='https://example.com/#1'>[1]</a></sup> <a href='https://example.com/b'><img src='x.png'></a>"_s,
         u"[［a］](https://example.com/a_(b)) x https://example.com[1]"_s},
        {"a table for looks", u"<table><tr><td><h1>a</h1><p>b</p></td><td><table><tr><th><b>c</b></th><th>d</th></tr><tr><td>e<td>f</table></td></tr></table>"_s,
         u"# a\n\nb\n\n| c | d |\n| --- | --- |\n| e | f |"_s},
        {"a table that keeps text in its place", u"<table><tr><td colspan=3>a</td></tr><tr><td width=9>&nbsp;</td><td>b<p>c</p></td><td></td></tr></table>"_s, u"a\n\nb\n\nc"_s},
        {"a form", u"<table><tr><td>a</td><td></td></tr><tr><td>b</td><td></td></tr></table>"_s, u"| a |  |\n| --- | --- |\n| b |  |"_s},
        {"cells over several places", u"<table><tr><th rowspan=2>a<th colspan=2>b<tr><td>c<td>d<tr><td>e<td>f<td>g</table>"_s,
         u"| a | b |  |\n| --- | --- | --- |\n|  | c | d |\n| e | f | g |"_s},
        {"tasks", u"<ul><li><input type=checkbox checked> a</li><li><p><input type=checkbox>b</p></li></ul>"
                   "<ul><li role=checkbox aria-checked=true><img src='x' alt=checked aria-roledescription=checkbox><p>c</p></li></ul>"
                   "<ul><li><div class='checkbox checkbox-on'></div> <span>d</span></li></ul>"_s, u"- [x] a\n- [ ] b\n\n- [x] c\n\n- [x] d"_s},
        {"lists of a word processor", u"<p style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>a)<span>&nbsp; </span></span>a</p>"
                                      "<p style='mso-list:l0 level2 lfo1'><span style='mso-list:Ignore'>1.3</span>b</p>"
                                      "<p style='mso-list:l0 level2 lfo1'><span style='mso-list:Ignore'>o</span>c</p>"
                                      "<p style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>b)</span>d</p>"_s, u"1. a\n\t3. b\n\t- c\n2. d"_s},
        {"a footnote that is cited twice", u"a<sup id=r1><a href='x#n'>[1]</a></sup> b<sup id=r2><a href='x#n'>[1]</a></sup><ol><li id=n>^ <a href='x#r1'>a</a> <a href='x#r2'>b</a> c</li></ol>"_s,
         u"a[^1] b[^1]\n\n[^1]: c"_s},
        {"remarks at the margin", u"a<a class=msocomanchor href='#m' name=r>[A1]</a> b<a href='#n' name=s>[1]</a> c<a href='#cmnt1' id=t>[a]</a>"
                                  "<hr><p><a href='#s' name=n>[1]</a> d</p><hr><p><a href='#r' name=m>[A1]</a>e</p><p><a href='#t' id=cmnt1>[a]</a>f</p>"_s,
         u"a<!-- e --> b[^2] c<!-- f -->\n\n[^2]: d"_s},
        {"how characters are read", u"<ruby>忘<rp>(</rp><rt>ぼう</rt><rp>)</rp>却<rt>きゃく</rt>する<rt></rt></ruby>。<ruby>線<rt>せん</ruby>。"_s, u"忘（ぼう）却（きゃく）する。線（せん）。"_s},
        {"a quoted mail", u"<div>はい。</div><div><br></div><div>A wrote:</div><blockquote><div>a</div><div>b</div></blockquote><div>--</div>"_s,
         u"はい。\n\nA wrote:\n\n> a\n> b\n\n--"_s},
    };
    for (const auto &[name, html, markdown] : rows)
        QTest::newRow(name) << html << markdown;
}

void HtmlToMarkdownTest::pages()
{
    QFETCH(QString, html);
    QTEST(HtmlToMarkdown{Source::Page}.convert(html).markdown, "markdown");
}

void HtmlToMarkdownTest::asksForMedia()
{
    QStringList asked;
    HtmlToMarkdown converter;
    // The return type is spelled out because the two returns, a string and an empty optional,
    // don't allow one to be deduced.
    converter.media = [&asked](const HtmlTag &tag) -> std::optional<QString> {
        // The name is asked for in capitals while the HTML has Src and src, so the lookup must not
        // depend on case. A tag without the attribute is noted with a dash.
        asked.append(tag.name + u' ' + tag.attribute(u"SRC").value_or(u"-"_s));
        // For en-media the empty answer leaves no trace in the text, which is why d and f end up
        // side by side as df.
        if (tag.name == u"img")
            return u"![]("_s + *tag.attribute(u"src") + u')';
        return {};
    };
    QCOMPARE(converter.convert(u"a<IMG Src='b&amp;c'>d<en-media hash=e></en-media>f<table><tr><td>g<img src=h></table>").markdown,
             u"a\n![](b&c)\ndf\n\ng\n![](h)"_s);
    // Comparing the whole list also catches a tag that is asked about twice or out of order.
    QCOMPARE(asked, (QStringList{u"img b&c"_s, u"en-media -"_s, u"img h"_s}));
}

void HtmlToMarkdownTest::staysQuickWithBrokenHtml_data()
{
    QTest::addColumn<QString>("part");
    // Many parts leave something open, so that repeating them nests ever deeper or makes a search
    // for the end run through the whole text again and again. The one with colspan=50 has 19
    // characters and fits 10,526 times, which asks for over half a million places in a table.
    for (const char *part : {"<b>", "<div>", "<table><tr><td>", "<td>", "<tr><td colspan=50>", "<!--", "<script>", "<a b=\"", "<", "<a", "</b>",
                             "<b></i>", "<ul><li>", "&", "<b>a</b><i>b</i>", "<a href=x>", "<!---->", "<pre>", "<b><i>c</b>"})
        QTest::newRow(part) << QString::fromLatin1(part);
}

void HtmlToMarkdownTest::staysQuickWithBrokenHtml()
{
    QFETCH(QString, part);
    // Whole repetitions only: <b> comes 66,666 times, which makes 199,998 characters. The word at
    // the end must still come out, even behind a comment, a script or an attribute value that was
    // never closed.
    const QString html = part.repeated(200'000 / part.size()) + u"終わり"_s;
    for (const Source source : {Source::Notes, Source::Page}) {
        const std::clock_t start = std::clock(); // the processor's time: the machine may be busy
        QVERIFY(HtmlToMarkdown{source}.convert(html).markdown.contains(u"終わり"));
        // The limit is generous for work that grows with the length, but not for work that grows
        // with its square: 200,000 times 200,000 are 40 billion steps.
        QVERIFY(std::clock() - start < 10 * CLOCKS_PER_SEC);
    }
}

// Runs without a GUI. The file included below holds the code moc writes for the class; it has to
// come after the class, because Q_OBJECT stands in a .cpp file here and not in a header.
QTEST_GUILESS_MAIN(HtmlToMarkdownTest)
#include "HtmlToMarkdownTest.moc"
