/*
 * Checks when files that were missing are looked for again. LinkedFiles::find() answers from what
 * it knows, noteOpened() gives a number for the moment a note was opened, and lookAgain() takes
 * such a number to look anew for what has been asked for since. News arrives through the found
 * signal, so the test adds the files and then counts signals.
 */
#include "base/Answer.h"
#include "ui/media/LinkedFiles.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class LinkedFilesTest : public QObject {
    Q_OBJECT

private slots:
    void filesOfOtherNotesAreLookedForWhenTheseOpenAgain()
    {
        Answer::lengthenPatience(); // else a busy machine has news of what was first looked for
        const QTemporaryDir folder;
        LinkedFiles files;
        const auto isThere = [&](const QString &name) {
            const auto file = files.find(name, LinkedFiles::Kind::Embed, folder.path());
            return file && file->exists;
        };
        const auto add = [&](const QString &name) { QVERIFY(QFile(folder.filePath(name)).open(QIODevice::WriteOnly)); };
        const int note = files.noteOpened();
        // Asked for after the first note was opened and before the second, so they belong to the
        // first.
        for (const QString &name : {u"a.png"_s, u"b.png"_s})
            QVERIFY(files.find(name, LinkedFiles::Kind::Embed, folder.path()));
        const int other = files.noteOpened();
        add(u"a.png"_s);
        add(u"b.png"_s);
        QTest::qWait(50); // on a busy machine, the first answers are still being told

        QSignalSpy found(&files, &LinkedFiles::found);
        files.lookAgain(other);
        QTest::qWait(50);
        // Nothing has been asked for since the second note was opened, so there is nothing to
        // tell, although both files now exist.
        QCOMPARE(found.size(), 0);
        // Called for its effect, not its answer: asking again brings the news about this one file.
        isThere(u"b.png"_s);
        QTRY_COMPARE(found.size(), 1);
        QCOMPARE(found.takeFirst().first(), u"b.png"_s);
        files.lookAgain(note);
        QTRY_COMPARE(found.size(), 1);
        QVERIFY(isThere(u"a.png"_s));
    }
};

QTEST_MAIN(LinkedFilesTest)
#include "LinkedFilesTest.moc"
