/*
 * Checks the HTML report on a palette, first as a string made from given seeds and then as the
 * file that run writes. The string is searched for exact pieces and read as XML to find elements
 * that are not closed. run returns 0 once the file is written and 1 when it can't be.
 */
#include "tools/PaletteSheet.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

class PaletteSheetTest : public QObject {
    Q_OBJECT

private slots:
    void showsSeedsAndResults()
    {
        // The third seed is left empty, so the accent's chip has to say that it equals the main
        // colour.
        const QString html = PaletteSheet::html({0x0096A9, 0xEDEAE3, {}, 0x1E1E1E});
        QVERIFY(html.contains(u"<title>パレット表 #0096A9 / #EDEAE3</title>"_s));
        QVERIFY(html.contains(u"<div class=\"chip none\"><b>アクセント</b><span>メインと同じ</span></div>"_s));
        QVERIFY(html.contains(u"<div class=\"chip\" style=\"background:#1E1E1E;color:#FFFFFF\"><b>ダークの地</b><span>#1E1E1E</span></div>"_s));
        QVERIFY(html.contains(u"<p class=\"ok\">基準の検査 112 件: すべて合格</p>\n"_s));
        QCOMPARE(html.count(u"<section"_s), 2);

        // Every element is closed where it should be.
        QXmlStreamReader reader(u"<body>"_s + html.section(u"<body>"_s, 1).section(u"</html>"_s, 0, 0).replace(u"<br>"_s, u"<br/>"_s));
        // atEnd is also true after an error, so the loop stops at the first tag that doesn't
        // match.
        while (!reader.atEnd())
            reader.readNext();
        QVERIFY2(!reader.hasError(), qPrintable(reader.errorString()));
    }

    void writesTheReportOrSaysWhyNot()
    {
        const QTemporaryDir folder;
        const QString file = folder.filePath(u"sheet.html"_s);
        // The seed is refused before the file is created.
        QCOMPARE(PaletteSheet::run({file, u"0096A9"_s}), 1);
        QVERIFY(!QFile::exists(file));
        QCOMPARE(PaletteSheet::run({folder.filePath(u"none/sheet.html"_s)}), 1);
        QCOMPARE(PaletteSheet::run({file}), 0);
        QFile written(file);
        QVERIFY(written.open(QIODevice::ReadOnly));
        // Without seeds, the file holds exactly what html gives for none.
        QCOMPARE(QString::fromUtf8(written.readAll()), PaletteSheet::html({}));
    }
};

QTEST_GUILESS_MAIN(PaletteSheetTest)
#include "PaletteSheetTest.moc"
