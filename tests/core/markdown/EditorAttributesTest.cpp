/*
 * Checks how TableGrid widens a range to the tables it touches and how it turns the starts of the
 * column texts into edges.
 */
#include "core/markdown/EditorAttributes.h"

#include <QTest>

using namespace Qt::StringLiterals;
using EditorAttributes::TableGrid;

class EditorAttributesTest : public QObject {
    Q_OBJECT

private slots:
    void aRangeGrowsToItsTable_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<TextRange>("range");
        QTest::addColumn<TextRange>("expanded");
        // The table takes offsets 2 to 16 with its last line feed, although its lines are indented
        // differently and end in different ways.
        const QString table = u"前\n|a|\n |-|\r\n|b|\n後"_s;
        QTest::newRow("caret in a table") << table << TextRange{7, 0} << TextRange{2, 14};
        QTest::newRow("caret beside it") << table << TextRange{1, 0} << TextRange{1, 0};
        // Only the start moves, from 3 to 2; the end at 17 already lies beyond the table and
        // stays.
        QTest::newRow("selection beyond it") << table << TextRange{3, 14} << TextRange{2, 15};
        // The start grows to 0, while the end at 5 lies in the paragraph and doesn't reach for the
        // second table.
        QTest::newRow("selection into a paragraph between tables") << u"|a|\nbcd\n|e|"_s << TextRange{1, 4} << TextRange{0, 5};
        QTest::newRow("table at the start") << u"|a|\n|-|"_s << TextRange{5, 0} << TextRange{0, 7};
        // A caret at the very end of the text isn't taken to be in the table before it.
        QTest::newRow("end of the text") << u"|a|"_s << TextRange{3, 0} << TextRange{3, 0};
    }

    void aRangeGrowsToItsTable()
    {
        QFETCH(QString, text);
        QFETCH(TextRange, range);
        QTEST(TableGrid::expand(range, text), "expanded");
    }

    void edgesStandBeforeTheTexts()
    {
        // Edges lie 12 before the texts, 100 becoming 88, except the first, which stays at 0.
        // Without columns that one edge is left.
        QCOMPARE(TableGrid::fromStarts({0, 100, 250}).edges, (QList<qreal>{0, 88, 238}));
        QCOMPARE(TableGrid::fromStarts({}).edges, QList<qreal>{0});
    }
};

QTEST_GUILESS_MAIN(EditorAttributesTest)
#include "EditorAttributesTest.moc"
