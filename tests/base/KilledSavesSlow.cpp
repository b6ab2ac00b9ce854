/*
 * Kills a process again and again while it saves one file, and checks after each kill that the
 * file holds one whole version. The parent waits for a first finished save, sleeps for a random
 * moment, kills the child and reads the file. At the end an undisturbed save must remove the
 * temporary files left behind.
 */
#include "base/FileWriter.h"
#include "tests/base/ChildProcess.h"

#include <QDir>
#include <QRandomGenerator>
#include <QSet>
#include <QTemporaryDir>
#include <QTest>

#include <csignal>

using namespace Qt::StringLiterals;

namespace {

// Empty when the file can't be opened, which the check after each kill takes for a broken file.
QByteArray contents(const QString &file)
{
    QFile open(file);
    return open.open(QIODevice::ReadOnly) ? open.readAll() : QByteArray();
}

constexpr auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;

} // namespace

class KilledSavesSlow : public QObject {
    Q_OBJECT

private slots:
    void aKilledSaveLeavesAWholeFile()
    {
        // In memory a save takes a fraction of a millisecond, so that the kills meet all of its moments.
        QTemporaryDir folder(QFileInfo(u"/dev/shm"_s).isWritable() ? u"/dev/shm/saves-XXXXXX"_s : QDir::tempPath() + u"/saves-XXXXXX"_s);
        const QString file = folder.filePath(u"note.md"_s);
        const auto saveElsewhere = [&file](char letter) {
            return ChildProcess::ask([&] { return QByteArray(FileWriter::write(file, QByteArray(20'000, letter)) ? "saved" : "failed"); });
        };
        QCOMPARE(saveElsewhere('a'), "saved");
        constexpr int kills = 1000;
        QSet<QByteArray> versions;
        int leftovers = 0;
        for (int kill = 0; kill < kills; ++kill) {
            int started[2];
            QCOMPARE(::pipe(started), 0);
            const pid_t child = ChildProcess::start([&] {
                // Length and letter both follow from the version: version 30 is 20,002 times 'e'.
                // As 7 and 26 share no factor, 182 versions differ before they repeat.
                for (int version = kill;; ++version) { // one letter over and over, so that a mixture shows
                    (void)FileWriter::write(file, QByteArray(20'000 + version % 7, char('a' + version % 26)));
                    (void)!::write(started[1], "x", 1);
                }
            });
            char byte;
            QCOMPARE(::read(started[0], &byte, 1), 1); // a slow first save mustn't keep the kills off the others
            ::usleep(QRandomGenerator::global()->bounded(2000));
            ::kill(child, SIGKILL);
            ::waitpid(child, nullptr, 0);
            ::close(started[0]);
            ::close(started[1]);

            const QByteArray found = contents(file);
            // The size is tested first, since front() must not be called on an empty array.
            QVERIFY2(found.size() >= 20'000 && found == QByteArray(found.size(), found.front()), "half a file");
            versions.insert(found);
            // Without QDir::Hidden a leftover with a dot name isn't listed: others may see only
            // the note. The next line counts the hidden ones.
            QCOMPARE(QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList{u"note.md"_s});
            leftovers += QDir(folder.path()).entryList(everything).size() > 1;
        }
        qInfo("%lld versions seen, %d times a temporary file was left", qlonglong(versions.size()), leftovers);
        // Guards the test itself: without a leftover, no kill is known to have hit a save halfway.
        QVERIFY(versions.size() > 1 && leftovers > 0);
        // The next program that writes here cleans up.
        QCOMPARE(saveElsewhere('z'), "saved");
        QCOMPARE(QDir(folder.path()).entryList(everything), QStringList{u"note.md"_s});
    }
};

QTEST_GUILESS_MAIN(KilledSavesSlow)
#include "KilledSavesSlow.moc"
