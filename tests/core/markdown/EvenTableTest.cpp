/*
 * Checks that a change to an evenly laid out table rewrites just the lines concerned, and that no
 * text is offered when the layout can't be kept.
 */
#include "core/markdown/EvenTable.h"

#include <QTest>

using namespace Qt::StringLiterals;

class EvenTableTest : public QObject {
    Q_OBJECT

private slots:
    void onlyChangedLinesChange()
    {
        const QString head = u"|  Name  | 値 |\n| ------ | -- |\n"_s, rows = u"| a      |  1 |\n| b      |  2 |"_s;
        // The source must parse, as the result is dereferenced unchecked. "anew" stands for an
        // empty answer.
        const auto changed = [&](const QString &source, auto change) {
            MarkdownTable table = *MarkdownTable::parse(source);
            change(table);
            return EvenTable::changed(source, table).value_or(u"anew"_s);
        };
        // Row 0 is the head and the delimiter line isn't counted, so row 2 is b. 漢字 is four
        // columns wide and gets three spaces where b had six.
        QCOMPARE(changed(head + rows, [](auto &table) { table.rows[2][0] = u"漢字"_s; }), head + u"| a      |  1 |\n| 漢字   |  2 |"_s);
        QCOMPARE(changed(head + rows, [](auto &table) { table.insertRow(2); }), head + u"| a      |  1 |\n|        |    |\n| b      |  2 |"_s);
        QCOMPARE(changed(head + rows, [](auto &table) { table.removeRow(1); }), head + u"| b      |  2 |"_s);
        // Eight letters don't fit into a column of six.
        QCOMPARE(changed(head + rows, [](auto &table) { table.rows[1][0] = u"too long"_s; }), u"anew"_s);
        QCOMPARE(changed(head + rows, [](auto &table) { table.removeColumn(1); }), u"anew"_s);
        // The new cell is as wide as the old, but the source wasn't even to begin with.
        QCOMPARE(changed(u"|a|b|\n|-|-|\n|1|22|"_s, [](auto &table) { table.rows[1][0] = u"2"_s; }), u"anew"_s);
    }
};

QTEST_GUILESS_MAIN(EvenTableTest)
#include "EvenTableTest.moc"
