/*
 * Follows a note from raw bytes to the title, snippet, open tasks and attachments that are read
 * from it. The first tests decode bytes, then encode the text again to see that line ends and the
 * byte order mark survive. The later ones start from text that is already decoded and hand it to
 * the summary or to the search for attachment names. Most of the cases are rows of a data
 * function, which Qt Test runs one by one through the slot of the same name without "_data".
 */
#include "core/notes/AttachmentRef.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NoteSummary.h"

#include <QtTest>

using namespace Qt::StringLiterals;

/// From bytes to what a list says about a note.
class NoteReadingTest : public QObject {
    Q_OBJECT

private slots:
    void decode_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::addColumn<QString>("text");
        QTest::newRow("line ends") << QByteArray("a\r\nb\rc\n\r\n\n") << u"a\nb\nc\n\n\n"_s;
        QTest::newRow("EUC-JP") << QByteArray("\xA4\xB3\xA4\xF3\xA4\xCB\xA4\xC1\xA4\xCF") << u"こんにちは"_s;
        QTest::newRow("ISO-2022-JP") << QByteArray("\x1B$B$3$s$K$A$O\x1B(B") << u"こんにちは"_s;
        // The length is given because the bytes hold a zero, at which the constructor would
        // otherwise stop.
        QTest::newRow("UTF-16") << QByteArray("\xFE\xFF\x98\x4C\x00\n", 6) << u"題\n"_s;
        QTest::newRow("empty") << QByteArray("") << u""_s;
    }
    void decode()
    {
        QFETCH(QByteArray, bytes);
        QFETCH(QString, text);
        const auto decoded = NoteEncoding::decode(bytes);
        // A null text in a row would mean that the bytes can't be decoded. The "empty" row has a
        // text that is empty but not null, so no bytes at all must still decode to a value.
        QCOMPARE(decoded.has_value(), !text.isNull());
        QCOMPARE(decoded.value_or(QString()), text);
    }

    /// Whoever keeps notes in git, or on Windows, sees the lines that were changed, and no others.
    void writesAsItWasFound()
    {
        // Adds a line break to the text and encodes it without the old bytes, so one kind of line
        // end has to serve for the whole file.
        const auto written = [](const QByteArray &bytes) {
            const auto note = NoteEncoding::read(bytes);
            return note->encoding.encode(note->text + u'\n');
        };
        // The literal is split after the mark, or the "a" would be read as one more hex digit.
        QCOMPARE(written("\xEF\xBB\xBF" "a\r\nb\r\n"), "\xEF\xBB\xBF" "a\r\nb\r\n\r\n");
        QCOMPARE(written("a\rb\r"), "a\rb\r\r");
        // One CRLF against two LF: the more frequent kind wins and is used for every line. The
        // next check has two against one the other way round.
        QCOMPARE(written("a\r\nb\nc\n"), "a\nb\nc\n\n");
        QCOMPARE(written("a\r\nb\r\nc\n"), "a\r\nb\r\nc\r\n\r\n");
        // Shift JIS goes in and UTF-8 comes out, but the CRLF is kept.
        QCOMPARE(written("\x82\xA0\r\n"), "あ\r\n\r\n");
    }

    void aLetterChangesNoLineEnd()
    {
        const QByteArray mixed = "a\r\nb\nc\n";
        const auto changed = [&mixed](const QString &line, const QString &now) {
            const auto note = NoteEncoding::read(mixed);
            // With the old bytes at hand, each line that is still there keeps its own end. The
            // text is copied first because replace() changes the string it is called on.
            return note->encoding.encode(QString(note->text).replace(line, now), mixed);
        };
        QCOMPARE(changed(u"a"_s, u"ax"_s), "ax\r\nb\nc\n");
        // The "a" keeps its CRLF, and the new line "x" gets LF, which is the more frequent end in
        // this text.
        QCOMPARE(changed(u"a"_s, u"a\nx"_s), "a\r\nx\nb\nc\n");
        // Joining the lines removes the CRLF between them, so "ab" ends as "b" did.
        QCOMPARE(changed(u"a\nb"_s, u"ab"_s), "ab\nc\n");
    }

    void knowsWhatItOnlyGuesses()
    {
        const auto isGuess = [](const QByteArray &bytes) { return NoteEncoding::read(bytes)->encoding.isGuess; };
        QVERIFY(isGuess("Za\xBF\xF3\xB3\xE6"));                 // Polish, taken for a Western text
        QVERIFY(isGuess("\xC4\xC5\xCD\xDC"));                   // Russian, which looks like half-width kana
        QVERIFY(!isGuess("\x83\x81\x83\x82") && !isGuess("é")); // "メモ" in Shift JIS, and UTF-8
    }

    void summary_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("snippet");
        QTest::addColumn<QString>("tasks");
        // The ticked task stays in the snippet but is neither counted nor listed among the open
        // ones.
        QTest::newRow("tasks") << u"# Plan\n\n- [ ] buy milk\n- [x] call\n- [ ] write"_s << u"Plan"_s << u"buy milk call write"_s
                               << u"未完了 2件・buy milk ・ write"_s;
        QTest::newRow("level 2 is no title") << u"## 節\n文"_s << u"名前"_s << u"節 文"_s << QString();
        QTest::newRow("empty title") << u"# \n\n本文"_s << u"名前"_s << u"本文"_s << QString();
        // A first line that only repeats the file name is left out of the snippet, where it would
        // say the title twice.
        QTest::newRow("file name as first line") << u"名前\n本文"_s << u"名前"_s << u"本文"_s << QString();
        QTest::newRow("markup") << u"---\ntags: a\n---\n#tag だけ\n> [!note]+ 注\n1. 一[^1]\n![](a.png)\n---\n**太**字"_s << u"名前"_s
                                << u"だけ 注 一 太字"_s << QString();
        // The escaped pipe is text and stays, while the pipes between cells turn into two blanks.
        QTest::newRow("quotes and cells") << u"> 一\n>\n> > 二\n>- 三\n\n| a\\|b | c |"_s << u"名前"_s << u"一 二 三 a|b  c"_s << QString();
        QTest::newRow("columns") << u"```\nName      Type\n```"_s << u"名前"_s << u"Name  Type"_s << QString();
        QTest::newRow("task in code") << u"```\n- [ ] x\n```"_s << u"名前"_s << u"x"_s << QString();
        // Three backticks that close on their own line open no block, so "a" is a task. A fence of
        // four isn't closed by three, so "x" and "y" are code. The indented fence is never closed
        // but ends with its list item, so "z" is code and "c" is a task again.
        QTest::newRow("tasks below code in a line, and between fences") << u"```npm i```\n- [ ] a\n````\n```\n- [ ] x\n```\n- [ ] y\n````\n- b\n\t```\n\t- [ ] z\n- [ ] c"_s
                                                                        << u"名前"_s << u"npm i a x y b z c"_s << u"未完了 2件・a ・ c"_s;
        QTest::newRow("a picture that leads somewhere") << u"[![Ask](b.svg)](https://a.jp) [[B]: c](https://b.jp)"_s << u"名前"_s << u"Ask [B]: c"_s << QString();
        // Only "#t" and "#u" are tags and vanish. The link to a heading keeps its sign, and so
        // does the line of code.
        QTest::newRow("signs that begin no tag") << u"[M](#m) [[#P]] #t [c #u](d.md)\n```\n#include <x>\n```"_s << u"名前"_s << u"M #P  c #include <x>"_s << QString();
        QTest::newRow("task without text") << u"- [ ]"_s << u"名前"_s << QString() << u"未完了 1件"_s;
        QTest::newRow("long") << QString(300, u'あ') << u"名前"_s << QString(160, u'あ') << QString();
        // The title is cut at 500 characters, and the rest of the heading doesn't spill over into
        // the snippet.
        QTest::newRow("a title that is a whole text") << u"# "_s + QString(3000, u'あ') << QString(500, u'あ') << QString() << QString();
    }
    void summary()
    {
        QFETCH(QString, text);
        const NoteSummary note = NoteSummary::make(u"/w/仕事/名前.md"_s, text, {}, {}, u"/w"_s);
        QTEST(note->title, "title");
        // Converted because QTEST looks the column up by the type of the value it gets, and the
        // column holds a QString.
        QTEST(QString(note->snippet), "snippet");
        QTEST(QString(note->taskSnippet), "tasks");
        QCOMPARE(note->relativePath(), u"仕事/名前.md"_s);
        QCOMPARE(note->folder, u"仕事"_s);
    }

    void renamedNoteIsAnotherRow()
    {
        const auto note = [](const QString &path) { return NoteSummary::make(path, u"# 題"_s, {}, {}, u"/w"_s); };
        QVERIFY(note(u"/w/a.md"_s) == note(u"/w/a.md"_s));
        QVERIFY(!(note(u"/w/a.md"_s) == note(u"/w/b.md"_s)));
        // The heading is just "題", yet the longer file name becomes the title, so that two
        // versions of one note can be told apart in a list.
        QCOMPARE(note(u"/w/題（この Mac の変更）.md"_s)->title, u"題（この Mac の変更）"_s);
        QCOMPARE(note(u"/w/題（iPhoneで書いた版）.md"_s)->title, u"題（iPhoneで書いた版）"_s);
        QCOMPARE(note(u"/w/題（iPhoneて\u3099書いた版）.md"_s)->title, u"題（iPhoneて\u3099書いた版）"_s);
        // The file name has "-" where the heading has ":" and "?", and the two must still be
        // recognised as the same title.
        const auto question = NoteSummary::make(u"/w/朝- なぜ-（この Mac の変更）.md"_s, u"# 朝: なぜ?"_s, {}, {}, u"/w"_s);
        QCOMPARE(question->title, u"朝- なぜ-（この Mac の変更）"_s);
    }

    void attachments_data()
    {
        using Kind = AttachmentRef::Kind;
        QTest::addColumn<QString>("text");
        QTest::addColumn<std::optional<AttachmentRef>>("first");
        QTest::addColumn<QStringList>("names");
        const std::optional<AttachmentRef> none;
        QTest::newRow("none") << u"[[メモ]] [[2.0]] [x](y.md) [z](https://e.com/a.png) [^1]: a.png"_s << none << QStringList();
        // The first attachment is taken from the body, so the banner in the front matter is listed
        // among the names but isn't the first.
        QTest::newRow("all ways to name a file") << u"---\nbanner: img/a.jpg\n---\n![](<b c.jpg> \"x\") <img alt='' src=\"d.jpg\"> [[e.png]] [![](f.png)](g.zip)\n[p]: h.pdf"_s
                                                 << std::optional(AttachmentRef{Kind::Image, u"b c.jpg"_s}) << QStringList{u"a.jpg"_s, u"b c.jpg"_s, u"d.jpg"_s, u"e.png"_s, u"f.png"_s, u"g.zip"_s, u"h.pdf"_s};
        // The first reference stays as it was written, with folder, capitals and percent signs.
        // Names are reduced to a decoded file name in small letters, and the width after the pipe
        // is dropped.
        QTest::newRow("encoded") << u"![](a/My%20Photo.PNG) ![[x.png|200]]"_s << std::optional(AttachmentRef{Kind::Image, u"a/My%20Photo.PNG"_s})
                                 << QStringList{u"my photo.png"_s, u"x.png"_s};
        // A web picture in first place leaves no first attachment at all; the local one behind it
        // doesn't move up, though it is still named.
        QTest::newRow("web image first") << u"![](https://e.com/a.png) ![](b.png)"_s << none << QStringList{u"b.png"_s};
        // The two code points of "が" are composed into one in the names, but left alone in the
        // reference.
        QTest::newRow("decomposed") << u"[](か\u3099.pdf)"_s << std::optional(AttachmentRef{Kind::File, u"か\u3099.pdf"_s}) << QStringList{u"が.pdf"_s};
        QTest::newRow("recording") << u"[声](a.M4A)"_s << std::optional(AttachmentRef{Kind::File, u"a.M4A"_s}) << QStringList{u"a.m4a"_s};
    }
    void attachments()
    {
        QFETCH(QString, text);
        QTEST(AttachmentRef::first(text), "first");
        QTEST(AttachmentRef::names(text), "names");
    }
};

QTEST_GUILESS_MAIN(NoteReadingTest)
#include "NoteReadingTest.moc"
