/*
 * Exports a small note as a page and as a PDF and checks the files and the status that comes back:
 * 0 for success, 1 when reading or writing fails, 2 when the names given are refused. The note is
 * in Shift_JIS and shows a picture with a blank in its name and a pipe, so the tests that succeed
 * also cover decoding, link targets and files that can't be read.
 */
#include "tools/NoteExport.h"

#include "base/FileContents.h"
#include "ui/media/VectorFile.h"

#include <QImage>
#include <QTemporaryDir>
#include <QTest>

#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

class NoteExportTest : public QObject {
    Q_OBJECT

private slots:
    // Runs before each test, but the folder is the same for all of them. Picture and note are
    // written anew, while a second mkfifo just fails and leaves the pipe in place.
    void init()
    {
        QImage picture(100, 100, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QVERIFY(picture.save(path(u"赤い 絵.tiff"_s)));
        write(u"旅.2026.md"_s, "# \x97\xb7\n\n![](%E8%B5%A4%E3%81%84%20%E7%B5%B5.tiff)\n![](pipe.png)\n"); // Shift_JIS
        // Opening a pipe for reading normally blocks until somebody writes, so an export that
        // simply opened it would hang here.
        mkfifo(QFile::encodeName(path(u"pipe.png"_s)).constData(), 0600); // nobody waits for what never comes
    }

    void writesAPage()
    {
        QCOMPARE(NoteExport::html({path(u"旅.2026.md"_s), path(u"a.html"_s)}), 0);
        const QString page = QString::fromUtf8(FileContents::read(path(u"a.html"_s)).value_or(QByteArray()));
        QVERIFY2(page.contains(u"<title>旅.2026</title>"_s) && page.contains(u"<h1 id=\"旅\" dir=\"auto\">旅</h1>"_s), qPrintable(page));
        // Wherever the page goes, its pictures are there, for any browser.
        QVERIFY2(page.contains(u"<img src=\"data:image/jpeg;base64,"_s) && page.contains(u"width=\"100\"><br>"_s), qPrintable(page));
    }

    void writesAPdfWithItsPictures()
    {
        QCOMPARE(NoteExport::pdf({path(u"旅.2026.md"_s), path(u"a.pdf"_s)}), 0);
        const auto pdf = VectorFile::open(path(u"a.pdf"_s));
        QVERIFY(pdf);
        QCOMPARE(pdf->pageCount(), 1);
        const QImage page = pdf->image(0, pdf->pageSize(0).toSize());
        // In the left margin's width from the edge, somewhere below the heading.
        bool isRed = false;
        // White has full red as well, so green has to be nearly absent for a pixel to count as the
        // picture's.
        for (int y = 0; y < page.height(); ++y)
            isRed |= page.pixelColor(80, y).red() > 250 && page.pixelColor(80, y).green() < 5;
        QVERIFY(isRed);
    }

    void writesOverNoNote()
    {
        const QString note = path(u"旅.2026.md"_s), other = path(u"b.md"_s), link = path(u"link.html"_s), secondName = path(u"second.html"_s);
        write(u"b.md"_s, "b");
        // A symbolic link and a hard link name the same file as the note. Comparing paths would
        // not reveal either, and writing there would destroy the note.
        QVERIFY(QFile::link(note, link) && ::link(QFile::encodeName(note).constData(), QFile::encodeName(secondName).constData()) == 0);
        // The second name is a note or leads to one, or the number or form of the names is wrong.
        // Each case must be refused before anything is written.
        for (const QStringList &names : {QStringList{note, note}, {note, other}, {note, link}, {note, secondName}, {note, path(u"c.html"_s), other}, {u"--"_s, note}}) {
            for (const auto run : {NoteExport::html, NoteExport::pdf})
                QCOMPARE(run(names), 2);
        }
        QVERIFY(FileContents::read(note)->startsWith("# \x97"));
        QCOMPARE(FileContents::read(other), QByteArray("b"));
        QVERIFY(!QFile::exists(path(u"c.html"_s)));
    }

    void tellsFailures()
    {
        for (const auto run : {NoteExport::html, NoteExport::pdf}) {
            QCOMPARE(run({path(u"missing.md"_s), path(u"b"_s)}), 1);
            // The picture exists but is no text, which counts as a failure to read, not as wrong
            // names.
            QCOMPARE(run({path(u"赤い 絵.tiff"_s), path(u"b"_s)}), 1);
            QCOMPARE(run({path(u"旅.2026.md"_s), path(u"missing/b"_s)}), 1);
            QVERIFY(!QFile::exists(path(u"b"_s)));
        }
    }

private:
    QString path(const QString &name) const { return m_folder.filePath(name); }
    void write(const QString &name, const QByteArray &data) const
    {
        QFile file(path(name));
        // A failure is recorded but leaves only this helper; the calling test goes on.
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(data) == data.size());
    }

    QTemporaryDir m_folder;
};

QTEST_MAIN(NoteExportTest)
#include "NoteExportTest.moc"
