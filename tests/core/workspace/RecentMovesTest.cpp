#include "core/workspace/LibraryContents.h"
#include "core/workspace/RecentMoves.h"

#include <QElapsedTimer>
#include <QtTest>

using namespace Qt::StringLiterals;

/// What is remembered of notes that were moved.
class RecentMovesTest : public QObject {
    Q_OBJECT

    static LibraryContents library(const QString &root, const QStringList &names, const std::function<QString(const QString &name)> &text)
    {
        LibraryContents library;
        const FileTime old{1'500'000'000'000'000'000};
        for (const QString &name : names)
            library.notes.append(NoteSummary::make(root + u'/' + name, text(name), old, old, root));
        library.derive();
        return library;
    }

private slots:
    void findsEachOfThousandsAtOnce()
    {
        constexpr int count = 5000;
        QStringList names;
        QList<FileMover::Moved> moved, again;
        for (int note = 0; note < count; ++note) {
            names.append(u"仕事/%1.md"_s.arg(note));
            moved.append({u"/notes/"_s + names.last(), u"/notes/_Archive/"_s + names.last()});
            again.append({moved.last().to, u"/notes/先/%1.md"_s.arg(note)});
        }
        const LibraryContents notes = library(u"/notes"_s, names, [](const QString &name) { return name; });
        QElapsedTimer timer;
        timer.start();
        RecentMoves moves;
        moves.add(moved, notes);
        moves.add(again, notes);
        for (int note = 0; note < 20; ++note) {
            QCOMPARE(moves.note(moved[note].from)->place, again[note].to);
            QCOMPARE(moves.namedIn(u"[[%1]]"_s.arg(note)), (QList<qsizetype>{1, 0}));
        }
        QVERIFY2(timer.elapsed() < 5000, qPrintable(QString::number(timer.elapsed()))); // were each compared with all others, it would be a minute
    }
};

QTEST_GUILESS_MAIN(RecentMovesTest)
#include "RecentMovesTest.moc"
