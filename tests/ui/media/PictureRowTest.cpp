/*
 * Checks how pictures are fitted into a row, alone and side by side, and how a length in seconds
 * is written out. The cases are plain numbers compared with exact sizes, so they run without an
 * application object. A wished width may come with the picture or with the row, and a single
 * picture must come out the same either way.
 */
#include "ui/media/DurationText.h"
#include "ui/media/PictureRow.h"

#include <QTest>

using PictureRow::Sharing;

class PictureRowTest : public QObject {
    Q_OBJECT
private slots:
    void onePicture_data()
    {
        QTest::addColumn<QSizeF>("natural");
        QTest::addColumn<qreal>("room");
        QTest::addColumn<qreal>("preferred");
        QTest::addColumn<QSize>("shown");
        // The height is the limit here: 720 wide would be 1080 high, so 420 is kept and 420 * 1200
        // / 1800 = 280.
        QTest::newRow("kept low") << QSizeF(1200, 1800) << 720.0 << 0.0 << QSize(280, 420);
        // A wished width lifts that limit: 400 * 1800 / 1200 = 600.
        QTest::newRow("as wide as wanted") << QSizeF(1200, 1800) << 720.0 << 400.0 << QSize(400, 600);
        QTest::newRow("as wide as the room") << QSizeF(1000, 500) << 800.0 << 0.0 << QSize(800, 400);
        QTest::newRow("never enlarged") << QSizeF(300, 200) << 800.0 << 400.0 << QSize(300, 200);
        QTest::newRow("no size") << QSizeF(300, 0) << 800.0 << 0.0 << QSize(0, 0);
    }
    void onePicture()
    {
        QFETCH(QSizeF, natural);
        QFETCH(qreal, room);
        QFETCH(qreal, preferred);
        // Zero in the table stands for no wish.
        const auto wanted = preferred > 0 ? std::optional(preferred) : std::nullopt;
        QTEST(PictureRow::size({natural}, {room, wanted}), "shown");
        QTEST(PictureRow::size({natural, wanted}, {room}), "shown");
        QTEST(PictureRow::sizes({{natural}}, {room, wanted}).value(0), "shown");
    }

    void rows()
    {
        // Equal heights share the width: 2 * 237 + 237 = 711, the rest of 720 stays between them
        // or is rounded away.
        QCOMPARE(PictureRow::sizes({{{800, 400}}, {{600, 600}}}, {720}), (QList<QSize>{{474, 237}, {237, 237}}));
        const QList<PictureRow::Picture> oneFixed{{{1000, 500}, 320}, {{1000, 500}}};
        // The picture's own 320 goes before the row's 160.
        QCOMPARE(PictureRow::sizes(oneFixed, {800, 160}, Sharing::None), (QList<QSize>{{320, 160}, {160, 80}}));
        // A wish for 400 ends at 396, a little under half the room, though its neighbour takes
        // just 320.
        QCOMPARE(PictureRow::sizes(oneFixed, {800, 400}, Sharing::None), (QList<QSize>{{320, 160}, {396, 198}}));
        QCOMPARE(PictureRow::sizes({{{100, 100}}, {{100, 100}}, {{100, 100}}}, {0}).size(), 3);
        QCOMPARE(PictureRow::sizes({}, {720}), QList<QSize>());
    }

    void durations()
    {
        // Seconds are rounded before they are split, so 59.5 carries over to 1:00.
        const QList<std::pair<double, QString>> texts{{5.4, "0:05"}, {59.5, "1:00"}, {3599.4, "59:59"}, {3600, "1:00:00"}, {3723, "1:02:03"}};
        for (const auto &[seconds, text] : texts)
            QCOMPARE(durationText(seconds), text);
    }
};

QTEST_APPLESS_MAIN(PictureRowTest)
#include "PictureRowTest.moc"
