/*
 * Gives SelfTest rows and checks that are meant to fail, and compares the number of failures that
 * run returns. Sound rows stand among the bad ones, so a count that is too high or too low shows
 * that one failure has spoilt or hidden another.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/KeyChecks.h"

#include <QTest>

using namespace Qt::StringLiterals;

/// The checks themselves can fail, each for itself.
class SelfTestTest : public QObject {
    Q_OBJECT

private slots:
    void aCheckThatCannotBeCarriedOutFailsAlone()
    {
        const QString text = u"# 題\n本文‸"_s;
        const auto keys = [&text](const QString &pressed) {
            // The row in question is followed by one that must pass, so 1 means that the first
            // failed and the second was still carried out.
            return [row = SelfTest::KeyRow{u"row"_s, text, pressed, text}] { SelfTest::keys({row, {u"next"_s, row.text, u"「x」"_s, u"# 題\n本文x‸"_s}}); };
        };
        QCOMPARE(SelfTest::run({keys(u"← →"_s)}), 0);
        QCOMPARE(SelfTest::run({keys(u"noSuchCommand"_s)}), 1);
        QCOMPARE(SelfTest::run({keys(u"押す(7,7)"_s)}), 1);
        QCOMPARE(SelfTest::run({keys(u"たたむ(## 無い)"_s)}), 1);
        QCOMPARE(SelfTest::run({keys(u"→"_s)}), 0); // rightly nothing
        QCOMPARE(SelfTest::run({keys(u"→ →"_s)}), 1); // nothing happened
        // Five is three of the four rows, all but "fine", and the two comparisons below, whose
        // values can't be had.
        QCOMPARE(SelfTest::run({[] {
            SelfTest::edits({{u"unknown"_s, u"a"_s, {u"noSuchCommand"}, u"a"_s},
                             {u"three marks"_s, u"‸a‸b‸"_s, {SelfTest::Step::typing(u"x"_s)}, u"x‸b"_s},
                             {u"without effect"_s, u"a‸"_s, {u"mdToggleTaskCheck", u"mdToggleTaskCheck"}, u"a‸"_s},
                             {u"fine"_s, u"a‸"_s, {SelfTest::Step::typing(u"x"_s)}, u"ax‸"_s}});
            SelfTest::same(u"nothing found"_s, [] { return std::optional<int>().value(); }, 1);
            SelfTest::same(u"no widget"_s, [] { return SelfTest::found<int>(nullptr, u"a widget"_s); }, 1);
        }}), 5);
        // The exception counts as one failure, and the next check still runs and adds its own.
        QCOMPARE(SelfTest::run(std::to_array<void (*)()>({[] { throw SelfTest::Missing(u"a fixture"_s); }, [] { SelfTest::same(u"next"_s, 1, 2); }})), 2);
    }
};

QTEST_MAIN(SelfTestTest)
#include "SelfTestTest.moc"
