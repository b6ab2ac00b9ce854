/*
 * Lays out a note with a Markdown table in an editor of 400 by 500 and checks where the carets of
 * its cells stand. A manner function chooses how tables are shown, the controller makes the
 * surface, and the surface's flow is asked for places, with offsets looked up in the note's text.
 * Columns are checked for tabs and for cells, wrapping and moving within a cell for cells alone.
 */
#include "ui/note-editor/EditorController.h"
#include "ui/writing/MarkdownSurface.h"

#include <QAbstractScrollArea>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Each mode has a static of its own, made on the first call, so the returned reference stays valid
// while editors use it.
template<TableMode mode> const EditorManner &showing()
{
    static const EditorManner manner = [] {
        EditorManner manner = EditorManner::next();
        manner.tables = mode;
        return manner;
    }();
    return manner;
}

// The backslash keeps the bar behind it inside the first cell, so this row has two cells like the
// others.
const QString sample = u"# 題\n\n| あ | b |\n| - | - |\n| c\\|d | 長い文がここに入っていて、列の幅では足りないので折り返すはずの文 |\n| e | f |\n\n下"_s;

} // namespace

class TableLinesTest : public QObject {
    Q_OBJECT
private slots:
    void columnsStandBelowEachOther_data()
    {
        QTest::addColumn<EditorController::Manner>("manner");
        QTest::newRow("tabs") << EditorController::Manner(showing<TableMode::Tabs>);
        QTest::newRow("cells") << EditorController::Manner(showing<TableMode::Cells>);
    }
    void columnsStandBelowEachOther()
    {
        QFETCH(EditorController::Manner, manner);
        EditorController editor({.text = sample}, manner);
        editor.editorScrollView()->resize(400, 500);
        editor.editorScrollView()->show();
        TextSurface &note = *editor.textSurface();
        const auto rect = [&note](const QString &text) { return note.flow().caretRect({note.text().indexOf(text)}); };
        const auto tops = [&](const QString &left, const QString &right) { return rect(left).top() == rect(right).top(); };
        QVERIFY(rect(u"b"_s).x() > rect(u"あ"_s).x());
        QCOMPARE(rect(u"c\\"_s).x(), rect(u"あ"_s).x());
        QCOMPARE(rect(u"長い"_s).x(), rect(u"b"_s).x());
        QVERIFY(tops(u"あ"_s, u"b"_s) && tops(u"c\\"_s, u"長い"_s) && tops(u"e"_s, u"f"_s));

        // Where one cell grows, the others of its column move along.
        note.changeText({note.text().indexOf(u"e"_s), 0}, u"eeeeee"_s);
        QCOMPARE(rect(u"b"_s).x(), rect(u"f"_s).x());
        QCOMPARE(rect(u"長い"_s).x(), rect(u"f"_s).x());
    }

    void textWrapsInItsCell()
    {
        EditorController editor({.text = sample}, showing<TableMode::Cells>);
        editor.editorScrollView()->resize(400, 500);
        editor.editorScrollView()->show();
        TextSurface &note = *editor.textSurface();
        const qsizetype start = note.text().indexOf(u"長い"_s), end = note.text().indexOf(u"の文 |"_s);
        const QRectF first = note.flow().caretRect({start}), last = note.flow().caretRect({end});
        QVERIFY(last.top() > first.top() && last.x() >= first.x());
        QCOMPARE(note.flow().caretAt(last.center()).offset, end);
        // The column's left edge, at the height of the last line, leads to where that line begins.
        QCOMPARE(note.flow().caretAt({first.x(), last.center().y()}).offset, note.flow().visualLine({end}).location);
        // 25 to the left lies the first cell, whose nearest place is behind its "d".
        QCOMPARE(note.flow().caretAt({first.x() - 25, first.center().y()}).offset, note.text().indexOf(u"d |"_s) + 1);
        // From the last line of the long cell, one line down is the next row in the same column:
        // "f", not "e".
        note.setSelectedRange({note.flow().visualLine({end}).location, 0});
        note.moveCaret({Motion::Line, Motion::Forward});
        QCOMPARE(note.selectedRange().location, note.text().indexOf(u"f |"_s));
    }
};

QTEST_MAIN(TableLinesTest)
#include "TableLinesTest.moc"
