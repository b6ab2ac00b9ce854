#include "base/Settings.h"
#include "core/markdown/FileExtensions.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/AttachmentStore.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/NoteMover.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

#include <atomic>
#include <thread>

#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

static std::atomic<bool> isDriveSilent = false;

/// Takes the place of the system library's.
extern "C" ssize_t readlink(const char *path, char *target, size_t size) noexcept
{
    while (isDriveSilent)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return ::syscall(SYS_readlinkat, AT_FDCWD, path, target, size);
}

class AttachmentsTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;
    QString path(const QString &name) const { return m_folder.path() + u'/' + name; }
    QString make(const QString &name, const QByteArray &content = "x") const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        if (file.open(QIODevice::WriteOnly))
            file.write(content);
        return path(name);
    }
    static QString read(const QString &path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(none)"_s;
    }

private slots:
    void cleanup()
    {
        QDir(m_folder.path()).removeRecursively();
        QDir().mkpath(m_folder.path());
        Settings::shared().setForLaunch(u"attachments.folder"_s, QJsonValue::Undefined);
    }

    void importsWhatIsDropped()
    {
        const AttachmentStore store = AttachmentStore::of(path(u"notes"_s));
        const QString note = path(u"notes/Projects/a.md"_s);
        const QString photo = make(u"photo.png"_s);
        QCOMPARE(store.importFiles({photo}).markdown(note), u"![](../_Attachments/photo.png)"_s);
        QCOMPARE(store.importFiles({photo, make(u"企画　書[1].pdf"_s), make(u"Other.md"_s)}).markdown(note),
                 u"![](../_Attachments/photo%202.png)\n[企画　書1.pdf](../_Attachments/企画%E3%80%80書[1].pdf)\n[Other](../../Other.md)"_s);
        const AttachmentStore::Imported half = store.importFiles({path(u"gone.png"_s), store.folder() + u"/photo.png"_s});
        QCOMPARE(half.markdown(note), u"![](../_Attachments/photo.png)"_s);
        QCOMPARE(half.error->code, ENOENT);
        make(u"notes/.trash/_Attachments/thrown.png"_s); // it may come back
        QCOMPARE(store.importFiles({make(u"thrown.png"_s)}).markdown(note), u"![](../_Attachments/thrown%202.png)"_s);
        QVERIFY(isAudio(u"mp3"_s) && isAudio(u"M4A"_s) && !isAudio(u"png"_s) && !isAudio({}));
        QVERIFY(store.importImage("x", u"png"_s).markdown(note).startsWith(u"![](../_Attachments/image-2"_s));
    }

    void aLinkBesideASingleFileTakesNothing()
    {
        make(u"others/a"_s);
        QDir().mkpath(path(u"unpacked"_s));
        QVERIFY(QFile::link(path(u"others"_s), path(u"unpacked/_Attachments"_s)));
        const AttachmentStore store(path(u"unpacked/_Attachments"_s));
        QCOMPARE(store.importFiles({make(u"photo.png"_s)}).error->code, FileError::LeadsOutside);
        QCOMPARE(store.importImage("x", u"png"_s).error->code, FileError::LeadsOutside);
        QCOMPARE(QDir(path(u"others"_s)).entryList(QDir::Files), QStringList(u"a"_s));
    }

    void theChosenFolderLiesInTheWorkspace()
    {
        const QString root = path(u"notes"_s);
        make(u"notes/ファイル/a.png"_s);
        const auto store = [&](const QString &setting) {
            Settings::shared().setForLaunch(u"attachments.folder"_s, setting);
            return AttachmentStore::of(root).folder().sliced(root.size());
        };
        QCOMPARE(store(u"/media/ "_s), u"/media"_s);
        QCOMPARE(store(u"a/b"_s), u"/a/b"_s);
        make(u"notes/テ\u3099ータ/a.png"_s);
        QCOMPARE(store(u"データ"_s), u"/テ\u3099ータ"_s); // as another computer has written it
        for (const QString &setting : {u""_s, u" / "_s, u"."_s, u"../x"_s, u"a/../.."_s, u".trash"_s, u".trash/x"_s})
            QCOMPARE(store(setting), u"/ファイル"_s);
    }

    void findsEmbeddedFiles()
    {
        const QString folder = path(u"notes/a"_s);
        QDir().mkpath(folder);
        const auto find = [&](const QString &name) { return EmbeddedFile::find(name, folder).value_or(QString()); };
        QCOMPARE(find(u"x.png"_s), QString());
        const QString above = make(u"notes/assets/x.png"_s);
        QCOMPARE(find(u" x.png "_s), above);
        QFile::remove(above);
        const QString spelt = make(u"notes/Attachments/z.png"_s);
        QCOMPARE(find(u"z.png"_s), spelt);
        const QString near = make(u"notes/a/ファイル/x.png"_s);
        QCOMPARE(find(u"x.png"_s), near);
        QCOMPARE(find(u"X.PNG"_s), near);
        const QString beside = make(u"notes/a/x.png"_s);
        QCOMPARE(find(u"x.png"_s), beside);
        make(u"notes/_Attachments/y.png"_s);
        const QString chosen = make(u"notes/media/y.png"_s);
        Settings::shared().setForLaunch(u"attachments.folder"_s, u"media"_s);
        QCOMPARE(find(u"y.png"_s), chosen);
    }

    void removesOnlyEmptyFolders()
    {
        make(u".trash/a/b/.DS_Store"_s);
        make(u".trash/a/c.md"_s);
        const QStringList mirrors{path(u".trash"_s)};
        NoteMover::prune(path(u".trash/a/b"_s), mirrors);
        QVERIFY(!QFileInfo::exists(path(u".trash/a/b"_s)));
        QVERIFY(QFileInfo::exists(path(u".trash/a/c.md"_s)));
        NoteMover::move(path(u".trash/a/c.md"_s), path(u"a/c.md"_s), mirrors);
        QVERIFY(QFileInfo::exists(path(u".trash"_s)) && !QFileInfo::exists(path(u".trash/a"_s)));
        NoteMover::move(path(u"a/c.md"_s), path(u"c.md"_s), mirrors);
        QVERIFY(QFileInfo::exists(path(u"a"_s)));
        QCOMPARE(read(path(u"c.md"_s)), u"x"_s);
    }

    void theChosenFolderIsKnownWhileTheDriveIsSilent()
    {
        const QString root = path(u"notes"_s), folder = root + u"/files"_s;
        make(u"notes/files/a.png"_s);
        make(u"elsewhere/b.png"_s);
        Settings::shared().setForLaunch(u"attachments.folder"_s, u"files"_s);
        QCOMPARE(AttachmentFolders::chosen(root), folder);

        isDriveSilent = true;
        std::thread end([] { // or this test would never end with a fault
            for (int milliseconds = 0; isDriveSilent && milliseconds < 20'000; ++milliseconds)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            isDriveSilent = false;
        });
        const auto known = AttachmentFolders::chosen(root);
        QElapsedTimer timer;
        timer.start();
        for (int question = 0; question < 5; ++question) // nobody has seen this one yet
            AttachmentFolders::setting(root + u"/new"_s, root);
        const bool hasWaited = !isDriveSilent || timer.elapsed() > 3000;
        QDir(folder).removeRecursively();
        const bool isLinked = QFile::link(path(u"elsewhere"_s), folder);
        isDriveSilent = false;
        end.join();
        QCOMPARE(known, folder);
        QVERIFY(!hasWaited && isLinked);
        QTRY_COMPARE(AttachmentFolders::chosen(root), std::nullopt); // it leads out of the workspace now
    }

    void onlyFoldersOfTheUserCanBeChosen_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<std::optional<QString>>("stored");
        const auto row = [](const QString &folder, std::optional<QString> stored) { QTest::newRow(qPrintable(folder)) << folder << stored; };
        row(u"/w/資料/絵"_s, u"資料/絵"_s);
        row(u"/w/_Attachments"_s, QString());
        for (const QString &folder : {u"/w"_s, u"/other"_s, u"/w2/a"_s, u"/w/.trash"_s, u"/w/a/.git"_s, u"/w/_Archive"_s, u"/w/_Templates"_s})
            row(folder, std::nullopt);
    }
    void onlyFoldersOfTheUserCanBeChosen()
    {
        QFETCH(QString, folder);
        QFETCH(std::optional<QString>, stored);
        QCOMPARE(AttachmentFolders::setting(folder, u"/w"_s), stored);
    }
};

QTEST_GUILESS_MAIN(AttachmentsTest)
#include "AttachmentsTest.moc"
