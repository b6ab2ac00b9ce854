/*
 * Checks how Settings combines defaults, stored values and values for one launch, and how it
 * shares a JSON file with other writers. Reading takes the launch value first, then the stored
 * one, then the default. Changes reach the file by themselves after a moment, or at once with
 * flush(), and the tests read the file directly to see what was really written.
 */
#include "base/Settings.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

class SettingsTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;
    QString m_file;

    // A missing or invalid file gives an empty object, just like a file without settings.
    QJsonObject stored() const
    {
        QFile file(m_file);
        return file.open(QFile::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
    }
    void store(const QByteArray &bytes) const
    {
        QFile file(m_file);
        QVERIFY(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
    }

private slots:
    // QTest calls this before each test function. Each gets a path of its own, whose folder
    // doesn't exist yet.
    void init() { m_file = m_folder.filePath(QString(QTest::currentTestFunction()) + "/settings.json"); }

    void layersAndTypes()
    {
        Settings settings(m_file);
        settings.registerDefaults({{"size", 13}, {"shown", true}});
        settings.set("size", "big");
        QCOMPARE(settings.text("size"), "big");
        QCOMPARE(settings.number("size"), 13); // the stored value is of another type
        QVERIFY(!settings.boolean("size"));
        QVERIFY(!settings.isStored("shown"));

        settings.set("shown", false);
        settings.setForLaunch("shown", true);
        QCOMPARE(settings.boolean("shown"), true);
        // The launch value hides the stored one without replacing it, and it doesn't get into the
        // file.
        QCOMPARE(settings.storedValue("shown"), false);
        QVERIFY(settings.flush());
        QCOMPARE(stored(), (QJsonObject{{"size", "big"}, {"shown", false}}));
    }

    void tellsOfRealChangesOnly()
    {
        Settings settings(m_file);
        settings.registerDefaults({{"mode", "a"}});
        QSignalSpy changes(&settings, &Settings::changed);
        settings.set("mode", "a"); // stored now, and still the same
        QCOMPARE(changes.size(), 0);
        settings.set("mode", "b");
        settings.set("mode", "b");
        settings.remove("mode");
        // From a to b is one change, the second b none, and the removal, back to the default a,
        // the other.
        QCOMPARE(changes.size(), 2);
        QCOMPARE(settings.text("mode"), "a");
        settings.setForLaunch("mode", "c");
        settings.set("mode", "d"); // hidden by the value for this launch
        QCOMPARE(changes.size(), 3);
    }

    void twoProcessesKeepEachOthersChanges()
    {
        Settings one(m_file);
        one.set("old", 1);
        one.set("gone", 1);
        QVERIFY(one.flush());
        Settings other(m_file);
        QSignalSpy changes(&one, &Settings::changed);
        other.set("theirs", 2);
        other.set("old", 3);
        other.remove("gone");
        QVERIFY(other.flush());
        one.set("ours", 4);
        // All three keys must be there: writing "ours" must neither undo the other's changes nor
        // bring "gone" back.
        QTRY_COMPARE(stored(), (QJsonObject{{"old", 3}, {"theirs", 2}, {"ours", 4}})); // written by itself, a moment later
        QTRY_COMPARE(one.number("old"), 3);
        // One each for "ours", "old", "theirs" and the removed "gone".
        QCOMPARE(changes.size(), 4);
    }

    void changesWhileTheFileIsWritten()
    {
        Settings settings(m_file);
        for (int count = 0; count < 200; ++count) {
            settings.set("count", count);
            // Gives the delayed writing time to run between changes. Reading the file back must
            // not bring an older count in place of the newest.
            QTest::qWait(3);
            QCOMPARE(settings.number("count"), count);
        }
        // Before any flush(), so the file was written during the loop even though the changes
        // never paused for long.
        QVERIFY(!stored().isEmpty());
        QVERIFY(settings.flush());
        QCOMPARE(stored(), (QJsonObject{{"count", 199}}));
    }

    void keepsADamagedFileAside()
    {
        const QByteArray damaged = "{\"workspace\": \"/home/";
        QVERIFY(QDir().mkpath(QFileInfo(m_file).path()));
        store(damaged);
        Settings settings(m_file);
        settings.set("key", true);
        QVERIFY(settings.flush());
        QCOMPARE(stored(), (QJsonObject{{"key", true}}));
        // The damaged bytes must be kept unchanged beside the new file.
        QFile aside(QFileInfo(m_file).path() + "/settings.damaged.json");
        QVERIFY(aside.open(QFile::ReadOnly));
        QCOMPARE(aside.readAll(), damaged);

        store("{"); // damaged while the program runs: what it knows is written again
        settings.set("other", 1);
        QVERIFY(settings.flush());
        QCOMPARE(stored(), (QJsonObject{{"key", true}, {"other", 1}}));
    }

    void neverReplacesWhatItCantRead()
    {
        QVERIFY(QDir().mkpath(m_file)); // a folder in its place can be opened by nobody, not even root
        Settings settings(m_file);
        settings.set("key", true);
        // The failed flush must keep the value in memory and still to be written, since the flush
        // after the folder is gone has to store it without another set().
        QVERIFY(!settings.flush());
        QCOMPARE(settings.boolean("key"), true);
        QVERIFY(QDir().rmdir(m_file));
        QVERIFY(settings.flush());
        QCOMPARE(stored(), (QJsonObject{{"key", true}}));
    }
};

QTEST_GUILESS_MAIN(SettingsTest)
#include "SettingsTest.moc"
