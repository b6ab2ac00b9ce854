#include "core/markdown/Mentions.h"
#include "core/notes/NoteSummary.h"

#include <QElapsedTimer>
#include <QTest>

using namespace Qt::StringLiterals;

/// Notes on which a walk from each sign to the line's end would take hours.
class HarmfulNotesSlow : public QObject {
    Q_OBJECT

private slots:
    void holdNothingUp_data()
    {
        QTest::addColumn<QString>("text");
        for (const QString &piece : {u"[["_s, u"[[a|"_s, u"![["_s, u"[a]("_s, u"![a]("_s, u"[[a]]("_s, u"]("_s, u"]:"_s, u"](<"_s, u"[a](b \""_s, u"[^a"_s, u"[^1]"_s, u"["_s, u"]"_s, u"("_s, u"`"_s,
                                     u"` `` "_s, u"*a "_s, u"*a"_s, u"**a "_s, u"_a "_s, u"==a"_s, u"~~a"_s, u"***a"_s, u"#a"_s, u"#a/"_s, u"<a "_s, u"<a src=\""_s, u" src='"_s, u"\\"_s, u"> "_s, u"|a"_s, u"| "_s,
                                     u"&a"_s, u"http://a"_s, u"a@b."_s, u"a "_s, u"- [ ] "_s, u"`a`[a](b) "_s, u"1. "_s, u"か\u3099"_s})
            QTest::newRow(qPrintable(piece)) << u"# t\n"_s + piece.repeated(400'000 / piece.size()) + u"\nend\n"_s;
        QTest::newRow("closed at the end") << u"[a]("_s.repeated(50'000) + u")"_s.repeated(50'000);
        QTest::newRow("a title at the end") << u"[a]("_s.repeated(50'000) + u" \""_s + u"a"_s.repeated(200'000);
        QTest::newRow("lines") << u"[[\n"_s.repeated(130'000);
    }
    void holdNothingUp()
    {
        QFETCH(QString, text);
        QElapsedTimer timer;
        timer.start();
        const NoteSummary note = NoteSummary::make(u"/w/a.md"_s, text, {}, {}, u"/w"_s);
        const qint64 read = timer.restart();
        Mentions::outsideCode(text);
        const qint64 found = timer.elapsed();
        if (read + found > 100)
            qInfo("%lld %lld", read, found);
        QVERIFY(read + found < 20'000); // on a busy machine
    }
};

QTEST_GUILESS_MAIN(HarmfulNotesSlow)
#include "HarmfulNotesSlow.moc"
