#include "base/DateText.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class ListDatesTest : public QObject {
    Q_OBJECT

    const QDateTime m_now{QDate(2026, 11, 20), QTime(15, 0)};

private slots:
    void list_data()
    {
        QTest::addColumn<qint64>("secondsAgo");
        QTest::addColumn<QString>("text");
        constexpr qint64 day = 86400;
        QTest::newRow("now") << qint64(0) << u"たった今"_s;
        QTest::newRow("soon") << qint64(-30) << u"15:00"_s;
        QTest::newRow("today") << qint64(125 * 60) << u"12:55"_s;
        QTest::newRow("yesterday") << day << u"昨日"_s;
        QTest::newRow("weekday") << 3 * day << u"火曜日"_s;
        QTest::newRow("a week") << 7 * day << u"11月13日"_s;
        QTest::newRow("this year") << 20 * day << u"10月31日"_s;
        QTest::newRow("before") << 400 * day << u"2025年10月16日"_s;
    }
    void list()
    {
        QFETCH(qint64, secondsAgo);
        QTEST(DateText::list(m_now.addSecs(-secondsAgo), m_now), "text");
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
        QCOMPARE(title(-3), u"今日"_s);
        QCOMPARE(title(20), u"過去30日間"_s);
        QCOMPARE(title(35), u"2025年"_s);
    }
};

QTEST_GUILESS_MAIN(ListDatesTest)
#include "ListDatesTest.moc"
