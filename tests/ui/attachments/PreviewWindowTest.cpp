/*
 * Checks how files become pages (their number, size and place, and the pixels of a cropped and
 * rotated PDF) and what the preview window says while searches come and go. The PDF is written by
 * hand into a temporary folder, drawn through PagedFile and scanned for its red box. For the
 * window, Finder keeps the callback of the latest search, so a test shows a file first and decides
 * itself when the hits arrive.
 */
#include "ui/attachments/PageLayout.h"
#include "ui/attachments/PagedFile.h"
#include "ui/attachments/PreviewWindow.h"

#include <QPainter>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// A page whose middle is cut out and turned: black, with a red box near the lower left corner of what is left.
QByteArray cutAndTurnedPdf(int degrees)
{
    // The page is filled with black, and the crop box keeps 300.5 by 400.5 of it. The red box
    // starts at (110, 210), which is 10 to the right of and 10 above the crop corner (100, 200).
    const QByteArray drawing = "0 g 0 0 600 800 re f 1 0 0 rg 110 210 40 20 re f\n";
    const QList<QByteArray> objects = {
        "<< /Type /Catalog /Pages 2 0 R >>",
        "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 600 800] /CropBox [100 200 400.5 600.5] /Rotate " + QByteArray::number(degrees) + " /Contents 4 0 R >>",
        "<< /Length " + QByteArray::number(drawing.size()) + " >>\nstream\n" + drawing + "endstream",
    };
    QByteArray file = "%PDF-1.4\n", places = "0000000000 65535 f \n";
    for (int i = 0; i < objects.size(); ++i) {
        // The offset is taken before the object is appended, because it must point at the object's
        // first byte. Ten digits make each entry 20 bytes long, as the format demands.
        places += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(i + 1) + " 0 obj\n" + objects.at(i) + "\nendobj\n";
    }
    return file + "xref\n0 5\n" + places + "trailer\n<< /Size 5 /Root 1 0 R >>\nstartxref\n" + QByteArray::number(file.size()) + "\n%%EOF\n";
}

// Returns the smallest rectangle around all strongly red pixels, or a null one if there are none.
// White counts too, so a page edge which the black does not cover would widen the result and fail
// the test.
QRect redPart(const QImage &image)
{
    QRect found;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (qRed(image.pixel(x, y)) > 128)
                found |= QRect(x, y, 1, 1);
        }
    }
    return found;
}

} // namespace

class PreviewWindowTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;

    /// Answers searches when the test says so.
    struct Finder {
        QPointer<QObject> context;
        std::function<void(const QList<HitBox> &)> then;
        int searches = 0;

        PreviewWindow::FindHits function()
        {
            // The lambda holds this, so a Finder must outlive the window that uses it; the tests
            // declare it first.
            return [this](const QString &, const QStringList &, QObject *context, const auto &then) {
                this->context = context;
                this->then = then;
                ++searches;
            };
        }
        void answer(int hits)
        {
            QVERIFY(context);
            then(QList<HitBox>(hits, HitBox{0, {0.5, 0.5, 0.1, 0.1}}));
        }
    };

private slots:
    void showsShortTexts()
    {
        QFile text(m_folder.filePath(u"a.txt"_s));
        QVERIFY(text.open(QFile::WriteOnly) && text.write("a\nb\n") && text.flush());
        QCOMPARE(PagedFile(text.fileName()).pages().size(), 1);
    }

    void layout_data()
    {
        QTest::addColumn<QSize>("viewport");
        QTest::addColumn<QSize>("picture");
        QTest::addColumn<QRect>("place");
        QTest::addColumn<QSize>("canvas");
        // A margin of 24 stays on each side: 700 - 48 = 652 high, and 652 * 4 / 3 = 869 wide.
        QTest::newRow("photograph") << QSize(1000, 700) << QSize(4000, 3000) << QRect(66, 24, 869, 652) << QSize(1000, 700);
        QTest::newRow("small") << QSize(1000, 700) << QSize(400, 300) << QRect(300, 200, 400, 300) << QSize(1000, 700);
        // Fitted to the height this would be only 217 wide. It gets the full width of 952 instead,
        // and the canvas grows to 2856 + 48 = 2904.
        QTest::newRow("tall") << QSize(1000, 700) << QSize(1000, 3000) << QRect(24, 24, 952, 2856) << QSize(1000, 2904);
        QTest::newRow("almost tall") << QSize(1000, 700) << QSize(1000, 1800) << QRect(319, 24, 362, 652) << QSize(1000, 700);
        QTest::newRow("tiny window") << QSize(300, 300) << QSize(1000, 1000) << QRect(24, 24, 320, 320) << QSize(368, 368);
    }
    void layout()
    {
        QFETCH(QSize, viewport);
        QFETCH(QSize, picture);
        const PageLayout layout = PageLayout::of({picture}, PageLayout::pictureScale(picture, viewport), viewport);
        QTEST(layout.pages.first(), "place");
        QTEST(layout.canvas, "canvas");
    }

    void turnedPages_data()
    {
        QTest::addColumn<QSizeF>("size");
        QTest::addColumn<QRect>("box"); // ten times as large
        // At ten times the size the page is 4005 high, so the box begins at 4005 - 100 - 200 =
        // 3705. Each quarter turn clockwise carries it on to the next corner: upper left, upper
        // right, lower right.
        QTest::newRow("0") << QSizeF(300.5, 400.5) << QRect(100, 3705, 400, 200);
        QTest::newRow("90") << QSizeF(400.5, 300.5) << QRect(100, 100, 200, 400);
        QTest::newRow("180") << QSizeF(300.5, 400.5) << QRect(2505, 100, 400, 200);
        QTest::newRow("270") << QSizeF(400.5, 300.5) << QRect(3705, 2505, 200, 400);
    }
    void turnedPages()
    {
        QFile pdf(m_folder.filePath(u"turned.pdf"_s));
        QVERIFY(pdf.open(QIODevice::WriteOnly));
        pdf.write(cutAndTurnedPdf(QByteArray(QTest::currentDataTag()).toInt()));
        pdf.close();
        const PagedFile file(pdf.fileName());
        QTEST(file.pages().value(0), "size");
        QFETCH(QRect, box);
        const QSize whole = (file.pages().first() * 10).toSize();
        // Draws the whole page, then only a piece reaching 70 pixels beyond the box. Adding the
        // piece's corner brings both results into the page's coordinates.
        for (const QRect &part : {QRect({}, whole), box.adjusted(-70, -70, 70, 70)}) {
            const QRect found = redPart(file.image(0, whole, part)).translated(part.topLeft());
            // Each edge may be off by two pixels. If no red was found, the null rectangle is
            // contained in nothing and the check fails.
            QVERIFY2(box.adjusted(-2, -2, 2, 2).contains(found) && found.contains(box.adjusted(2, 2, -2, -2)), qPrintable(QDebug::toString(found)));
        }
    }

    void keysStepThroughHits()
    {
        Finder finder;
        PreviewWindow window(finder.function());
        window.showFile(u"/a.png"_s, {u"温泉"_s}, {});
        QCOMPARE(window.status(), u"探しています…"_s);
        // A key pressed before the hits arrive must not be saved up: the next Return leads to 2 /
        // 3, not to 3 / 3.
        QTest::keyClick(&window, Qt::Key_Return);
        finder.answer(3);
        struct Step {
            Qt::Key key;
            Qt::KeyboardModifiers modifiers;
            const char *status;
        };
        for (const auto &[key, modifiers, status] : std::initializer_list<Step>{
                 {Qt::Key_Return, Qt::NoModifier, "2 / 3"},
                 {Qt::Key_Enter, Qt::KeypadModifier, "3 / 3"},
                 {Qt::Key_G, Qt::ControlModifier, "1 / 3"},
                 {Qt::Key_G, Qt::ControlModifier | Qt::ShiftModifier, "3 / 3"},
                 {Qt::Key_Enter, Qt::ShiftModifier | Qt::KeypadModifier, "2 / 3"},
                 {Qt::Key_Return, Qt::ControlModifier, "2 / 3"},
             }) {
            QTest::keyClick(&window, key, modifiers);
            QCOMPARE(window.status(), QString::fromLatin1(status));
        }
    }

    void onlyTheLatestSearchCounts()
    {
        Finder finder;
        PreviewWindow window(finder.function());
        window.showFile(u"/a.png"_s, {u"温泉"_s}, {u"/a.png"_s, u"/b.png"_s});
        const QPointer<QObject> first = finder.context;
        QTest::keyClick(&window, Qt::Key_Right);
        // The step to the next file has deleted the context of the first search, so a late answer
        // has no receiver.
        QVERIFY(!first);
        QCOMPARE(window.file(), u"/b.png"_s);
        finder.answer(0);
        QCOMPARE(window.status(), u"該当箇所なし"_s);

        window.showFile(u"/a.png"_s, {u"温泉"_s}, {});
        window.show();
        QTest::keyClick(&window, Qt::Key_Space);
        QVERIFY(!window.isVisible() && !finder.context);
        window.showFile(u"/a.png"_s, {}, {});
        QCOMPARE(window.status(), QString());
        // The searches were for a.png, b.png and a.png again; showing a file without words starts
        // none.
        QCOMPARE(finder.searches, 3);
    }
};

QTEST_MAIN(PreviewWindowTest)
#include "PreviewWindowTest.moc"
