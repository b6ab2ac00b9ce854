/*
 * Drives the find bar of a real editor and checks what it marks, selects and replaces. A Searched
 * opens the editor in a window and types into the bar's two fields, the first for what is wanted
 * and the second for what replaces it. Searching is generous and finds other widths, cases and
 * kana, while replacing only touches what reads as typed and must keep the markup whole. Results
 * are read back from the editor as text, selection and marks.
 */
#include "ui/note-editor/EditorController.h"
#include "ui/writing/FindBar.h"
#include "ui/writing/FindField.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QPushButton>
#include <QScrollBar>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Holds the editor with short ways to its bar and fields. These are looked up anew each time and
// by position, so the tests depend on the order in which the bar creates them.
struct Searched {
    explicit Searched(const QString &text)
        : editor({.text = text})
    {
        area().resize(600, 400);
        area().show();
        // The tests send keys and ask who has the input, which needs an active window.
        QVERIFY(QTest::qWaitForWindowActive(&area()));
        editor.focusEditor();
    }

    QAbstractScrollArea &area() { return *editor.editorScrollView(); }
    FindBar &bar() { return *area().findChild<FindBar *>(); }
    FindField &field(int index) { return *bar().findChildren<FindField *>()[index]; }
    void search(const QString &text)
    {
        // Opens the bar with both fields, so that the second can be filled right after.
        editor.find(FindAction::Replace);
        field(0).clear(); // it may hold the same text from the last search
        field(0).setText(text);
    }
    void replaceAll(const QString &wanted, const QString &text)
    {
        search(wanted);
        field(1).setText(text);
        // The second button replaces all.
        QTest::mouseClick(bar().findChildren<QPushButton *>()[1], Qt::LeftButton);
    }
    QString selected()
    {
        const TextRange range = editor.caretSelection();
        return editor.displayedText().mid(range.location, range.length);
    }
    /// What is marked, in the text's own letters.
    QStringList marked()
    {
        QStringList texts;
        // Asks the layout for its highlights over the whole text, so this is what is really drawn
        // and not what the search reports.
        for (const TextHighlight &mark : editor.textSurface()->flow().highlights({0, editor.textSurface()->text().size()}))
            texts.append(editor.displayedText().mid(mark.range.location, mark.range.length));
        return texts;
    }

    EditorController editor;
};

} // namespace

class FindBarTest : public QObject {
    Q_OBJECT
private slots:
    void findsWhatReadsTheSame()
    {
        Searched note(u"# 題\nＡＢＣ と abc\nカタカナ、ｶﾀｶﾅ、かたかな\n"_s);
        note.search(u"Abc"_s);
        // Wide and small letters are both found, though neither is written as typed. The same goes
        // for half-width kana and hiragana below.
        QCOMPARE(note.marked(), (QStringList{u"ＡＢＣ"_s, u"abc"_s}));
        note.field(0).setText(u"カタカナ"_s);
        QCOMPARE(note.marked(), (QStringList{u"カタカナ"_s, u"ｶﾀｶﾅ"_s, u"かたかな"_s}));
        note.field(0).setText(u"ない"_s);
        QCOMPARE(note.marked(), QStringList());
    }

    void goesAroundAndLeavesTheLastPlaceSelected()
    {
        Searched note(u"# 題\n犬1 猫 犬2 犬3\n"_s);
        // The 犬 are at 4, 9 and 12, and the caret at 7 is before 猫. So the search begins at 9,
        // goes on to 12 and then around to 4.
        note.editor.placeCaretAt(7);
        // Takes one character more than was found, since the number behind it tells which 犬 it is.
        const auto at = [&note] { return note.editor.displayedText().mid(note.editor.caretSelection().location, 2); };
        note.search(u"犬"_s);
        QCOMPARE(at(), u"犬2"_s);
        note.editor.find(FindAction::Next);
        QCOMPARE(at(), u"犬3"_s);
        QTest::keyClick(&note.field(0), Qt::Key_Return);
        QCOMPARE(at(), u"犬1"_s);
        QTest::keyClick(&note.field(0), Qt::Key_Return, Qt::ShiftModifier);
        QCOMPARE(at(), u"犬3"_s);

        QTest::keyClick(&note.field(0), Qt::Key_Escape);
        QVERIFY(!note.bar().isVisibleTo(&note.area()));
        QVERIFY(note.editor.textSurface()->hasInput());
        QCOMPARE(note.selected(), u"犬"_s);
        QVERIFY(note.marked().isEmpty());
        // The bar stays closed, but the last search still counts: from 12 it goes around to the
        // first.
        note.editor.find(FindAction::Next);
        QCOMPARE(at(), u"犬1"_s);
        QVERIFY(!note.bar().isVisibleTo(&note.area()));
    }

    void beginsWithTheSelection()
    {
        Searched note(u"# 題\n猫と犬と猫\n"_s);
        // Offset 4 is the first 猫. It becomes the wanted text and stays selected, and the one at 8
        // is marked as well.
        note.editor.textSurface()->setSelectedRange({4, 1});
        note.editor.find(FindAction::Show);
        QVERIFY(note.bar().isVisibleTo(&note.area()));
        QCOMPARE(note.field(0).text(), u"猫"_s);
        QCOMPARE(note.marked().size(), 2);
        QCOMPARE(note.editor.caretSelection(), (TextRange{4, 1}));
    }

    void opensFoldsAroundThePlace()
    {
        Searched note(u"# 題\n前\n## 節\n隠れた犬\n"_s);
        note.editor.foldAll();
        // Only the second heading folds, and the match is hidden below it.
        QCOMPARE(note.editor.foldedHeadings().size(), 1);
        note.search(u"犬"_s);
        QVERIFY(note.editor.foldedHeadings().isEmpty());
        QCOMPARE(note.selected(), u"犬"_s);
    }

    void replacesOneByOne()
    {
        Searched note(u"# 題\n犬 犬 犬\n"_s);
        note.search(u"犬"_s);
        note.field(1).setText(u"犬犬"_s);
        QTest::keyClick(&note.field(1), Qt::Key_Return);
        QCOMPARE(note.editor.displayedText(), u"# 題\n犬犬 犬 犬\n"_s);
        // The replacement holds the wanted text itself. It takes up 4 and 5, and the search goes
        // on behind it at 7, or it would never get to an end.
        QCOMPARE(note.editor.caretSelection(), (TextRange{7, 1}));
        // Whoever went elsewhere sees the place first.
        note.editor.textSurface()->setSelectedRange({8, 0});
        QTest::keyClick(&note.field(1), Qt::Key_Return);
        QCOMPARE(note.editor.displayedText(), u"# 題\n犬犬 犬 犬\n"_s);
        // The caret was moved to 8, so Return only selects the next match at 9 and leaves the text
        // as it is.
        QCOMPARE(note.editor.caretSelection(), (TextRange{9, 1}));
    }

    void replacesAllInOneStep()
    {
        const QString text = u"# 題\nabc ABC あ‸い **abc**\n"_s;
        Searched note(QString(text).remove(u'‸'));
        note.search(u"abc"_s);
        note.field(1).setText(u"d"_s);
        note.editor.textSurface()->setSelectedRange({text.indexOf(u'‸'), 0});
        QTest::mouseClick(note.bar().findChildren<QPushButton *>()[1], Qt::LeftButton);
        QCOMPARE(note.editor.displayedText(), u"# 題\nd ABC あい **d**\n"_s);
        // The caret was at 13. One "abc" before it became "d", which is 2 shorter, so it belongs
        // at 11. "ABC" is found but stays, as it isn't written as typed.
        QCOMPARE(note.editor.caretSelection(), (TextRange{11, 0}));
        QVERIFY(note.editor.textSurface()->hasInput());
        // One step brings back all replacements.
        note.editor.textSurface()->undo();
        QCOMPARE(note.editor.displayedText(), QString(text).remove(u'‸'));
        QTest::keyClick(note.editor.textSurface(), Qt::Key_Escape);
        QVERIFY(!note.bar().isVisibleTo(&note.area()));
    }

    void replacesNothingThatMarkupDivides()
    {
        const QString text = u"# 題\n[犬](a.md)小屋 犬小屋\n"_s;
        Searched note(text);
        note.search(u"犬小屋"_s);
        // The first match begins inside a link and ends behind it. It is marked, but replacing it
        // would tear the link apart, so Return moves on to the second.
        QCOMPARE(note.marked().size(), 2);
        note.field(1).setText(u"家"_s);
        QTest::keyClick(&note.field(1), Qt::Key_Return);
        QCOMPARE(note.editor.displayedText(), text);
        QCOMPARE(note.selected(), u"犬小屋"_s);
        QTest::mouseClick(note.bar().findChildren<QPushButton *>()[1], Qt::LeftButton);
        QCOMPARE(note.editor.displayedText(), u"# 題\n[犬](a.md)小屋 家\n"_s);
    }

    void replacesWhatShowsInCellsToo()
    {
        Searched note(u"# 題\n[犬](https://a.b/犬) 2\\*3\n\n![犬](犬.png)\n\n| 犬 | b |\n| --- | --- |\n| [x](犬.md) | 犬 |\n"_s);
        note.replaceAll(u"犬"_s, u"a|b"_s);
        // Addresses and the picture stay as they were. In cells the bar gets a backslash, or it
        // would begin another cell.
        const QString replaced = u"# 題\n[a|b](https://a.b/犬) 2\\*3\n\n![犬](犬.png)\n\n| a\\|b | b |\n| --- | --- |\n| [x](犬.md) | a\\|b |\n"_s;
        QCOMPARE(note.editor.displayedText(), replaced);
        // One sign only occurs in the line below the table's head, the other behind a backslash.
        // Both belong to the markup and stay.
        for (const QString &sign : {u"-"_s, u"*"_s}) {
            note.replaceAll(sign, u"x"_s);
            QCOMPARE(note.editor.displayedText(), replaced);
        }
    }

    void whatIsReplacedInALinkLeavesItsAddressHidden()
    {
        Searched note(u"# 題\n[犬](https://a.b/犬) [C:\\犬](犬.md) 犬\n\n| [犬](犬.md) |\n| --- |\n\n```\n[犬](a)\n```\n"_s);
        note.replaceAll(u"犬"_s, u"*]犬"_s);
        note.replaceAll(u"犬"_s, u"[猫]"_s);
        // Inside a link a lone "]" needs a backslash, or the link would end there, while the pair
        // around 猫 needs none. The backslash after "C:" is doubled so that it doesn't take the "*"
        // for itself. Plain text and code get the words as typed.
        QCOMPARE(note.editor.displayedText(),
                 u"# 題\n[*\\][猫]](https://a.b/犬) [C:\\\\*\\][猫]](犬.md) *][猫]\n\n| [*\\][猫]](犬.md) |\n| --- |\n\n```\n[*][猫]](a)\n```\n"_s);
    }

    void cellsStayApartWhenAllIsReplacedInTheirRow()
    {
        Searched note(u"# 題\n| 犬犬 | b |\n| --- | --- |\n| 犬 | 犬犬 |\n| \\犬\\\\犬| 犬1犬 |"_s);
        // The second field stays empty, so each match is simply removed.
        note.search(u"犬"_s);
        QTest::mouseClick(note.bar().findChildren<QPushButton *>()[1], Qt::LeftButton);
        // In the last row the first 犬 stays. Without it three backslashes would stand before the
        // bar, and read in pairs the third would escape it and join the two cells.
        QCOMPARE(note.editor.displayedText(), u"# 題\n|  | b |\n| --- | --- |\n|  |  |\n| \\犬\\\\| 1 |"_s);
    }

    void foldsStayWhereMuchIsReplaced()
    {
        Searched note(u"# 題\n犬\n## a\n犬 犬\n## 犬\n犬\n## c\n犬\n"_s);
        note.editor.foldAll();
        TextSurface &surface = *note.editor.textSurface();
        const auto headings = [&surface] {
            QSet<qsizetype> starts;
            for (qsizetype at = surface.text().indexOf(u"##"_s); at >= 0; at = surface.text().indexOf(u"##"_s, at + 2))
                starts.insert(at);
            return starts;
        };
        QList<TextRange> places;
        // The places are collected in the text before the change and handed over together, so none
        // has to be shifted by hand.
        for (qsizetype at = surface.text().indexOf(u'犬'); at >= 0; at = surface.text().indexOf(u'犬', at + 1))
            places.append({at, 1});
        QCOMPARE(surface.changeTexts(places, u"猫猫"_s), places.size());
        // Each replacement is one longer, so the headings move from 6, 15 and 22 to 7, 18 and 27,
        // and the folds have to move along.
        QCOMPARE(note.editor.foldedHeadings(), headings());
        surface.undo();
        QCOMPARE(surface.text().count(u'犬'), places.size());
        // After the undo a fold may be open, but none may be left where no heading is.
        QVERIFY(headings().contains(note.editor.foldedHeadings()));
    }

    void replacesOnlyWhatReadsAsTyped()
    {
        // The count is compared with what the bar tells about the replacement. A soft hyphen and
        // the two ways to write é make no difference, while case, width and the kind of kana do.
        const struct {
            QString text, wanted, replaced;
            int count;
        } rows[] = {
            {u"ゆきはユキとﾕｷ"_s, u"ゆき"_s, u"雪はユキとﾕｷ"_s, 1},
            {u"Ann, ann, Ａｎｎ, An\u00ADn"_s, u"Ann"_s, u"雪, ann, Ａｎｎ, 雪"_s, 2},
            {u"caf\u00E9 cafe\u0301 cafe"_s, u"cafe\u0301"_s, u"雪 雪 cafe"_s, 2},
            {u"Straße\nß es"_s, u"s"_s, u"Straße\nß e雪"_s, 1}, // the second line is as long when it is folded, with other offsets
            {u"ABC"_s, u"abc"_s, u"ABC"_s, 0},
        };
        for (const auto &row : rows) {
            Searched note(u"# 題\n"_s + row.text);
            note.replaceAll(row.wanted, u"雪"_s);
            QCOMPARE(note.editor.displayedText(), u"# 題\n"_s + row.replaced);
            QCOMPARE(note.field(0).accessibleDescription(), u"置換しました: %1"_s.arg(row.count));
        }
    }

    void theLastSearchGoesOnFromTheCaretOfAnotherNote()
    {
        // This editor is gone at the end of the statement, yet the next one starts with its
        // search.
        Searched(u"犬"_s).search(u"犬"_s);
        Searched note(u"# 題\n犬1 犬2 犬3 犬4\n"_s);
        note.editor.placeCaretAt(8);
        note.editor.find(FindAction::Show);
        QCOMPARE(note.marked().size(), 4);
        // The matches are at 4, 7, 10 and 13. Showing the bar marks them but leaves the caret at
        // 8; only the next step moves it to 10.
        QCOMPARE(note.editor.caretSelection(), (TextRange{8, 0}));
        note.editor.find(FindAction::Next);
        QCOMPARE(note.editor.caretSelection(), (TextRange{10, 1}));
    }

    void aReloadedNoteIsSearchedAnew()
    {
        Searched note(u"# 題\n長い長い長い文\n犬\n"_s);
        note.search(u"犬"_s);
        // The old match was at 12, far behind the end of the new text, so the marks can't be kept.
        note.editor.replaceWholeText(u"# 犬"_s);
        QTRY_COMPARE(note.marked(), QStringList{u"犬"_s});
        note.editor.find(FindAction::Next);
        QCOMPARE(note.editor.caretSelection(), (TextRange{2, 1}));
    }

    void whatIsReadStaysInPlace()
    {
        Searched note(u"# 題\n"_s + u"行\n"_s.repeated(200));
        const auto titleTop = [&] { return note.editor.textSurface()->mapTo(&note.area(), QPoint(0, 48)).y(); };
        const int before = titleTop();
        note.editor.find(FindAction::Show);
        // Opening the bar may move the text by 4 pixels at most and must not cover the title.
        // Closing it has to bring back the exact place.
        QVERIFY(std::abs(titleTop() - before) <= 4);
        QVERIFY(titleTop() >= note.bar().height());
        note.editor.find(FindAction::Hide);
        QCOMPARE(titleTop(), before);
    }

    void whatIsReadStaysInPlaceWhenAllIsReplaced()
    {
        Searched note(u"# 題\n"_s + u"犬\n"_s.repeated(400));
        note.search(u"犬"_s);
        note.field(1).setText(u"あの犬"_s);
        QScrollBar &bar = *note.area().verticalScrollBar();
        // Far away from the selected match near the top. Replacing must not scroll back to it.
        bar.setValue(3000);
        QTest::mouseClick(note.bar().findChildren<QPushButton *>()[1], Qt::LeftButton);
        QTest::qWait(50); // the lines are laid out anew
        QCOMPARE(bar.value(), 3000);
    }
};

QTEST_MAIN(FindBarTest)
#include "FindBarTest.moc"
