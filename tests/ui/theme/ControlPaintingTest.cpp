#include "ui/theme/ControlPainting.h"

#include <QImage>
#include <QTest>

class ControlPaintingTest : public QObject {
    Q_OBJECT

private slots:
    /// Else a line of a row that was selected stays when only its own place is painted again.
    void boxesStayWithinTheirPixels()
    {
        for (const qreal scale : {1.0, 1.25, 1.5, 1.75, 2.0}) {
            for (int top = 0; top < 4; ++top) {
                QImage image(QSize(80, 80), QImage::Format_RGB32);
                image.setDevicePixelRatio(scale);
                image.fill(Qt::white);
                QPainter painter(&image);
                ControlPainting::box(painter, QRectF(0, top, 30, 28), 6, Qt::black);
                for (int y = 0; y < image.height(); ++y)
                    QVERIFY2(image.pixel(20, y) == 0xFFFFFFFF || image.pixel(20, y) == 0xFF000000, qPrintable(QString::number(scale)));
            }
        }
    }
};

QTEST_MAIN(ControlPaintingTest)
#include "ControlPaintingTest.moc"
