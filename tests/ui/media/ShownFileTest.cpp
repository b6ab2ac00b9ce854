/*
 * Checks what is read from pictures, drawings, PDFs, films and texts: their natural size, pages
 * and length, and a picture fitted into a box. Contents are made in memory or taken from test
 * data, written to a temporary folder under a chosen name and then handed to ShownFile. Name and
 * content vary separately, since @2x in a name changes the size while a wrong ending doesn't hide
 * a PNG. Damaged, locked or misleading files must give an empty picture, even where a size can
 * still be told.
 */
#include "ui/media/ShownFile.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>
#include <QTest>
#include <QtEndian>

#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

/// The left half red, the right half blue.
QImage twoHalves(int width, int height, int dotsPerMeter = 0)
{
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(Qt::red);
    // The rectangle is wider than what is left of the image, and the painter cuts it off at the
    // edge. The painter is a temporary, so it has ended before the image is used again.
    QPainter(&image).fillRect(width / 2, 0, width, height, Qt::blue);
    if (dotsPerMeter > 0) {
        image.setDotsPerMeterX(dotsPerMeter);
        image.setDotsPerMeterY(dotsPerMeter);
    }
    return image;
}

QByteArray encoded(const QImage &image, const char *format)
{
    QBuffer buffer;
    image.save(&buffer, format, 95);
    return buffer.data();
}

/// A JPEG file as a camera writes it that was held upright: its picture lies on its side.
QByteArray cameraPicture()
{
    // The text is in pieces because a hex escape takes in as many hex digits as follow: joined,
    // \x22 would swallow the E of Exif.
    static constexpr char exif[] = "\xff\xe1\x00\x22" "Exif\0\0" "MM\0*\0\0\0\x08" "\0\x01" "\x01\x12\0\x03\0\0\0\x01\0\x06\0\0" "\0\0\0\0";
    // Goes in behind the two bytes that start a JPEG file. The length comes from sizeof, as the
    // bytes contain zeros, less the zero that ends the literal.
    return encoded(twoHalves(400, 200), "jpg").insert(2, exif, sizeof exif - 1);
}

// Two pages of 300 x 200 points, the first blue to its edges and the second blank.
QByteArray pdf(bool isLocked = false)
{
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    {
        // The writer is gone at the end of this block, so the buffer holds the complete document
        // when it is changed or returned.
        QPdfWriter writer(&buffer);
        writer.setPageSize(QPageSize(QSizeF(300, 200), QPageSize::Point));
        writer.setPageMargins({});
        QPainter painter(&writer);
        painter.fillRect(0, 0, writer.width(), writer.height(), Qt::blue);
        writer.newPage();
        painter.end();
    }
    // Declares the document encrypted, with filler in place of the password entries, so that it
    // can't be opened without a password.
    if (isLocked)
        buffer.buffer().replace("trailer\n<<", "trailer\n<< /ID [<00><00>] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O <" + QByteArray(64, '1')
                                                   + "> /U <" + QByteArray(64, '2') + "> >>");
    return buffer.data();
}

QByteArray testFile(const char *name)
{
    QFile file(QFINDTESTDATA(name));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// A photograph that claims to have so many pixels on each side.
QByteArray photographClaiming(quint32 side, const char *name)
{
    QByteArray photograph = testFile(name);
    // Behind the four letters come four bytes of version and flags, then the width at 8 and the
    // height at 12, both big-endian. Each such box is changed, and the step of 16 goes on behind
    // the height.
    for (qsizetype place = 0; (place = photograph.indexOf("ispe", place)) >= 0; place += 16) {
        qToBigEndian(side, photograph.data() + place + 8);
        qToBigEndian(side, photograph.data() + place + 12);
    }
    return photograph;
}

} // namespace

class ShownFileTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;

    // Rows reuse names such as a.png. Opening for writing empties the file first, so nothing of an
    // earlier row is left.
    QString write(const QString &name, const QByteArray &content)
    {
        QFile file(m_folder.filePath(name));
        if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
            qFatal("no test file");
        return file.fileName();
    }

private slots:
    void shows_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QSizeF>("size");
        QTest::addColumn<QSize>("picture"); // in a box of 100 x 100

        const QByteArray png = encoded(twoHalves(200, 100), "png");
        const auto row = [](const char *title, const char *name, const QByteArray &content, QSizeF size, QSize picture) {
            QTest::newRow(title) << QString(name) << content << size << picture;
        };
        row("plain", "a.png", png, {200, 100}, {100, 50});
        row("for dense screens", "a@2x.png", png, {100, 50}, {100, 50});
        // 5669 dots per metre are 144 per inch, twice 72, so 300 pixels count as 150.
        row("with a density", "a.png", encoded(twoHalves(300, 300, 5669), "png"), {150, 150}, {100, 100});
        // Name and density both ask for half the size, but it is halved once: 150, not 75.
        row("density and name", "a@2x.jpg", encoded(twoHalves(300, 300, 5669), "jpg"), {150, 150}, {100, 100});
        row("half as high as wide", "a@2x.png", encoded(twoHalves(400, 200, 5669), "png"), {200, 100}, {100, 50});
        // Stored as 400 x 200 and shown as 200 x 400, which fits the box as 50 x 100.
        row("turned photograph", "a.jpg", cameraPicture(), {200, 400}, {50, 100});
        row("photograph of a telephone", "a.heic", testFile("photograph.heic"), {64, 32}, {100, 50});
        row("under a wrong name", "a.jpg", png, {200, 100}, {100, 50});
        row("drawing", "a.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='30' height='60'/>", {30, 60}, {50, 100});
        // 100 * 200 / 300 = 66.7, rounded to 67.
        row("PDF", "a.pdf", pdf(), {300, 200}, {100, 67});
        row("turned film", "a.mp4", testFile("turned.mp4"), {32, 64}, {50, 100});
        // A text has no natural size, yet its picture is a page of three to four. The single line
        // of the next row gets none.
        row("text", "a.csv", QByteArray("a,b\n1,2\n").repeated(10), {}, {75, 100});
        row("text of a line", "a.csv", "a,b\n", {}, {0, 0});

        row("archive", "a.zip", QByteArray("PK\3\4\0\0", 6), {}, {0, 0});
        row("text that claims to be a picture", "a.png", "# Shopping\n", {}, {0, 0});
        row("empty picture", "a.jpg", {}, {}, {0, 0});
        row("locked PDF", "a.pdf", pdf(true), {}, {0, 0});
        row("broken PDF", "a.pdf", pdf().first(300), {}, {0, 0});
        row("play list that claims to be a film", "a.mp4", "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nturned.mp4\n", {}, {0, 0});
        // The claimed size is reported, but no picture is made from it.
        row("small file that claims to be a huge photograph", "a.heic", photographClaiming(16000, "photograph.heic"), {16000, 16000}, {0, 0});
        row("huge photograph that claims to be small", "a.heic", photographClaiming(64, "huge.heic"), {64, 64}, {0, 0});
        row("picture of a codec without limits", "a.heic", testFile("other-codec.heic"), {64, 32}, {0, 0});
        // The head is still there and tells the size. Half a picture isn't shown.
        row("half a picture", "a.png", png.first(png.size() - 60), {200, 100}, {0, 0});
    }
    void shows()
    {
        QFETCH(QString, name);
        QFETCH(QByteArray, content);
        const QString file = write(name, content);
        QTEST(ShownFile::facts(file).size, "size");
        // A null image has the size 0 x 0, which is what the rows expect where nothing can be
        // shown.
        QTEST(ShownFile::picture(file, {100, 100}).size(), "picture");
    }

    void aPhotographInItsOwnSizeStaysWhole()
    {
        // The box has the size of the photograph, so nothing needs to be scaled.
        const QImage image = ShownFile::picture(write(u"a.heic"_s, testFile("photograph.heic")), {64, 32});
        QCOMPARE(image.size(), QSize(64, 32));
        QVERIFY(image.copy().pixelColor(63, 31).isValid()); // reads all of it
    }

    void picturesAreUpright()
    {
        const QImage image = ShownFile::picture(write(u"a.jpg"_s, cameraPicture()), {200, 200});
        // The turn to the right brings the red left half to the top. In this box the picture is
        // 100 x 200, so y = 10 is red and y = 190 blue. JPEG changes colours slightly, hence the
        // bounds.
        QVERIFY(image.pixelColor(50, 10).red() > 200);
        QVERIFY(image.pixelColor(50, 190).blue() > 200);
        QCOMPARE(ShownFile::picture(write(u"a.pdf"_s, pdf()), {300, 300}).pixelColor(299, 199), QColor(Qt::blue));
    }

    void drawingsAreComplete()
    {
        // The clip path leaves out the right half, which must stay transparent. Without it the
        // whole square would be red.
        const QImage image = ShownFile::picture(write(u"a.svg"_s, "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 10 10'>"
            "<clipPath id='left'><rect width='5' height='10'/></clipPath><rect width='10' height='10' fill='red' clip-path='url(#left)'/></svg>"), {100, 100});
        QCOMPARE(image.pixelColor(20, 50), QColor(Qt::red));
        QCOMPARE(image.pixelColor(80, 50), QColor(Qt::transparent));
    }

    void twoColoursGetShades()
    {
        // Scaled down from two colours, the picture must keep the orange of its colour table.
        QImage square(3000, 3000, QImage::Format_Mono);
        square.setColorTable({qRgb(255, 165, 0), qRgb(0, 0, 0)});
        square.fill(0);
        QCOMPARE(ShownFile::picture(write(u"a.png"_s, encoded(square, "png")), {100, 100}).pixelColor(50, 50), QColor(255, 165, 0));
    }

    void otherFacts()
    {
        QCOMPARE(ShownFile::facts(write(u"a.pdf"_s, pdf())).pages, 2);
        QCOMPARE(ShownFile::facts(write(u"a.mp4"_s, testFile("turned.mp4"))).seconds, 0.6);
    }

    void aPipeIsNoPicture()
    {
        // Opening a pipe for reading waits until somebody writes to it, so it has to be told from
        // a file before that.
        const QString pipe = m_folder.filePath(u"pipe.png"_s);
        QCOMPARE(mkfifo(QFile::encodeName(pipe).constData(), 0600), 0);
        QVERIFY(!ShownFile::version(pipe));
        QCOMPARE(ShownFile::facts(pipe), ShownFile::Facts());
    }
};

QTEST_MAIN(ShownFileTest)
#include "ShownFileTest.moc"
