/*
 * Holds the functions that turn notes into plain text, outlines, tags, file names and picture rows
 * to worked examples. Most of them share one table whose two columns are strings, so results of
 * other kinds are first flattened by outlineText, imageText or a lambda. The functions under test
 * therefore run while the rows are built, and textsFromNotes only compares. Front matter, title
 * lines and folded outlines have tests of their own, which mostly compare offsets, ranges and
 * entries directly.
 */
#include "core/markdown/FileNamer.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/ShownText.h"
#include "core/markdown/TemplateText.h"
#include "core/markdown/TitleLine.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

QString outlineText(const QString &note)
{
    QStringList rows;
    // One heading becomes "level title @id", where the id is the offset at which its line starts.
    for (const OutlineItem &item : MarkdownText::outline(note))
        rows.append(u"%1 %2 @%3"_s.arg(item.level).arg(item.title).arg(item.id));
    return rows.join(u", ");
}

QString imageText(const QString &line)
{
    const auto tokens = ImageLine::tokens(line);
    // No result at all is told apart from a list of tokens, and a token without a width of its own
    // shows 0.
    if (!tokens)
        return u"none"_s;
    QStringList rows;
    for (const ImageLine::Token &token : *tokens)
        rows.append(u"%1%2|%3|%4"_s.arg(token.isWiki ? u"wiki "_s : QString(), token.target, token.label).arg(token.manualWidth.value_or(0)));
    return rows.join(u", ");
}

} // namespace

class MarkdownTextTest : public QObject {
    Q_OBJECT

private slots:
    void textsFromNotes_data()
    {
        QTest::addColumn<QString>("got");
        QTest::addColumn<QString>("expected");
        const auto row = [](const char *name, const QString &got, const QString &expected) { QTest::newRow(name) << got << expected; };

        const auto plain = [](const QString &text) { return MarkdownText::plain(text, false); };
        row("plain: markup", plain(u"**Bold** and [site](page.md) ![pic](x.png) [[Page|Alias]] [[Other]]"_s), u"Bold and site pic Alias Other"_s);
        row("plain: inside a word", plain(u"snake_case _it_"_s), u"snake_case it"_s);
        row("plain: emphasis beside letters", plain(u"、*来週*まで 2 * 3 a*b"_s), u"、来週まで 2 * 3 a*b"_s);
        row("plain: closing signs", plain(u"Title ##"_s), u"Title"_s);
        row("plain: width", plain(u"![a](b.png) <!-- vantu-width: 12 --> x"_s), u"a x"_s);
        for (const QString &words : {u"2**10 == 1024"_s, u"if (a == b)"_s, u"f(*args, **kwargs)"_s, u"a == b, c = ~~d"_s, u"x`"_s})
            QTest::addRow("plain: %s", qPrintable(words)) << plain(words) << words;
        row("plain: escaped signs", plain(u"2\\*3\\*4 `\\*`"_s), u"2*3*4 \\*"_s);
        row("plain: embeds", plain(u"see ![[a_b_c.png]] ![[b.png|300]] ![[c|d]]"_s), u"see a_b_c.png b.png d"_s);
        row("plain: over a line end", plain(u"a **b\nc** ~~d"_s), u"a b\nc ~~d"_s);
        // The words go out through ShownText::written and come back through plain, so signs that
        // would otherwise read as marks, like those of [x](y) *z*, must survive both steps.
        for (const QString &words : {u"a==b==c"_s, u"[x](y) *z*"_s, u"![a](b) [[c]]"_s, u"\\*a"_s, u"2**10"_s, u"<https://b.c>"_s})
            QTest::addRow("written: %s", qPrintable(words)) << MarkdownText::plain(ShownText::written(words, false), true) << words;
        row("written: as it is", ShownText::written(u"2**10 == __init__"_s, false), u"2**10 == __init__"_s);
        // With true as the second argument the double underscores stay, while the stars around a
        // still go.
        row("plain: title", MarkdownText::plain(u"__init__ *a*"_s, true), u"__init__ a"_s);

        // The lines before B take 4, 4, 5 and 4 units, hence @17. The sign inside the fence is no
        // heading, and the last heading has no title and is left out.
        row("outline: fence", outlineText(u"# A\n```\n# no\n```\n## B\n## \n"_s), u"1 A @0, 2 B @17"_s);
        // The note defines [^1], so it drops out of the title. Nothing defines [^a-z], which stays
        // as text.
        row("outline: marks of footnotes", outlineText(u"# A[^1]\n## [^a-z]\n\n[^1]: b"_s), u"1 A @0, 2 [^a-z] @8"_s);
        // Were the first line taken for an opening fence, the heading below it would be lost.
        row("outline: code span on a line of its own", outlineText(u"```code```\n# A"_s), u"1 A @11"_s);

        const auto tags = [](const QString &text) { return MarkdownText::tags(text).join(u' '); };
        row("tags: inline list", tags(u"---\ntags: [Work, \"urgent\", #home, 2024, two words]\n---\n"_s), u"Work urgent home"_s);
        // Quotes keep a comma or a bracket from ending the item, and they let 2024 count as a tag,
        // which the row above drops without quotes.
        row("tags: quoted", tags(u"---\ntags: [\"R&D\", 'a,b', \"2024\", c, 'd]']\n---\n"_s), u"R&D a,b 2024 c d]"_s);
        row("tags: list", tags(u"---\ntags:\n  - a\n  - b\nother: x\n---\n"_s), u"a b"_s);
        // Neither the comment line nor the empty one ends the list; the next key does.
        row("tags: comments", tags(u"---\ntags: # why\n  - a # b\n# c\n\n  - d\nx: y\n---\n"_s), u"a d"_s);
        row("tags: list on several lines", tags(u"---\ntags: [a, # why\n  'b',\n  c ]\nx: [y]\n---\n"_s), u"a b c"_s);
        // Both spellings of the letter and both cases make one tag, and the capital of the first
        // is kept.
        row("tags: composed and not", tags(u"#Blo\u0308d #blöd"_s), u"Blöd"_s);
        row("tags: neither references nor labels on two lines nor colours", tags(u"[#no]: a\n[x #no\ny #no](z) #yes\n\n<style>\na { color: #fff; }\n  color: #ffe\n</style>\n#️⃣"_s), u"yes"_s);
        // Repeated tags in another case, bare numbers and code give nothing, and a slash at the
        // end is cut off.
        row("tags: body", tags(u"#Work #work #2024 #a/b/ `#code` ```#x```\n```\n#no\n```\n"_s), u"Work a/b"_s);
        row("tags: neither targets nor wiki links", tags(u"[目次 #yes](#intro) [[#見出し]] [[a|#b]] （#本"_s), u"yes 本"_s);

        row("name: dots and blanks", FileNamer::sanitize(u"  .hidden/name: x  "_s), u"hidden-name- x"_s);
        row("name: never hidden", FileNamer::sanitize(u"... .gitignore の書き方"_s), u"gitignore の書き方"_s);
        // The _s literal knows its length, so the zero character is part of the name and doesn't
        // end it early.
        row("name: what ends one for the system", FileNamer::sanitize(u"a\0b"_s), u"ab"_s);
        row("name: Japanese", FileNamer::sanitize(u"あ"_s.repeated(200)), u"あ"_s.repeated(80));
        // Length counts in UTF-8 bytes. The row above keeps 80 characters of 3 bytes, which is
        // 240. Here one family takes 18 bytes, so 13 make 234 and a fourteenth would make 252; it
        // is dropped whole, not split.
        row("name: whole characters", FileNamer::sanitize(u"👩‍👩‍👧"_s.repeated(30)), u"👩‍👩‍👧"_s.repeated(13));
        // A dash stands for no result: the current name already suits the title.
        const auto wanted = [](const QString &title, const QString &current) {
            return FileNamer::desiredBaseName(u"# "_s + title, current).value_or(u"-"_s);
        };
        row("wanted name: numbered", wanted(u"Plan"_s, u"Plan 2"_s), u"-"_s);
        row("wanted name: as the drive takes it", wanted(u"Was? Ja"_s, u"Was- Ja 2"_s) + wanted(u"Was? Nein"_s, u"Was- Ja"_s), u"-Was? Nein"_s);
        const QString start = u"長い題名の"_s.repeated(7), title = start + start;
        // Three answers in a row. A cut name with a number still suits its title, a title that
        // begins differently wants its own name, and a short name that merely ends in an ellipsis
        // isn't taken for a cut one.
        row("wanted name: cut by the drive", wanted(title, start + u"… 2"_s) + wanted(u"別の"_s + title, start + u"…"_s) + wanted(u"待って…ね"_s, u"待って…"_s),
            u"-別の"_s + title + u"待って…ね"_s);
        row("wanted name: copy", wanted(u"Plan"_s, u"Plan copy"_s), u"Plan"_s);
        row("wanted name: as written", wanted(u"**a**"_s, u"**a**"_s), u"-"_s);

        const auto adding = [](const QString &text) { return TitleLine::adding(text, u" Note "); };
        // The front matter ends without a line end, so one has to be added before the title, and
        // the blanks around the title go.
        row("title: behind front matter", adding(u"---\na: b\n---"_s), u"---\na: b\n---\n# Note"_s);

        row("template", TemplateText::fill(u"{{date}} {{時間}} {{date}} {{Date}}"_s, QDateTime(QDate(2026, 5, 3), QTime(7, 8))), u"2026-05-03 07:08 2026-05-03 {{Date}}"_s);

        row("images: width", imageText(u"![a](x.png) <!-- vantu-width: 320 -->"_s), u"x.png|a|320"_s);
        row("images: row", imageText(u"  ![[pic.png|Pic]]  ![b](y.jpg)  "_s), u"wiki pic.png|Pic|0, y.jpg|b|0"_s);
        row("images: PDF", imageText(u"[doc](My%20file.PDF)"_s), u"My%20file.PDF|doc|0"_s);
        row("images: a percent sign in the name", imageText(u"[doc](100%.pdf)"_s), u"100%.pdf|doc|0"_s);
        // Other text on the line, a PDF on the web and a width with a leading zero each make the
        // whole line ordinary text.
        row("images: text", imageText(u"![a](x.png) text"_s) + imageText(u"[a](https://b.c/d.pdf)"_s) + imageText(u"![a](b) <!-- vantu-width: 0320 -->"_s), u"nonenonenone"_s);
        const auto resized = [](std::optional<int> width) { return ImageLine::resized(u"  ![a](x.png) <!-- vantu-width: 320 -->", width).value(); };
        // No width removes the note, and other widths are held between 1 and 9999, the range that
        // a width note can be read back from. The indent goes too.
        row("images: resized", resized({}) + resized(12000) + resized(0), u"![a](x.png)![a](x.png) <!-- vantu-width: 9999 -->![a](x.png) <!-- vantu-width: 1 -->"_s);
    }

    void textsFromNotes()
    {
        QFETCH(QString, got);
        QFETCH(QString, expected);
        QCOMPARE(got, expected);
    }

    void frontMatterEnds_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<qsizetype>("end");
        // The end lies behind the closing line and its line end: 4 + 9 + 4 = 17. Where there is no
        // front matter, as in the last three rows, it is 0.
        QTest::newRow("key") << u"---\ntitle: A\n---\n# T"_s << qsizetype(17);
        QTest::newRow("dots") << u"---\r\nkey:\r\n  - v\r\n...\r\nx"_s << qsizetype(23);
        QTest::newRow("other programs' blanks and keys") << u"--- \nms:assetid: 1\n---\t\nx"_s << qsizetype(24);
        QTest::newRow("no key") << u"---\n# a\n- b\n---\n"_s << qsizetype(0);
        QTest::newRow("text") << u"---\na: b\nplain text\n---\n"_s << qsizetype(0);
        QTest::newRow("open") << u"---\nkey: v\n"_s << qsizetype(0);
    }

    void frontMatterEnds()
    {
        QFETCH(QString, text);
        QTEST(TitleLine::frontMatterEnd(text), "end");
    }

    void titleLines()
    {
        QCOMPARE(TitleLine::locate(u" \n#\nx", 0), (TitleLine::Location{{2, 1}, {2, 1}}));
        QCOMPARE(TitleLine::locate(u"#  Title  ", 0), (TitleLine::Location{{0, 3}, {0, 10}}));
        for (const QString &text : {u"## x"_s, u"#x"_s, u"\t# x"_s, u""_s})
            QVERIFY(!TitleLine::locate(text, 0));
        QCOMPARE(FileNamer::displayTitle(u"\nMeeting *notes*\n=====\nx", u"a"_s), u"Meeting notes"_s);
        // The line above the signs is a list item and so no heading, which leaves the fallback
        // name.
        QCOMPARE(FileNamer::displayTitle(u"- b\n=====\nx", u"a"_s), u"a"_s);
        QVERIFY(FileNamer::isUntitled(u"Untitled 3") && !FileNamer::isUntitled(u"Untitled "));
    }

    void foldedOutline()
    {
        const QList<OutlineItem> items{{0, 1, u"A"_s, {0, 3}}, {10, 2, u"B"_s, {10, 4}}, {20, 3, u"C"_s, {20, 5}}, {30, 1, u"D"_s, {30, 3}}};
        // Folding A hides B and C, which lie deeper, up to D on A's own level. The flags say
        // whether an entry has something below it and whether it is folded.
        const QList<OutlineEntry> folded{{items[0], true, true}, {items[3], false, false}};
        QCOMPARE(MarkdownText::visibleOutline(items, {0}, {}), folded);
        // With 0 as the third argument all four are visible, although A is still in the folded
        // set.
        QCOMPARE(MarkdownText::visibleOutline(items, {0}, 0).size(), 4);

        // B's line covers 10 to 14, so at 12 it still counts. From 16 on it has passed, and C at
        // 20 takes over if it starts before the end of the view; with an end of 18 it doesn't, and
        // B remains.
        QCOMPARE(MarkdownText::currentHeading(items, 12, 25), 10);
        QCOMPARE(MarkdownText::currentHeading(items, 16, 25), 20);
        QCOMPARE(MarkdownText::currentHeading(items, 16, 18), 10);
        QVERIFY(!MarkdownText::currentHeading({}, 0, 100));
    }
};

QTEST_GUILESS_MAIN(MarkdownTextTest)
#include "MarkdownTextTest.moc"
