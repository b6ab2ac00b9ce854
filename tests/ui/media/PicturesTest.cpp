/*
 * Exercises the loading, keeping and refreshing of pictures, sizes and thumbnails with real files
 * in a temporary folder. The work is done in the background: a request answers at once with what
 * is there, and a signal or a repeated request shows when more has come, so many checks poll.
 * Several cases go through the shared objects, whose state lasts from one case to the next, and
 * therefore each case uses file names of its own.
 */
#include "tests/base/SystemCalls.h"
#include "ui/media/FileThumbnail.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/Pictures.h"
#include "ui/media/SeenFiles.h"

#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSemaphore>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>

using namespace Qt::StringLiterals;

class PicturesTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;

    // The format follows from the ending of the name. A second call with the same name overwrites
    // the file, which is how the cases change a picture. It ends the program on failure because
    // QVERIFY returns without a value and can't be used in a function that gives a string.
    QString picture(const QString &name, int width, int height, QColor colour = Qt::red)
    {
        QImage image(width, height, QImage::Format_RGB32);
        image.fill(colour);
        const QString file = m_folder.filePath(name);
        if (!image.save(file))
            qFatal("no test picture");
        return file;
    }

private slots:
    void aLargePictureIsTold()
    {
        const QString file = picture(u"large.png"_s, 2000, 1500);
        QTRY_VERIFY(SeenFiles::shared().file(file)); // else whoever paints is told of the file first
        Pictures pictures;
        QSignalSpy loaded(&pictures, &Pictures::loaded);
        // The first request has nothing to give yet and starts the loading. The spy is there
        // before it, so the signal can't be missed.
        QVERIFY(pictures.picture(file, {400, 300}).isNull());
        QVERIFY(loaded.wait(60'000));
        QCOMPARE(pictures.picture(file, {400, 300}).size(), QSize(400, 300));
        // Another size is painted until the right one is there.
        QCOMPARE(pictures.picture(file, {800, 600}).size(), QSize(400, 300));
        QVERIFY(loaded.wait(60'000));
        QCOMPARE(pictures.picture(file, {800, 600}).size(), QSize(800, 600));
    }

    void preparedPicturesAreThere()
    {
        const QList<Pictures::Wanted> wanted{{picture(u"1.png"_s, 2000, 1000), {200, 100}}, {picture(u"2.png"_s, 2000, 1000), {200, 100}}};
        Pictures pictures;
        pictures.prepare(wanted);
        for (const auto &[file, pixels] : wanted)
            QTRY_COMPARE(pictures.picture(file, pixels).size(), pixels);
    }

    void aChangedFileIsShownAnew()
    {
        const QString file = picture(u"changing.png"_s, 100, 100);
        // An invalid colour stands for a picture that isn't there yet, which lets QTRY_COMPARE go
        // on asking.
        const auto colour = [&](QSize size) {
            const QImage image = Pictures::shared().picture(file, size);
            return image.isNull() ? QColor() : image.pixelColor(0, 0);
        };
        QTRY_COMPARE(colour({100, 100}), QColor(Qt::red));
        picture(u"changing.png"_s, 200, 100, Qt::blue);
        // The new size shows that the change was noticed. After that, a box of 100 x 50 has the
        // shape of the new picture, 200 x 100.
        QTRY_COMPARE(MediaFacts::shared().size(file), QSizeF(200, 100));
        QTRY_COMPARE(colour({100, 50}), QColor(Qt::blue));
    }

    void aBrokenPictureSaysSo()
    {
        // The head of the file is sound, as while a cloud drive still writes it.
        QFile file(picture(u"broken.png"_s, 3000, 3000));
        QVERIFY(file.resize(file.size() / 2));
        QTRY_COMPARE(MediaFacts::shared().size(file.fileName()), QSizeF(3000, 3000));
        QVERIFY(!MediaFacts::shared().isUnreadable(file.fileName()));
        // Nothing has decoded the picture so far, and its size came from the head alone. This
        // request finds the damage, and from then on the file has no size and is shown as an icon.
        Pictures::shared().picture(file.fileName(), {100, 100});
        QTRY_VERIFY(MediaFacts::shared().isUnreadable(file.fileName()));
        QCOMPARE(MediaFacts::shared().size(file.fileName()), std::nullopt);
        QCOMPARE(FileThumbnail::of(file.fileName(), 48).kind, FileThumbnail::Kind::Icon);
    }

    void whatWasGoneForAMomentIsShown()
    {
        const QString file = picture(u"restored.png"_s, 2000, 1000), trashed = file + u".trashed"_s;
        Pictures pictures;
        QStringList first;
        for (int number = 0; number < 4; ++number) // so that it's gone before its turn comes
            first.append(picture(u"first %1.png"_s.arg(number), 4000, 4000));
        for (const QString &seen : first + QStringList{file})
            QTRY_VERIFY(SeenFiles::shared().file(seen));
        // Asked for ahead of the restored file, so that these large pictures are loaded while it
        // waits.
        for (const QString &other : std::as_const(first))
            pictures.picture(other, {100, 100});
        QSignalSpy loaded(&pictures, &Pictures::loaded);
        pictures.picture(file, {200, 100});
        QVERIFY(QFile::rename(file, trashed));
        // The signal comes for an attempt that found no file, too. The request after the renaming
        // must then start another one.
        QTRY_VERIFY(loaded.contains(QVariantList{file}));
        QVERIFY(QFile::rename(trashed, file));
        QTRY_COMPARE(pictures.picture(file, {200, 100}).size(), QSize(200, 100));
        // Being gone for a moment doesn't mark a file as unreadable, unlike content that can't be
        // decoded.
        QVERIFY(!MediaFacts::shared().isUnreadable(file));
    }

    void whatAFailingDriveHidesReturnsByItself()
    {
        const QString shown = picture(u"shown.png"_s, 100, 50), other = picture(u"other.png"_s, 100, 50);
        const auto size = [](const QString &file) { return Pictures::shared().picture(file, {100, 50}).size(); };
        QTRY_COMPARE(size(shown), QSize(100, 50));
        // This holds for the whole program, so it is taken back before the last check.
        SystemCalls::failing = SystemCalls::Everything;
        SeenFiles::shared().lookAgain();
        QTRY_VERIFY(SeenFiles::shared().isRefused(shown));
        // What was loaded before is still shown while the drive refuses.
        QCOMPARE(size(shown), QSize(100, 50));
        QTRY_COMPARE(FileThumbnail::of(other, 48).kind, FileThumbnail::Kind::Icon);
        // An error is no proof that a file has gone: refused and missing are kept apart.
        QVERIFY(!SeenFiles::shared().isMissing(shown) && !SeenFiles::shared().isMissing(other));
        SystemCalls::failing = SystemCalls::Nothing;
        // Nobody calls lookAgain() this time. The second look has to come by itself, hence the
        // longer wait.
        QTRY_COMPARE_WITH_TIMEOUT(size(other), QSize(100, 50), 20'000);
    }

    void aSilentDriveHoldsUpNoLookAtOthers()
    {
        QVERIFY(QDir(m_folder.path()).mkdir(u"silent"_s));
        const QString silent = picture(u"silent/1.png"_s, 10, 10), other = picture(u"gone.png"_s, 10, 10);
        SeenFiles files;
        QTRY_VERIFY(files.file(silent));
        QTRY_VERIFY(files.file(other));
        QTest::qWait(300); // until all is looked at that was asked for
        QSemaphore answer;
        std::atomic<bool> isAsked = false;
        // Holds up the first system call made outside the main thread until the semaphore is
        // released. The exchange lets exactly one call wait, and later ones pass.
        SystemCalls::before = [&] {
            // The main thread only asks the system what is mounted.
            if (QThread::currentThread() != qApp->thread() && !isAsked.exchange(true))
                answer.acquire();
        };
        files.file(silent);
        QTRY_VERIFY(isAsked);
        QFile::remove(other);
        // The result is kept and checked at the end. A failing QVERIFY would return at once and
        // leave a thread waiting in a function that refers to local variables.
        const bool isSeen = QTest::qWaitFor([&] { return files.isMissing(other); }, 3000);
        answer.release();
        // Gives the released thread time to leave the function before it is taken away.
        QTest::qWait(300);
        SystemCalls::before = nullptr;
        QVERIFY(isSeen);
    }

    void sizesOutliveTheProgram()
    {
        const QString memo = m_folder.filePath(u"caches/sizes.json"_s);
        const QString file = picture(u"kept.png"_s, 30, 20);
        {
            // The block ends the object's life before the file of sizes is read.
            MediaFacts facts(memo);
            QTRY_COMPARE(facts.size(file), QSizeF(30, 20));
        }
        QFile json(memo);
        QVERIFY(json.open(QIODevice::ReadOnly));
        QJsonObject sizes = QJsonDocument::fromJson(json.readAll()).object();
        QCOMPARE(sizes.keys(), QStringList{file});
        json.close();

        // What is remembered counts without a look into the file.
        QJsonArray entry = sizes[file].toArray();
        // The first number is the width. With 60 in place of 30, an answer of 60 x 20 can't come
        // from the picture itself.
        entry[0] = 60;
        QVERIFY(json.open(QIODevice::WriteOnly));
        json.write(QJsonDocument(QJsonObject{{file, entry}}).toJson());
        json.close();
        QCOMPARE(MediaFacts(memo).size(file), QSizeF(60, 20));
        // A rewritten picture outweighs what is remembered: 31, not 60.
        picture(u"kept.png"_s, 31, 20);
        MediaFacts facts(memo);
        QTRY_COMPARE(facts.size(file), QSizeF(31, 20));
    }

    void thumbnails()
    {
        const QString photo = picture(u"photo.JPG"_s, 400, 200);
        // 48 is the height here, and 400 x 200 becomes 96 x 48.
        QTRY_COMPARE(FileThumbnail::of(photo, 48).image.size(), QSize(96, 48));
        QCOMPARE(FileThumbnail::of(photo, 48).kind, FileThumbnail::Kind::Photo);
        // None of the three exists in the folder, yet each gets an icon with an image to paint.
        for (const QString &name : {u"a.zip"_s, u"missing.png"_s, u"nothing"_s}) {
            QTRY_COMPARE(FileThumbnail::of(m_folder.filePath(name), 48).kind, FileThumbnail::Kind::Icon);
            QTRY_VERIFY(!FileThumbnail::of(m_folder.filePath(name), 48).image.isNull());
        }
    }
};

QTEST_MAIN(PicturesTest)
#include "PicturesTest.moc"
