/*
 * Checks the HTML that notes in Markdown become: its exact wording, its validity and the time it
 * takes. faults() renders a whole page, has gumbo parse it and lists parse errors and whatever
 * isn't among the allowed elements and attributes; fixed samples and random notes both go through
 * it. The tests of exact wording use HtmlRenderer::body(), which gives the content alone. Footnote
 * numbers are compared with those of DocumentStructure, so that both agree on the same text.
 */
#include "core/interchange/HtmlRenderer.h"
#include "core/markdown/DocumentStructure.h"

#include <QRandomGenerator>
#include <QtTest>

#include <ctime>

#include <gumbo.h>

using namespace Qt::StringLiterals;

namespace {

/// What a note can turn into; nothing else may ever stand in a page.
const QSet<QByteArray> elements{
    "html", "head", "meta", "title", "style", "body", "article", "h1", "h2", "h3", "h4", "h5", "h6", "p", "br", "hr", "a", "img",
    "strong", "em", "del", "mark", "code", "pre", "span", "sup", "ul", "ol", "li", "input", "table", "wbr", "thead", "tbody", "tr", "th",
    "td", "blockquote", "div", "section", "svg", "path", "circle"};
// An attribute that the renderer newly writes has to be added here. Handlers such as onerror are
// missing, so one that a note managed to write into a tag is reported.
const QSet<QByteArray> attributes{
    "lang", "charset", "name", "content", "id", "href", "src", "alt", "width", "height", "class", "start", "type", "disabled",
    "checked", "style", "viewBox", "fill", "stroke", "stroke-width", "stroke-linecap", "stroke-linejoin", "aria-hidden", "d", "cx",
    "cy", "r", "dir"};

// For a tag gumbo knows, its table has the name, in lower case. For another it keeps just the
// source text of the tag, from which the name is cut out, with its case as written.
QByteArray tagName(const GumboElement &element)
{
    if (element.tag != GUMBO_TAG_UNKNOWN)
        return gumbo_normalized_tagname(element.tag);
    GumboStringPiece name = element.original_tag;
    gumbo_tag_from_original_text(&name);
    return QByteArray(name.data, qsizetype(name.length));
}

void findFaults(const GumboNode &node, QStringList &faults)
{
    if (node.type != GUMBO_NODE_ELEMENT)
        return;
    const GumboElement &element = node.v.element;
    if (const QByteArray name = tagName(element); !elements.contains(name))
        faults += u"element "_s + name;
    for (unsigned index = 0; index < element.attributes.length; ++index) {
        const auto &attribute = *static_cast<GumboAttribute *>(element.attributes.data[index]);
        if (!attributes.contains(attribute.name))
            faults += u"attribute "_s + attribute.name;
        const bool isAddress = qstrcmp(attribute.name, "href") == 0 || qstrcmp(attribute.name, "src") == 0;
        // Browsers ignore blanks before an address and the case of its scheme, so " JavaScript:x"
        // has to be caught as well.
        if (isAddress && QByteArray(attribute.value).trimmed().toLower().startsWith("javascript:"))
            faults += u"address "_s + attribute.value;
    }
    for (unsigned index = 0; index < element.children.length; ++index)
        findFaults(*static_cast<GumboNode *>(element.children.data[index]), faults);
}

/// What a browser would find wrong with a note's page.
QString faults(const QString &markdown)
{
    // The title tries to close its element and open a script, so each call also checks that titles
    // are escaped. The bytes have to live until the output is destroyed: gumbo's nodes point into
    // them, as original_tag does.
    const QByteArray page = HtmlRenderer::document(u"</title><script>"_s, markdown).toUtf8();
    GumboOutput *output = gumbo_parse_with_options(&kGumboDefaultOptions, page.constData(), page.size());
    QStringList faults;
    findFaults(*output->root, faults);
    // Gumbo repairs what it parses, so a tag left open may show only among the errors and not in
    // the tree.
    if (output->errors.length > 0)
        faults += u"%1 errors"_s.arg(output->errors.length);
    gumbo_destroy_output(&kGumboDefaultOptions, output);
    return faults.join(u", "_s);
}

} // namespace

class HtmlRendererTest : public QObject {
    Q_OBJECT

private slots:
    // Qt Test runs renders_data() first and then renders() once for each of its rows; the suffix
    // _data ties them together, as it does for staysQuick().
    void renders_data();
    void renders();
    void hebrewBeginsAtTheRight();
    void footnotesHaveTheNumbersOfTheEditor();
    void isValidForAnyNote();
    void staysQuick_data();
    void staysQuick();
};

void HtmlRendererTest::renders_data()
{
    // Some inputs turn on a count. Three blank lines between a and b give --lines:2, as one only
    // separates the paragraphs, and those at the end give nothing. The 80 signs of the long word
    // get a wbr after each 20, and chopped(5) takes the last one off the expected text, since
    // nothing follows it. Twenty rows put a table into a "long" block of its own, while a table
    // without rows stays together with its heading.
    QTest::addColumn<QString>("markdown");
    // Ids have to be unique in a page. A second heading a becomes a-2 and a third a-3, while one
    // that is itself called a-1 keeps that id. With the citations b, a, b, note b is 1 and a is 2;
    // the third citation links to fn-1 but has no id of its own. Note c, which nothing cites, is
    // left out, and of two definitions of a the first counts.
    QTest::addColumn<QString>("html");
    // Overlapping styles are nested by closing and opening again: in ==b ~~c== d~~ the del ends
    // with the mark and begins anew after it. Short table rows are filled up with empty cells that
    // keep the column's alignment. A link with a javascript:, vbscript: or data: address stays as
    // it was typed.
    const std::tuple<const char *, QString, QString> rows[] = {
        {"nothing", u""_s, u""_s},
        {"a heading ends a paragraph", u"a\r\nb\n# C# #\n　\n#tag"_s,
         u"<p>a<br>\nb</p>\n<h1 id=\"c\">C#</h1>\n<p><span class=\"tag\">#tag</span></p>"_s},
        {"the blanks of a letter", u"　a　\n\t b  c\n　\n　> c\n\n- d\n  　e"_s, u"<p>　a<br>\n\t b  c</p>\n<p>　&gt; c</p>\n<ul><li>d<br>　e</li></ul>"_s},
        {"room for a signature", u"a\n\n\n \nb\n\n\n"_s, u"<p>a</p>\n<div class=\"empty\" style=\"--lines:2\"></div>\n<p>b</p>"_s},
        {"a title that is underlined", u"---\na: b\n---\nT\n===\nc"_s, u"<h1 id=\"t\">T</h1>\n<p>c</p>"_s},
        {"lists in lists", u"- a\n  b\n    1. c\n- [x] d\n3. e\n\n- f"_s,
         u"<ul><li>a<br>b<ol><li>c</li></ol></li><li class=\"task\"><input type=\"checkbox\" disabled checked> d</li></ul>\n"
          "<ol start=\"3\"><li>e</li></ol>\n<ul><li>f</li></ul>"_s},
        {"numbers with a bracket", u"2) a\n3) b"_s, u"<ol class=\"bracket\" start=\"2\"><li>a</li><li>b</li></ol>"_s},
        {"a table", u"a\\|b | c\n:-:|--:\n`|` |\n| d"_s,
         u"<table><thead><tr><th style=\"text-align:center\">a|b</th><th style=\"text-align:right\">c</th></tr></thead><tbody>"
          "<tr><td style=\"text-align:center\">`</td><td style=\"text-align:right\">`</td></tr>"
          "<tr><td style=\"text-align:center\">d</td><td style=\"text-align:right\"></td></tr></tbody></table>"_s},
        {"code in a list", u"- a\n\t```sh\n\t  b\n\t- c\n\t```\n\td\n- ```\n  e\n  ```\n\n1. f\n\n    ```\n    g\n    ```"_s,
         u"<ul><li>a<pre><code class=\"language-sh\">  b\n- c</code></pre>d</li><li><pre><code>e</code></pre></li></ul>\n"
          "<ol><li>f</li></ol>\n<pre><code>g</code></pre>"_s},
        {"code that shows code", u"````Text <\n```\n[^1]: <b>\n````\n[^1]\n\n[^1]: note\n\tmore"_s,
         u"<pre><code class=\"language-Text\">```\n[^1]: &lt;b&gt;</code></pre>\n"
          "<p><sup class=\"footnote-ref\"><a href=\"#fn-1\" id=\"fnref-1\">1</a></sup></p>\n"
          "<section class=\"footnotes\">\n<ol>\n<li id=\"fn-1\">note<br>\nmore <a href=\"#fnref-1\" class=\"footnote-back\">↩︎</a></li>\n</ol>\n</section>"_s},
        {"footnotes in the order of their use", u"`[^a]`[^b][^a][^b]\n\n[^c]: c\n[^a]: a\n[^b]: b\n[^a]: again"_s,
         u"<p><code>[^a]</code><sup class=\"footnote-ref\"><a href=\"#fn-1\" id=\"fnref-1\">1</a></sup>"
          "<sup class=\"footnote-ref\"><a href=\"#fn-2\" id=\"fnref-2\">2</a></sup><sup class=\"footnote-ref\"><a href=\"#fn-1\">1</a></sup></p>\n"
          "<section class=\"footnotes\">\n<ol>\n<li id=\"fn-1\">b <a href=\"#fnref-1\" class=\"footnote-back\">↩︎</a></li>\n"
          "<li id=\"fn-2\">a <a href=\"#fnref-2\" class=\"footnote-back\">↩︎</a></li>\n</ol>\n</section>"_s},
        {"a footnote with paragraphs, which cites another", u"a[^1]\n\n[^2]: c\n[^1]: b[^2]\n\n    - d\n\n    e\nf"_s,
         u"<p>a<sup class=\"footnote-ref\"><a href=\"#fn-1\" id=\"fnref-1\">1</a></sup></p>\n<p>f</p>\n<section class=\"footnotes\">\n<ol>\n"
          "<li id=\"fn-1\"><p>b<sup class=\"footnote-ref\"><a href=\"#fn-2\" id=\"fnref-2\">2</a></sup></p>\n<ul><li>d</li></ul>\n"
          "<p>e <a href=\"#fnref-1\" class=\"footnote-back\">↩︎</a></p></li>\n"
          "<li id=\"fn-2\">c <a href=\"#fnref-2\" class=\"footnote-back\">↩︎</a></li>\n</ol>\n</section>"_s},
        {"comments, which are private", u"a<!-- b -->\n<!-- c\n\n## d\n```\n-->\n```\n![](e.png) <!-- vantu-width: 9 -->\n<!-- f --> -->\n`<!-- g -->` h<!-- i <!-- j -->\n\n"
                                       "- k ![l](m.png) <!-- vantu-width: 9 -->\n\n<!-- n"_s,
         u"<p>a<br>\n<code>&lt;!-- g --&gt;</code> h</p>\n<ul><li>k <img src=\"m.png\" alt=\"l\"></li></ul>\n<p>&lt;!-- n</p>"_s},
        {"headings with the same name", u"# a\n## A\n> # a\n\n# a-1"_s,
         u"<div class=\"together\">\n<h1 id=\"a\">a</h1>\n<h2 id=\"a-2\">A</h2>\n<blockquote>\n<h1 id=\"a-3\">a</h1>\n</blockquote>\n</div>\n<h1 id=\"a-1\">a-1</h1>"_s},
        {"what a page can't show as a picture", u"![](a%20b.mp3) ![c](d.mov) ![[e.pdf]] ![[f.png|g]] ![[h]]"_s,
         u"<p class=\"figure\"><a href=\"a%20b.mp3\">a b.mp3</a> <a href=\"d.mov\">c</a> <a href=\"e.pdf\">e.pdf</a> <img src=\"f.png\" alt=\"g\"> ![[h]]</p>"_s},
        {"characters with a name", u"a&nbsp;b &lt;i&gt; `&lt;` &nothing; &#xFDD0;"_s, u"<p>a\u00A0b &lt;i&gt; <code>&amp;lt;</code> &amp;nothing; </p>"_s},
        {"what stays together on paper", u"# a\n\nb\n\n|c|\n|-|\n\nd"_s + u"\n\n|e|\n|-|"_s + u"\n|f|"_s.repeated(20),
         u"<div class=\"together\">\n<h1 id=\"a\">a</h1>\n<p>b</p>\n<table><thead><tr><th>c</th></tr></thead><tbody></tbody></table>\n</div>\n"
          "<div class=\"together\">\n<p>d</p>\n</div>\n<div class=\"long\">\n<table><thead><tr><th>e</th></tr></thead><tbody>"_s
             + u"<tr><td>f</td></tr>"_s.repeated(20) + u"</tbody></table>\n</div>"_s},
        {"a picture and its caption, and one among lines of text", u"# a\n![](b.png) ![](c.png)\n*d*\n\ne\n![](f.png) <!-- vantu-width: 9 -->\ng"_s,
         u"<div class=\"together\">\n<h1 id=\"a\">a</h1>\n<p class=\"figure\"><img src=\"b.png\" alt=\"\"> <img src=\"c.png\" alt=\"\"><br>\n<em>d</em></p>\n</div>\n"
          "<p class=\"figures\">e<br>\n<img src=\"f.png\" alt=\"\" width=\"9\"><br>\ng</p>"_s},
        {"words that are wider than the paper", u"|a|b|\n|-|-|\n|c|**d**"_s + u"e&"_s.repeated(40) + u"|"_s,
         u"<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>c</td><td><strong>d</strong>"_s
             + (u"e&amp;"_s.repeated(10) + u"<wbr>"_s).repeated(4).chopped(5) + u"</td></tr></tbody></table>"_s},
        {"names in kanji beside long texts", u"|種類|\n|-|-|\n|小さな**住宅**|"_s + u"文"_s.repeated(40) + u"|"_s,
         u"<table><thead><tr><th><span class=\"name\">種類</span></th><th></th></tr></thead><tbody><tr><td><span class=\"name\">小さな<strong>住宅</strong></span></td><td>"_s
             + u"文"_s.repeated(40) + u"</td></tr></tbody></table>"_s},
        {"code in a cell", u"|a|\n|-|\n|`b\\|c`|"_s, u"<table><thead><tr><th>a</th></tr></thead><tbody><tr><td><code>b|c</code></td></tr></tbody></table>"_s},
        {"a quote in a quote", u"> a\n>> b\nc"_s, u"<blockquote>\n<p>a</p>\n<blockquote>\n<p>b</p>\n</blockquote>\n</blockquote>\n<p>c</p>"_s},
        {"styles that overlap", u"***a*** ==b ~~c== d~~"_s,
         u"<p><strong><em>a</em></strong> <mark>b <del>c</del></mark><del> d</del></p>"_s},
        {"signs that are text", u"**a\n**b:** c #12 \\*d\\*"_s, u"<p>**a<br>\n<strong>b:</strong> c #12 *d*</p>"_s},
        {"a picture as a link", u"[![a *b*](my__big__file.png \"t\")](https://example.com/a__b__)"_s,
         u"<p><a href=\"https://example.com/a__b__\"><img src=\"my__big__file.png\" alt=\"a *b*\"></a></p>"_s},
        {"labels with brackets", u"[[B]: `c`](https://a.jp) [[48]](#d) [[e]](f)"_s,
         u"<p><a href=\"https://a.jp\">[B]: <code>c</code></a> <a href=\"#d\">[48]</a> <span class=\"wikilink\">e</span>(f)</p>"_s},
        {"a picture with a tag in its label", u"![図 #仕事](a.png)"_s, u"<p class=\"figure\"><img src=\"a.png\" alt=\"図 #仕事\"></p>"_s},
        {"an address that would become an attribute", u"![x http://a/onerror=alert(1)//x](bad.png)"_s,
         u"<p class=\"figure\"><img src=\"bad.png\" alt=\"x http://a/onerror=alert(1)//x\"></p>"_s},
        {"addresses that run", u"[a](JavaScript:alert(1)) ![b](vbscript:c) [d](data:text/html,e)"_s,
         u"<p>[a](JavaScript:alert(1)) ![b](vbscript:c) [d](data:text/html,e)</p>"_s},
        {"bare addresses", u"見よhttps://a.jp/x_(y)_z, \"https://b.jp\" <https://c.jp> [see https://d.jp](e)"_s,
         u"<p>見よ<a href=\"https://a.jp/x_(y)_z\">https://a.jp/x_(y)_z</a>, &quot;https://b.jp&quot; <a href=\"https://c.jp\">https://c.jp</a> <a href=\"e\">see https://d.jp</a></p>"_s},
        {"text that looks like HTML", u"a < b & c <script>\u0001`<i>`"_s, u"<p>a &lt; b &amp; c &lt;script&gt;<code>&lt;i&gt;</code></p>"_s},
    };
    for (const auto &[name, markdown, html] : rows)
        QTest::newRow(name) << markdown << html;
}

void HtmlRendererTest::renders()
{
    QFETCH(QString, markdown);
    QTEST(HtmlRenderer::body(markdown).remove(u" dir=\"auto\""_s), "html"); // with letters, every block has it
    // Each sample is checked for validity too, so an expected text that is itself wrong HTML can't
    // pass.
    QCOMPARE(faults(markdown), QString());
}

void HtmlRendererTest::footnotesHaveTheNumbersOfTheEditor()
{
    // By order of use, [^4] in the table comes before [^1], then [^5] and [^y], since the last
    // comment is never closed and so is text. 2 and 3 are cited only inside note 1 and follow
    // after those. x is cited just behind a backslash, in a comment and in code, so it gets no
    // number. The first --> is inside a fence and doesn't end the comment, which therefore also
    // hides the definition of gone.
    const QString text = u"a\\[^x]<!-- [^x]\n\n```\n-->\n```\n[^y]\n\n[^gone]: z\n-->\n\n[^1]: 1 [^2]\n\n    [^3]\n\n|b[^4]|\n|-|\n|`[^x]`|\n\n[^1][^gone] `<!--` [^5] <!-- [^y]\n\n"
                         "[^2]: 2\n[^3]: 3\n[^4]: 4\n[^5]: 5\n[^x]: x\n[^y]: y"_s;
    // Note 1 has several paragraphs, so its item begins with a p element. With that removed, each
    // item begins with its text, which here is the note's own name.
    const QString page = HtmlRenderer::body(text).remove(u" dir=\"auto\""_s).remove(u"<p>"_s);
    const DocumentStructure structure(text);
    for (const QString &name : {u"4"_s, u"1"_s, u"5"_s, u"y"_s, u"2"_s, u"3"_s})
        QVERIFY2(page.contains(u"<li id=\"fn-%1\">%2"_s.arg(structure.footnoteNumbers[name]).arg(name)), qPrintable(name + page));
    QVERIFY(!page.contains(u"fn-7"));
}

/// Each text begins on its own side, and the marks around it with the first one.
void HtmlRendererTest::hebrewBeginsAtTheRight()
{
    // The outer list takes its side from its first item, which is Hebrew, while the nested one
    // begins with c and gets auto. What has no letters follows others: 1 in the table takes the
    // side of its column's heading, and the last 6 that of the paragraph before. Code gets no
    // direction.
    const QString html = HtmlRenderer::body(u"# a\n- ב\n  - c\n- 1\n\n> 5\n> ד\n\n```\nה\n```\n\nא | b\n-|-\n1 | 2\n\nו\n\n6"_s);
    QCOMPARE(html, u"<h1 id=\"a\" dir=\"auto\">a</h1>\n"
                    "<ul dir=\"rtl\"><li dir=\"auto\">ב<ul dir=\"auto\"><li dir=\"auto\">c</li></ul></li><li>1</li></ul>\n"
                    "<blockquote dir=\"rtl\">\n<p dir=\"auto\">5<br>\nד</p>\n</blockquote>\n<pre><code>ה</code></pre>\n"
                    "<table><thead><tr><th dir=\"auto\">א</th><th dir=\"auto\">b</th></tr></thead>"
                    "<tbody><tr><td dir=\"rtl\">1</td><td>2</td></tr></tbody></table>\n<p dir=\"auto\">ו</p>\n<p dir=\"rtl\">6</p>"_s);
}

void HtmlRendererTest::isValidForAnyNote()
{
    // Signs that open, close or look like something in Markdown and HTML, and characters that HTML
    // forbids, such as U+0000 and U+FDD0. The string literal knows its length, so the null
    // character doesn't end it.
    static const QStringList pieces = u"*|**|***|_|__|~~|==|`|``|```|~~~|[|]|(|)|](|[[|]]|![|![[||||\\|<|>|\"|'|&|&lt;|#|# |## |- |1. |- [x] |"
                                       "> |> [!tip] |[^a]|[^a]: |:-:|---|\n|\n|\n\n|    |\t| | |a|b|語|https://a.jp|javascript:|<script>|<!--|-->|"
                                       "<!-- vantu-width: 9 -->|x.pdf|a.png|onerror=|\uFDD0\uFDE0|\u0000|\u0085|\U000E0001|👪"_s.split(u'|');
    for (quint32 seed = 0; seed < 3'000; ++seed) {
        // A seed for each note, so that the number in the message is enough to make the same note
        // again.
        QRandomGenerator random(seed);
        QString note;
        for (int count = random.bounded(2, 40); count > 0; --count)
            note += pieces[random.bounded(pieces.size())];
        const QString found = faults(note);
        // The three texts go in with one call, so a % followed by a digit in the note or its HTML
        // isn't taken for a place to fill.
        QVERIFY2(found.isEmpty(), qPrintable(u"seed %1: %2\n%3\n%4"_s.arg(seed).arg(found, note, HtmlRenderer::body(note))));
    }
}

void HtmlRendererTest::staysQuick_data()
{
    QTest::addColumn<QString>("piece");
    // Many of these open something that is never closed, or nest. If each opening searched the
    // rest of the text for its end, 100,000 of them would take about 5 billion steps for a piece
    // of one sign.
    for (const char *piece : {"[", "![", "[[", "[^", ">", "> ", "*a ", "**", "`", "- \n ", "a|\n-|\n", "<!--", "<!-- -->", "<!--\n", "&amp;", "# a\n", "[^a]: \n\n", "|", "https://(", "\\", " ", "  - a\n", "#", "_a"})
        QTest::newRow(piece) << QString::fromUtf8(piece);
}

void HtmlRendererTest::staysQuick()
{
    QFETCH(QString, piece);
    const std::clock_t start = std::clock(); // the processor's time: the machine may be busy
    // The result is dropped: what matters is the time, and that the call returns at all, as
    // 100,000 quote signs in a row mustn't exhaust the stack.
    HtmlRenderer::body(piece.repeated(100'000));
    QVERIFY(std::clock() - start < 10 * CLOCKS_PER_SEC);
}

QTEST_GUILESS_MAIN(HtmlRendererTest)
#include "HtmlRendererTest.moc"
