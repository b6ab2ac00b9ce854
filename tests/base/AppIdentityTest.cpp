/*
 * Checks which data folder a file is read from, which paths count as data files and how an
 * environment variable is named. The folders are real ones below a temporary root, so the user's
 * own data stays out of it.
 */
#include "base/AppIdentity.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>

class AppIdentityTest : public QObject {
    Q_OBJECT

private slots:
    void readsTheOlderDataFolderOnlyWhenItAloneHasTheFile()
    {
        const QTemporaryDir folder;
        const QString root = folder.path();
        // Opening for writing creates an empty file, which is enough as its contents are never
        // read.
        const auto create = [&root](const QString &name) { return QFile(root + name).open(QFile::WriteOnly); };
        QVERIFY(QDir(root).mkpath(".vantu") && QDir(root).mkpath(".pennet"));
        QCOMPARE(AppIdentity::readableDataFile("pins.json", root), root + "/.vantu/pins.json");
        QVERIFY(create("/.pennet/.pins.json.icloud")); // not yet synced, and there all the same
        // The placeholder counts as the file, yet the answer is the plain name.
        QCOMPARE(AppIdentity::readableDataFile("pins.json", root), root + "/.pennet/pins.json");
        QVERIFY(create("/.vantu/pins.json"));
        QCOMPARE(AppIdentity::readableDataFile("pins.json", root), root + "/.vantu/pins.json");
    }

    void knowsDataFiles()
    {
        // The folder has to have its dot and hold the file directly.
        QVERIFY(AppIdentity::isDataFile("/a/b/.pennet/settings.json", {"pins.json", "settings.json"}));
        QVERIFY(!AppIdentity::isDataFile("/a/b/vantu/settings.json", {"settings.json"}));
        QVERIFY(!AppIdentity::isDataFile("/a/.vantu/b/settings.json", {"settings.json"}));
    }

    void environment()
    {
        qputenv("VANTU_THEME", "dark");
        QCOMPARE(AppIdentity::environment("THEME"), "dark");
    }
};

QTEST_GUILESS_MAIN(AppIdentityTest)
#include "AppIdentityTest.moc"
