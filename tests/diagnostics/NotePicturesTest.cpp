/*
 * Has notes drawn into PNG files and compares the pixels. ClassicPicture takes its wishes from
 * environment variables, so most checks compare a picture taken with some of them against a plain
 * one of the same note. NotePicture and CaretSheet are checked by the size of what they write and
 * by whether they report failure.
 */
#include "base/Answer.h"
#include "diagnostics/CaretSheet.h"
#include "diagnostics/ClassicPicture.h"
#include "diagnostics/NotePicture.h"
#include "diagnostics/ScratchFiles.h"

#include <QImage>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

/// The pictures that the program takes of notes.
class NotePicturesTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { Answer::lengthenPatience(); }

    void showWhatIsAskedFor()
    {
        const QTemporaryDir folder;
        const QString note = folder.filePath(u"note.md"_s), file = folder.filePath(u"picture.png"_s);
        // The variables belong to the whole process, so they are removed after each picture;
        // otherwise the next one would be taken with them too. A failed write gives a null image.
        const auto classic = [&](const QList<std::pair<const char *, QByteArray>> &environment) {
            for (const auto &[name, value] : environment)
                qputenv(name, value);
            const QImage picture = ClassicPicture::write(note, file) ? QImage(file) : QImage();
            for (const auto &[name, value] : environment)
                qunsetenv(name);
            return picture;
        };
        // The note has not been written yet.
        QVERIFY(classic({}).isNull());
        ScratchFiles::write(note, "# 題\n- 項目\n\n| a |\n|---|\n| b |\n");
        const QImage plain = classic({});
        ScratchFiles::write(note, "# \x91\xe8\n- \x8d\x80\x96\xda\n\n| a |\n|---|\n| b |\n"); // the same in Shift_JIS
        QCOMPARE(classic({}), plain);
        QCOMPARE(plain.width(), 900);
        // The item below the first one pushes the table down; the cell has more in it.
        const auto isChanged = [&](const QList<std::pair<const char *, QByteArray>> &environment) { return classic(environment) != plain; };
        QVERIFY(isChanged({{"VANTU_CARET", "項目"}, {"VANTU_KEYS", "enter,x"}}));
        QVERIFY(isChanged({{"VANTU_TABLE_CELL", "1,0"}, {"VANTU_TABLE_TEXT", "x"}, {"VANTU_TABLE_KEYS", "tab,y"}}));
        // The table has a single column, so there is no cell 7,7 and the text must go nowhere.
        QVERIFY(!isChanged({{"VANTU_TABLE_CELL", "7,7"}, {"VANTU_TABLE_TEXT", "x"}}));
        QVERIFY(isChanged({{"VANTU_DARK", "1"}}));

        ScratchFiles::write(note, "# 題\n[[no");
        // Completing "[[no" has to look just like typing the rest of this note's own name and the
        // closing brackets.
        QCOMPARE(classic({{"VANTU_CARET", "[[no"}, {"VANTU_KEYS", "complete"}}), classic({{"VANTU_CARET", "[[no"}, {"VANTU_KEYS", "te]]"}}));

        QVERIFY(NotePicture::write(note, file) && QImage(file).size() == QSize(900, 1400));
        // The icon comes a moment after its card. Nothing else stands there, left of the file's name.
        ScratchFiles::write(folder.filePath(u"a.zip"_s), "PK");
        ScratchFiles::write(note, "# 題\n\n[a](a.zip)\n");
        QVERIFY(NotePicture::write(note, file));
        const QImage card = QImage(file).copy(142, 120, 30, 200);
        // Stretches the strip's first column of pixels over its whole width. Plain background and
        // level borders would come out the same, so a difference means that something is drawn
        // there.
        QVERIFY(card != card.copy(0, 0, 1, card.height()).scaled(card.size()));

        QVERIFY(CaretSheet::write(file));
        QCOMPARE(QImage(file).width(), 2 * 936);
        QVERIFY(!CaretSheet::write(folder.filePath(u"missing/picture.png"_s)));
    }
};

QTEST_MAIN(NotePicturesTest)
#include "NotePicturesTest.moc"
