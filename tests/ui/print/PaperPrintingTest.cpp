/*
 * Checks the steps that bring a note to paper: HTML is rewritten for the page, its pictures are
 * embedded, the web engine makes a PDF of it, and the bytes go to the printing command. The
 * rewriting steps take and return strings, so they are compared at once. Layout and sending answer
 * later through a callback, so those tests wait with the event loop running.
 */
#include "core/interchange/HtmlAddresses.h"
#include "core/interchange/HtmlRenderer.h"
#include "core/interchange/PaperBlocks.h"
#include "ui/print/PagePictures.h"
#include "ui/print/PaperPrinting.h"
#include "ui/print/PdfLayout.h"

#include <QFile>
#include <QImage>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class PaperPrintingTest : public QObject {
    Q_OBJECT

private slots:
    /// Instead of the printing system, a script that keeps what it is given.
    void givesThePagesToThePrintingSystem()
    {
        QTemporaryDir folder;
        // The folder comes first, so an "lp" put there is the one that is found; the usual folders
        // stay for the script's own "cat".
        qputenv("PATH", QFile::encodeName(folder.path()) + ":/usr/bin:/bin");
        // Far more than a pipe holds at once, so the bytes have to go over in several parts.
        const QByteArray pages(3'000'000, 'p');
        // An empty result means that no answer came within three minutes, which is told apart from
        // the answer false.
        const auto send = [&] {
            std::optional<bool> isSent;
            PaperPrinting::send(pages, {{}, {}, {u"-d"_s, u"Büro"_s}}, [&isSent](bool sent) { isSent = sent; });
            return QTest::qWaitFor([&isSent] { return isSent.has_value(); }, 180'000) ? isSent : std::nullopt;
        };
        QCOMPARE(send(), std::optional(false)); // there is none

        QFile script(folder.filePath(u"lp"_s));
        QVERIFY(script.open(QIODevice::WriteOnly));
        // The second argument names the copy: "-d Büro" gives "Büro.pdf" beside the script. Its
        // last command decides the exit status, which is 0 until a file "full" stands there.
        script.write("#!/bin/sh\ncat > \"${0%/*}/$2.pdf\"\ntest ! -e \"${0%/*}/full\"\n");
        script.close();
        // It was closed first because Linux doesn't run a file that is still open for writing. The
        // shell must also read it, so the right to execute alone is not enough.
        QVERIFY(script.setPermissions(QFile::ReadOwner | QFile::ExeOwner));
        QCOMPARE(send(), std::optional(true));
        QFile printed(folder.filePath(u"Büro.pdf"_s));
        QVERIFY(printed.open(QIODevice::ReadOnly));
        QCOMPARE(printed.readAll(), pages);

        // Opening creates the file, and from here on the script takes the pages but ends with a
        // failure.
        QVERIFY(QFile(folder.filePath(u"full"_s)).open(QIODevice::WriteOnly));
        QCOMPARE(send(), std::optional(false));
    }

    void boldJapaneseHasItsOwnType()
    {
        qputenv("ASAN_OPTIONS", "detect_leaks=0:new_delete_type_mismatch=0"); // the web engine's own doing when it ends
        std::optional<QByteArray> pdf;
        // A failure becomes "none", which ends the wait and then fails the search for a bold
        // face's name.
        PdfLayout::start(u"<html lang=ja><body style='font-family: sans-serif'><b>講義</b>"_s, {}, {}, this, [&pdf](const auto &result) { pdf = result.value_or("none"); });
        QTRY_VERIFY_WITH_TIMEOUT(pdf, 180'000);
        QVERIFY(pdf->contains("-Bold"));
    }

    void picturesBesideEachOtherStayThere()
    {
        const QTemporaryDir folder;
        QImage(1200, 900, QImage::Format_RGB32).save(folder.filePath(u"a.png"_s));
        QImage(600, 900, QImage::Format_RGB32).save(folder.filePath(u"b.png"_s));
        QString page = PagePictures::embedded(u"<p><img src=\"a.png\" alt=\"\">  <img src=\"b.png\" alt=\"\"><br>\n<img src=\"b.png\" alt=\"\"></p>"_s, folder.path());
        static const QRegularExpression data(u"src=\"[^\"]*\""_s);
        // Both are 900 high, so widths of 437 and 218 give them nearly one height. Their shares
        // come from these: 437 / 655 is 66.72%. The picture behind the break has its line to
        // itself and keeps its 600.
        QCOMPARE(page.remove(data), u"<p><img  alt=\"\" width=\"437\" style=\"max-width:calc(66.72% - 3px)\"> <img  alt=\"\" width=\"218\" style=\"max-width:calc(33.28% - 3px)\"><br>\n"
                                     "<img  alt=\"\" width=\"600\"></p>"_s);
    }

    void noPageNamesFoldersOfThisComputer()
    {
        // A relative path and a file address lose their href but keep their text; web addresses
        // and places within the page stay.
        QCOMPARE(HtmlAddresses::withoutLocalLinks(u"<a href=\"a.pdf\">a</a> <a href=\"file:///home/b\">b</a> <a href=\"https://c.jp\">c</a> <a href=\"#d\" id=\"e\">d</a>"_s),
                 u"<a>a</a> <a>b</a> <a href=\"https://c.jp\">c</a> <a href=\"#d\" id=\"e\">d</a>"_s);
    }

    void namesStayWithThePicturesBelowThem()
    {
        // Each name follows its picture here, and the paragraph must come out unchanged.
        const QString below = u"<p class=\"figures\"><img src=\"a\"><br>\nA<br>\n<img src=\"b\"><br>\nB</p>"_s;
        // The line right above a picture is joined with it, "x" further up is not, and "b", which
        // follows a picture, gets no name.
        QCOMPARE(PaperBlocks::withNamesAbove(u"<p class=\"figures\" dir=\"auto\">x<br>\n<em>A</em><br>\n<img src=\"a\"><br>\n<img src=\"b\"></p>\n"_s + below),
                 u"<p class=\"figures\" dir=\"auto\">x<br>\n<span class=\"named\"><em>A</em><br>\n<img src=\"a\"></span><br>\n<img src=\"b\"></p>\n"_s + below);
    }

    void tasksBeginWithTheirText()
    {
        const QString page = PaperBlocks::withBlanksInTasks(HtmlRenderer::document({}, u"- [x] a  b"_s));
        QVERIFY2(page.contains(u"<li class=\"typed task\"") && page.contains(u" checked>a  b</li>"), qPrintable(page.right(200)));
    }

    /// One that names a device which never answers: the program that draws knows better than to read it.
    void noDrawingHoldsAPageUp()
    {
        const QTemporaryDir folder;
        QFile file(folder.filePath(u"a.svg"_s));
        QVERIFY(file.open(QFile::WriteOnly));
        file.write("<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='30' height='60'>"
                   "<image width='9' height='9' xlink:href='/dev/ptmx'/></svg>");
        file.close();
        QVERIFY(PagePictures::embedded(u"<img src=\"a.svg\" alt=\"\">"_s, folder.path()).startsWith(u"<img src=\"data:image/png;"));
    }
};

// There is no GUI application here, so a test that needs a widget can't be added to this class.
QTEST_GUILESS_MAIN(PaperPrintingTest)
#include "PaperPrintingTest.moc"
