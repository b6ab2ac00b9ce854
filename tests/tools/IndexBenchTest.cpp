/*
 * Builds three note summaries in memory and checks the report that IndexBench::dump makes of them:
 * the list of notes, the tags, the searches and the links back.
 */
#include "tools/IndexBench.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class IndexBenchTest : public QObject {
    Q_OBJECT

private slots:
    void dumpListsEverythingInOneOrder()
    {
        const auto note = [](const QString &path, const QString &text, qint64 seconds) {
            return NoteSummary::make(u"/w/"_s + path, text, FileTime{seconds * 1'000'000'000}, {}, u"/w"_s);
        };
        // The first note is one second older than the other two, so it comes last in the list.
        const QStringList lines = IndexBench::dump({note(u"仕事/古い.md"_s, u"# メモの題\n#仕事/A [[新しい]]"_s, 978307200),
                                                    note(u"新しい.md"_s, u"# 新しい\nここにメモ"_s, 978307201),
                                                    note(u"別.md"_s, u"# 別\n[n](新しい.md) #仕事"_s, 978307201)})
                                      .split(u'\n');
        QCOMPARE(lines[0], u"## 一覧（更新の新しい順）3 件"_s);
        QVERIFY(lines[1].startsWith(u"新しい.md | 新しい | ここにメモ |  |  |  | 1.0 | 1.0 |"_s));
        QVERIFY(lines[2].startsWith(u"別.md"_s));
        // Skips the heading and the three notes.
        const QString rest = lines.sliced(4).join(u'\n');
        // 仕事 counts 2 because the note tagged #仕事/A belongs to the parent tag as well.
        QVERIFY2(rest.startsWith(u"## タグ\n仕事（2）\n  A（1）\n## 検索\n"_s), qPrintable(rest));
        // The title counts more than the date.
        QVERIFY2(rest.contains(u"### めも: 2 件\n仕事/古い.md → （題だけ）\n新しい.md → ここにメモ\n"_s), qPrintable(rest));
        // One of the two links is a Markdown link, the other a wiki link; both count.
        QVERIFY2(rest.endsWith(u"\n新しい.md ← 別.md, 仕事/古い.md\n"_s), qPrintable(rest));
    }
};

QTEST_GUILESS_MAIN(IndexBenchTest)
#include "IndexBenchTest.moc"
