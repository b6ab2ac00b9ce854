/*
 * Turns clippings into Markdown through RichTextPaste and compares the result, character for
 * character, with what a note should receive. A clipping is written as its HTML bytes, its plain
 * text and, in one case, its RTF. Each method that ends in _data fills a table, and Qt Test runs
 * the slot of the same name once per row, where QFETCH and QTEST read the columns by name. No
 * result at all means that the plain text is to be pasted; value_or turns that into an empty
 * string, except in leavesPlainText, which looks at the optional itself.
 */
#include "core/interchange/RichTextPaste.h"

#include <QStringEncoder>
#include <QtTest>

using namespace Qt::StringLiterals;

class RichTextPasteTest : public QObject {
    Q_OBJECT

private slots:
    void clippings_data();
    void clippings();
    void leavesPlainText_data();
    void leavesPlainText();
    void encodings_data();
    void encodings();
    void signsStayWhatTheyWere_data();
    void signsStayWhatTheyWere();
    void keepsTheLastLineBreak();
    void keepsPictures();
};

// The rows pass no plain text, so the HTML alone has to yield the expected Markdown. Line breaks
// inside the raw strings belong to the input and the output, so reindenting them changes the test.
void RichTextPasteTest::clippings_data()
{
    QTest::addColumn<QString>("html");
    QTest::addColumn<QString>("markdown");

    // A mark and its note are recognised by links that point at each other: #_ftn1 with the name
    // _ftnref1, and the reverse in the note. The link back and the rule above the list vanish, and
    // the second paragraph of note 1 is indented by four spaces so that it stays part of the note.
    QTest::newRow("footnotes of one word processor")
        << uR"~(<p class=MsoNormal>Since 1910<a style='mso-footnote-id:ftn1' href="#_ftn1" name="_ftnref1" title=""><span class=MsoFootnoteReference><span style='mso-special-character:footnote'>[1]</span></span></a> and 1911.<a href="#_ftn2" name="_ftnref2"><span>[2]</span></a></p>
<div style='mso-element:footnote-list'><hr align=left size=1 width="33%"><div style='mso-element:footnote' id=ftn1><p class=MsoFootnoteText><a href="#_ftnref1" name="_ftn1" title=""><span class=MsoFootnoteReference>[1]</span></a> <i>Rivers</i>, p. 3.</p><p class=MsoFootnoteText>More.</p></div>
<div style='mso-element:footnote' id=ftn2><p class=MsoFootnoteText><a href="#_ftnref2" name="_ftn2">[2]</a> Tolls.</p></div></div>)~"_s
        << u"Since 1910[^1] and 1911.[^2]\n\n[^1]: *Rivers*, p. 3.\n\n    More.\n[^2]: Tolls."_s;
    // Here the number in the note is followed by the text without a space. It has to go along with
    // its link, or the note would read "1Rivers."
    QTest::newRow("footnotes of another")
        << uR"~(<p>Since 1910<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a>.</p>
<div id="sdfootnote1"><p class="sdfootnote"><a class="sdfootnotesym" name="sdfootnote1sym" href="#sdfootnote1anc">1</a>Rivers.</p></div>)~"_s
        << u"Since 1910[^1].\n\n[^1]: Rivers."_s;
    // The links carry a whole file address, so the part behind # has to be enough to pair them.
    // Note 7 becomes 1, both marks cite it although the second has no id, and the notes move
    // behind "After." even though their section stood before it. The list and the last paragraph
    // are indented to remain within the note, and the arrow that leads back is dropped.
    QTest::newRow("footnotes of an exported note")
        << uR"~(<p>Since 1910<sup class="footnote-ref"><a href="file:///a.html#fn-7" id="fnref-7">7</a></sup><sup class="footnote-ref"><a href="file:///a.html#fn-7">7</a></sup></p>
<section class="footnotes"><ol><li id="fn-7"><p>Rivers.</p><ul><li>a</li></ul><p>b <a href="file:///a.html#fnref-7" class="footnote-back">↩︎</a></p></li></ol></section><p>After.</p>)~"_s
        << u"Since 1910[^1][^1]\n\nAfter.\n\n[^1]: Rivers.\n\n    - a\n\n    b"_s;
    // These two links also point at each other, as a mark and its note would, but one of them
    // leads to a heading. They must not become a footnote; they keep their words and lose the
    // addresses, which mean nothing outside the page.
    QTest::newRow("chapters that lead back to the contents")
        << uR"~(<p><b>a</b> <a id="t" href="#c">Chapter one</a></p><h2 id="c">Chapter one</h2><p>b <a href="#t">Contents</a></p>)~"_s
        << u"**a** Chapter one\n\n## Chapter one\n\nb Contents"_s;
    // The cell that spans two columns is filled up with an empty one, so that each row has as many
    // cells as the header. The linked picture is replaced by its alt text as the label of the
    // link, and the list in a cell is joined with spaces because a table row has to stay on one
    // line. The mark [1] stays text, since its note isn't in the clipping. The line break before
    // 寺院 disappears without leaving a space between Japanese characters.
    QTest::newRow("encyclopaedia") << uR"~(<meta http-equiv="content-type" content="text/html; charset=utf-8"><h1 id="firstHeading" class="firstHeading"><span class="mw-page-title-main">金閣寺</span></h1>
<table class="infobox" style="width:22em"><tbody><tr><th colspan="2" style="text-align:center;">鹿苑寺</th></tr><tr><td colspan="2"><a href="https://example.org/wiki/File:K.jpg" class="image"><img alt="舎利殿" src="https://example.org/k.jpg"></a></td></tr>
<tr><th scope="row">所在地</th><td><a href="https://example.org/wiki/%E4%BA%AC%E9%83%BD" title="京都">京都府</a>京都市北区</td></tr>
<tr><th scope="row">宗派</th><td><ul><li>臨済宗</li><li>相国寺派</li></ul></td></tr></tbody></table>
<p><b>鹿苑寺</b>（ろくおんじ）は、<a href="https://example.org/wiki/%E5%8C%97%E5%8C%BA_(%E4%BA%AC%E9%83%BD%E5%B8%82)">北区</a>にある
寺院<sup id="cite_ref-1" class="reference"><a href="https://example.org/wiki/K#cite_note-1">[1]</a></sup>。</p>
<div id="toc" class="toc"><h2>目次</h2><ul><li class="toclevel-1"><a href="#h"><span class="tocnumber">1</span> <span class="toctext">歴史</span></a><ul><li><a href="#i">1.1 創建</a></li></ul></li></ul></div>
<h2><span class="mw-headline" id="h">歴史</span></h2><dl><dd>本項では<i>沿革</i>を述べる。</dd></dl><blockquote><p>美しい。</p><p>そして静か。</p></blockquote>
<ol><li>創建</li><li>焼失</li></ol>)~"_s
                                   << uR"~(# 金閣寺

| 鹿苑寺 |  |
| --- | --- |
| [舎利殿](https://example.org/wiki/File:K.jpg) |  |
| 所在地 | [京都府](https://example.org/wiki/%E4%BA%AC%E9%83%BD)京都市北区 |
| 宗派 | 臨済宗 相国寺派 |

**鹿苑寺**（ろくおんじ）は、[北区](https://example.org/wiki/%E5%8C%97%E5%8C%BA_(%E4%BA%AC%E9%83%BD%E5%B8%82))にある寺院[1]。

## 目次

- 1 歴史
	- 1.1 創建

## 歴史

本項では*沿革*を述べる。

> 美しい。
>
> そして静か。

1. 創建
2. 焼失)~"_s;

    // List items arrive as paragraphs here: the sign in the ignored span tells bullets from
    // numbers, and level2 in the style gives one tab of indentation. Conditional comments, styles
    // and the paragraph that holds just a no-break space leave nothing behind. The nested tables
    // have a single cell and serve layout, so their text comes out as lines and not as a table.
    // The empty div in the quotation becomes its empty line.
    QTest::newRow("mail") << uR"~(<html><head><!--[if gte mso 9]><xml><o:AllowPNG/></xml><![endif]--><style><!-- p.MsoNormal {margin:0} --></style></head><body lang=JA>
<div class=WordSection1><p class=MsoNormal><span lang=EN-US style='font-size:10.5pt'>Hello,<o:p></o:p></span></p><p class=MsoNormal><span lang=EN-US><o:p>&nbsp;</o:p></span></p>
<p class=MsoListParagraph style='margin-left:18.0pt;text-indent:-18.0pt;mso-list:l0 level1 lfo1'><![if !supportLists]><span style='mso-list:Ignore'>·<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp; </span></span><![endif]>the <b>first</b> point</p>
<p class=MsoListParagraph style='mso-list:l0 level2 lfo1'><![if !supportLists]><span style='mso-list:Ignore'>1.<span>&nbsp; </span></span><![endif]>within it</p></div>
<div style="border:none"><table border=0><tr><td width=600><table><tr><td><p>A. Person<br>Room 1</p></td></tr></table></td></tr></table></div>
<blockquote type="cite"><div dir="ltr">Shall we?<div><br></div><div>Yours</div></div></blockquote></body></html>)~"_s
                          << uR"~(Hello,

- the **first** point
	1. within it

A. Person
Room 1

> Shall we?
>
> Yours)~"_s;

    // Bold is dropped in the header row, as a header stands out by itself. A break inside a cell
    // becomes a space, a cell with nothing but a break becomes empty, and the sign in 3|4 is
    // escaped because it would otherwise begin another cell.
    QTest::newRow("spreadsheet") << uR"~(<!DOCTYPE html><html><head><meta http-equiv="content-type" content="text/html; charset=utf-8"/><title></title><style type="text/css">body,div,table { font-size:x-small }</style></head>
<body><table cellspacing="0" border="0"><colgroup width="85"></colgroup><colgroup width="85"></colgroup>
<tr><td height="17" align="left"><b>品名</b></td><td align="left"><b>数</b></td></tr>
<tr><td height="17" align="left">りんご<br>青森</td><td align="right" sdval="3" sdnum="1041;">3</td></tr>
<tr><td height="17" align="left"><br></td><td align="right" sdval="3">3|4</td></tr></table></body></html>)~"_s
                                 << uR"~(| 品名 | 数 |
| --- | --- |
| りんご 青森 | 3 |
|  | 3\|4 |)~"_s;

    // The b element around everything has a normal weight, so the style has to win over the tag;
    // otherwise the whole text would be bold. In turn, a span counts as bold from its weight of
    // 700 alone. The inner list stands directly in the outer one and not in an item, yet it
    // belongs to the item before it, and the numbering goes on with 2.
    QTest::newRow("text document") << uR"~(<b style="font-weight:normal;" id="docs-internal-guid-1"><h1 dir="ltr" style="line-height:1.38"><span style="font-size:20pt;font-weight:400">計画</span></h1>
<p dir="ltr"><span style="font-weight:700;font-style:normal">太字</span><span style="font-weight:400">と</span><span style="font-weight:400;font-style:italic">斜体</span></p><br>
<ol><li dir="ltr" aria-level="1"><p dir="ltr" role="presentation"><span>一つ目</span></p></li><ul><li dir="ltr"><p dir="ltr"><span>その中</span></p></li></ul><li><p><span>二つ目</span></p></li></ol></b>)~"_s
                                   << uR"~(# 計画

**太字**と*斜体*

1. 一つ目
	- その中
2. 二つ目)~"_s;
}

void RichTextPasteTest::clippings()
{
    QFETCH(QString, html);
    QTEST(RichTextPaste::markdown({html.toUtf8(), {}}).value_or(QString()), "markdown");
}

void RichTextPasteTest::leavesPlainText_data()
{
    QTest::addColumn<QString>("html");
    QTest::addColumn<QString>("plainText");
    // The plain text already holds Markdown of its own, and converting the page would escape or
    // double its signs.
    QTest::newRow("already Markdown") << u"<p>すでに <b>**</b>"_s << u"すでに **Markdown** です"_s;
    // Colours and a font are no formatting that Markdown could express, so nothing would be gained
    // over the plain text.
    QTest::newRow("colours only") << u"<div style='font-family:monospace;color:red'><div>int a;</div><div>int b;</div></div>"_s << u"int a;\nint b;"_s;
    QTest::newRow("one cell") << u"<table><tr><td>a</td></tr></table>"_s << u"a"_s;
    QTest::newRow("nothing") << QString() << u"a"_s;
}

void RichTextPasteTest::leavesPlainText()
{
    QFETCH(QString, html);
    QFETCH(QString, plainText);
    // Compares with an optional without value, so a result that is present but empty fails here,
    // while value_or in the other tests would hide the difference.
    QCOMPARE(RichTextPaste::markdown({html.toUtf8(), plainText}), std::optional<QString>());
}

void RichTextPasteTest::encodings_data()
{
    QTest::addColumn<QByteArray>("html");
    // The circled digit and the wide tildes are characters on which variants of Shift JIS differ,
    // so a decoder with another table shows up at the end of the text.
    const QString html = u"<html><head>%1</head><b>表計算ソフト</b>の使い方<br>～①～"_s;
    // The placeholder in the head takes the declaration. Passing an empty one leaves a page that
    // doesn't say how it is encoded, and the bytes themselves have to tell.
    const auto encoded = [&html](const char *encoding, const QString &head) { return QByteArray(QStringEncoder(encoding)(html.arg(head))); };
    QTest::newRow("Shift JIS") << encoded("Shift_JIS", u"<meta http-equiv='Content-Type' content='text/html; charset=Shift_JIS'>"_s);
    QTest::newRow("Shift JIS, not declared") << encoded("Shift_JIS", {});
    // The declaration is wrong on purpose: bytes that read as UTF-8 count for more than what the
    // page says about itself.
    QTest::newRow("UTF-8, declared as Shift JIS") << encoded("UTF-8", u"<meta charset=Shift_JIS>"_s);
    QTest::newRow("UTF-16") << encoded("UTF-16LE", {});
    // The encoder writes no byte order mark by default, so FF FE, the one for little-endian text,
    // is put in front by hand.
    QTest::newRow("UTF-16 with a mark") << "\xff\xfe" + encoded("UTF-16LE", {});
}

void RichTextPasteTest::encodings()
{
    QFETCH(QByteArray, html);
    QCOMPARE(RichTextPaste::markdown({html, {}}).value_or(QString()), u"**表計算ソフト**の使い方\n～①～"_s);
}

void RichTextPasteTest::signsStayWhatTheyWere_data()
{
    QTest::addColumn<QString>("html");
    QTest::addColumn<QString>("plainText");
    QTest::addColumn<QString>("pasted"); // empty for the plain text
    // The stars in 5*3 and 6*7 would pair up and set the words between them in italics. Escaping
    // the first of a pair is enough, so the second stays as it is; the same goes for the two == on
    // neighbouring lines. The line breaks follow the plain text, with one between the last two
    // lines where the page has separate paragraphs.
    QTest::newRow("without any formatting") << u"<p>Preis 5*3 und 6*7</p><p>x==1</p><p>y==2</p>"_s << u"Preis 5*3 und 6*7\n\nx==1\ny==2"_s << u"Preis 5\\*3 und 6*7\n\nx\\==1\ny==2"_s;
    // The backslash of the path is doubled, as it would otherwise escape the underscore behind it
    // and vanish.
    QTest::newRow("beside bold text") << u"<b>Neu:</b> __neu__.xlsx, <b>5*3</b> und 6*7 in C:\\_a"_s << u"Neu: __neu__.xlsx, 5*3 und 6*7 in C:\\_a"_s
                                      << u"**Neu:** \\__neu__.xlsx, **5\\*3** und 6*7 in C:\\\\_a"_s;
    // Stars with spaces on both sides and underscores within a word can't open emphasis, so
    // nothing needs escaping and the plain text is taken.
    QTest::newRow("that mean nothing here") << u"<p>5 * 3 * 2, a_b_c</p>"_s << u"5 * 3 * 2, a_b_c"_s << QString();
    QTest::newRow("that begin lines, and addresses") << u"<p>- a</p><p># b</p><p>https://example.com/_c_/*d*</p>"_s << u"- a\n# b\nhttps://example.com/_c_/*d*"_s << QString();
    // A monospaced font marks the text as code, whose stars have to arrive unescaped. The generic
    // family stands second, behind a quoted name.
    QTest::newRow("code") << u"<div style=\"font-family: 'Droid Sans Mono', monospace\"><div>int *a, *b;</div></div>"_s << u"int *a, *b;"_s << QString();
    // Without plain text there is nothing to fall back on, so the page is converted even though it
    // has no formatting.
    QTest::newRow("of text that is offered as a page only") << u"<p>a 5*3*2</p>"_s << QString() << u"a 5\\*3*2"_s;
}

void RichTextPasteTest::signsStayWhatTheyWere()
{
    QFETCH(QString, html);
    QFETCH(QString, plainText);
    QTEST(RichTextPaste::markdown({html.toUtf8(), plainText}).value_or(QString()), "pasted");
}

void RichTextPasteTest::keepsTheLastLineBreak()
{
    // The page doesn't end in a line break but the plain text does, and the converted text takes
    // that over.
    QCOMPARE(RichTextPaste::markdown({"<b>a</b>", u"a\n"_s}).value_or(QString()), u"**a**\n"_s);
}

void RichTextPasteTest::keepsPictures()
{
    // The 200 bytes are no real picture, so the type has to come from the address. The brackets in
    // the alt text would end the label of the Markdown picture early and are expected as wide
    // ones.
    const QString picture = u"<img alt='図[1]' src='data:image/png;base64,"_s + QByteArray(200, 'x').toBase64() + u"'>"_s;
    // None of these may reach the keeper. The local file leaves its alt text c, the remote one
    // without alt text becomes a link named after its file, d.png without the query, and the emoji
    // remains as a character. The picture of width 1 and the tiny inline one disappear.
    const QString html = u"<p>a "_s + picture + picture + u"</p><p>b<img alt='c' src='file:///etc/passwd'><img src='https://example.com/d.png?e'>"
                         "<img alt='😀' src='https://example.com/f'><img width=1 src='https://example.com/g'><img src='data:image/gif;base64,R0lGOD'></p>"_s;
    QStringList kept;
    // Plays the part of the store: it notes the extension it is offered and answers with the name
    // to be written into the text. All calls in this test share the list, so the order of the
    // checks on it matters.
    const auto keep = [&kept](const ImportedFile &file) -> std::optional<QString> {
        kept.append(file.extension());
        return u"x.png"_s;
    };
    const Clipping clipping{html.toUtf8(), {}};
    QCOMPARE(RichTextPaste::pictures(clipping.html), RichTextPaste::Pictures::Beside);
    QCOMPARE(RichTextPaste::markdown(clipping, keep).value_or(QString()), u"a\n![図［1］](x.png)\n![図［1］](x.png)\n\nbc[d.png](https://example.com/d.png?e)😀"_s);
    // The picture occurs twice in the page and twice in the text but is handed over once.
    QCOMPARE(kept, QStringList(u"png"_s));

    // Pictures without alt text are named after their file, with %20 read as a space. The one of
    // width 16 is dropped. The two in the first link are the same picture, once without a scheme,
    // and give one label; in the second link the text L makes the picture's name needless.
    const QByteArray nameless = "<p>a <img src='file:///tmp/my%20plan.svg'><img width=16 src='file:///tmp/b.png'></p><p><a href='https://example.com/File:K'>"
                                "<img src='//example.com/k.jpg' width=250><img src='https://example.com/k.jpg' width=250></a>"
                                "<a href='https://example.com/l'><img src='https://example.com/l.jpg'>L</a></p>";
    QCOMPARE(RichTextPaste::markdown({nameless, {}}, keep).value_or(QString()),
             u"a my plan.svg\n\n[k.jpg](https://example.com/File:K)[L](https://example.com/l)"_s);

    // The page refers to a local file, so the bytes have to come from the RTF. Its reader must
    // pass over the nested groups and the digits of the control words, such as the 9 in picw9, and
    // collect just the hex digits of the picture. The metafile that follows is the same picture
    // for other readers. The extension jpg proves that jpegblip was read and not the name a.png.
    const QByteArray rtf = R"({\rtf a {\*\shppict{\pict{\*\picprop{x}}\picw9\jpegblip\bliptag-1 {\*\blipuid 00}
)" + QByteArray(200, 'x').toHex() + R"(}}{\nonshppict{\pict\wmetafile8 00}}})";
    QCOMPARE(RichTextPaste::markdown({"<p>a <img src=\"file:///tmp/a.png\"></p>", {}, rtf}, keep).value_or(QString()), u"a\n![](x.png)"_s);
    QCOMPARE(kept.last(), u"jpg"_s);
}

// Runs without a GUI application. The include below is needed because moc has to process a
// Q_OBJECT class that is declared in a source file.
QTEST_GUILESS_MAIN(RichTextPasteTest)
#include "RichTextPasteTest.moc"
