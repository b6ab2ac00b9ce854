/*
 * Walks one ColumnLayout through a chain of window widths, with and without the inspector, and
 * compares the columns shown after each step; later steps build on earlier ones.
 */
#include "ui/app/ColumnLayout.h"

#include <QtTest>

class ColumnLayoutTest : public QObject {
    Q_OBJECT
    using Columns = ColumnLayout::Columns;

private slots:
    void columnsComeBackOnlyWhenTheWindowHidThem()
    {
        ColumnLayout layout;
        layout.fit(820, false);
        QCOMPARE(layout.shown(), Columns::All);
        layout.fit(819, false);
        QCOMPARE(layout.shown(), Columns::ListAndEditor);
        layout.fit(820, false);
        QCOMPARE(layout.shown(), Columns::All);

        // The inspector raises the limit by 192: 820 + 192 = 1012, so 1011 is one too narrow.
        layout.fit(1011, true); // the inspector takes its room
        QCOMPARE(layout.shown(), Columns::ListAndEditor);
        layout.fit(1012, true);
        QCOMPARE(layout.shown(), Columns::All);

        layout.fit(820, true);
        QCOMPARE(layout.shown(), Columns::ListAndEditor);
        layout.fit(819, true); // a tile
        QCOMPARE(layout.shown(), Columns::EditorOnly);
        layout.fit(640, false);
        QCOMPARE(layout.shown(), Columns::ListAndEditor);

        // fit() gives back what it hid itself, not what choose() took away, however wide the
        // window gets.
        layout.choose(Columns::ListAndEditor);
        layout.fit(2000, false);
        QCOMPARE(layout.shown(), Columns::ListAndEditor);
    }
};

QTEST_GUILESS_MAIN(ColumnLayoutTest)
#include "ColumnLayoutTest.moc"
