/*
 * Checks on 20,000 random pairs of short texts that the differences between them, applied to the
 * first, give the second.
 */
#include "base/TextDifference.h"

#include <QRandomGenerator>
#include <QtTest>

using namespace Qt::StringLiterals;

class TextDifferenceTest : public QObject {
    Q_OBJECT

private slots:
    void differencesMakeOneTextTheOther()
    {
        // Few pieces, so that both texts often share some; the last is a surrogate pair, two units
        // long.
        const QStringList pieces{u"米"_s, u"卵"_s, u"米を二"_s, u"\n"_s, u"\n"_s, u"𠮷"_s};
        QRandomGenerator random(1);
        const auto text = [&] {
            QString text;
            for (int i = random.bounded(7); i > 0; --i)
                text += pieces[random.bounded(int(pieces.size()))];
            return text;
        };
        for (int i = 0; i < 20'000; ++i) {
            const QString old = text(), now = text();
            QString changed = old;
            const QList<TextDifference> differences = TextDifference::between(old, now);
            // The ranges count in the old text. Applied from the last to the first, a replacement
            // moves nothing that is still to be replaced.
            for (auto difference = differences.crbegin(); difference != differences.crend(); ++difference) {
                QVERIFY(difference->range.location >= 0 && difference->range.end() <= old.size());
                changed.replace(difference->range.location, difference->range.length, difference->text);
            }
            QCOMPARE(changed, now);
        }
    }
};

QTEST_GUILESS_MAIN(TextDifferenceTest)
#include "TextDifferenceTest.moc"
