#include "ui/theme/NamePainting.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// Whether a name begins with full stops, in a window that reads from left to right.
bool startsWithDots(const QString &name)
{
    QImage image(200, 24, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setLayoutDirection(Qt::LeftToRight);
    paintName(painter, image.rect(), name);
    painter.end();
    QImage white(6, 12, image.format());
    white.fill(Qt::white);
    return image.copy(0, 0, 6, 12) == white;
}

} // namespace

class NamePaintingTest : public QObject {
    Q_OBJECT
private slots:
    void partsStandInTheOrderOfTheirScript()
    {
        QVERIFY(startsWithDots(u"ששש...."_s));
        QVERIFY(!startsWithDots(u"WWW...."_s));
    }
};

QTEST_MAIN(NamePaintingTest)
#include "NamePaintingTest.moc"
