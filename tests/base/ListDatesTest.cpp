/*
 * Checks the Japanese date texts and group titles against a fixed present, so that the results
 * don't depend on the day of the run.
 */
#include "base/DateText.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class ListDatesTest : public QObject {
    Q_OBJECT

    const QDateTime m_now{QDate(2026, 11, 20), QTime(15, 0)};

private slots:
    void list()
    {
        QCOMPARE(DateText::list(m_now.addSecs(30), m_now), u"15:00"_s); // another computer's clock
        QCOMPARE(DateText::list(m_now.addDays(-7), m_now), u"11月13日"_s);
    }

    void withTime()
    {
        QCOMPARE(DateText::withTime(m_now.addSecs(-3600), m_now), u"今日 14:00"_s);
        QCOMPARE(DateText::withTime(m_now.addDays(-1), m_now), u"昨日 15:00"_s);
    }

    void groupsInJanuary()
    {
        const QDateTime now(QDate(2026, 1, 10), QTime(9, 0));
        const DateText::Grouper grouper(now);
        const auto title = [&](int daysAgo) { return grouper.title(grouper.key(FileTime::from(now.addDays(-daysAgo)))); };
        // Three days ahead still counts as today.
        QCOMPARE(title(-3), u"今日"_s);
        // This is 21 December 2025: the last 30 days go before the year, even across New Year.
        QCOMPARE(title(20), u"過去30日間"_s);
        // 6 December 2025, beyond the 30 days.
        QCOMPARE(title(35), u"2025年"_s);
    }
};

QTEST_GUILESS_MAIN(ListDatesTest)
#include "ListDatesTest.moc"
