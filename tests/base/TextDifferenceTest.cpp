#include "base/TextDifference.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class TextDifferenceTest : public QObject {
    Q_OBJECT

private slots:
    void twoPeopleWriteInOneText_data()
    {
        QTest::addColumn<QString>("one");
        QTest::addColumn<QString>("other");
        QTest::addColumn<QString>("merged");
        QTest::newRow("in different lines") << u"a x\nb\nc"_s << u"a\nb\nc y"_s << u"a x\nb\nc y"_s;
        QTest::newRow("at one place") << u"a\nb\nc 1"_s << u"a\nb\nc 2"_s << u"a\nb\nc 1 2"_s;
        QTest::newRow("after the same words") << u"a\nb\nc 10 11"_s << u"a\nb\nc 10 12"_s << u"a\nb\nc 10 11 12"_s;
        QTest::newRow("the same") << u"a\nc"_s << u"a\nc"_s << u"a\nc"_s;
        QTest::newRow("one deletes, one writes on") << u"a\nc"_s << u"a\nb\nc\nd"_s << u"a\nc\nd"_s;
        QTest::newRow("another word each") << u"a\nx\nc"_s << u"a\ny\nc"_s << QString();
    }
    void twoPeopleWriteInOneText()
    {
        QFETCH(QString, one);
        QFETCH(QString, other);
        QFETCH(QString, merged);
        QCOMPARE(TextDifference::merged(u"a\nb\nc"_s, one, other).value_or(QString()), merged);
    }
};

QTEST_GUILESS_MAIN(TextDifferenceTest)
#include "TextDifferenceTest.moc"
