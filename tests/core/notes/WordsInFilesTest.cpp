#include "base/AppSettings.h"
#include "core/notes/OCRStore.h"
#include "core/notes/SearchText.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// Letters of one tenth of the page's width, and lines of a tenth of its height.
RecognisedLine line(const QString &text, int column, int row, int page = 0)
{
    RecognisedLine line{page};
    for (const QChar letter : text)
        line.append(letter, RecognisedLine::Box::of(QRectF(column++, row, 1, 1), {10, 10}));
    return line;
}

/// "page:column,row+width", rounded.
QStringList marks(const QList<HitBox> &hits)
{
    QStringList marks;
    for (const HitBox &hit : hits) {
        const QRectF &place = hit.normalizedRect;
        marks.append(u"%1:%2,%3+%4"_s.arg(hit.page).arg(qRound(place.x() * 10)).arg(qRound(place.y() * 10)).arg(qRound(place.width() * 10)));
    }
    return marks;
}

/// Pictures, and a program that reads in them what the test has written beside them.
struct Folder {
    Folder()
    {
        write(u"reader"_s, "#!/bin/sh\n"
                           "here=$(dirname \"$0\")\n"
                           "[ -e \"$here/no-engine\" ] && exit 3\n"
                           "basename \"$1\" >> \"$here/log\"\n"
                           "[ -e \"$1.crash\" ] && kill -SEGV $$\n"
                           "[ -e \"$1.killed\" ] && kill -KILL $$\n"
                           "[ -e \"$1.slow\" ] && exec sleep 30\n"
                           "cat \"$1.lines\"\n");
        QFile::setPermissions(path(u"reader"_s), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    QString path(const QString &name) const { return m_folder.filePath(name); }
    void write(const QString &name, const QByteArray &bytes) const
    {
        QFile file(path(name));
        QVERIFY(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
    }
    void addPicture(const QString &name, const QString &words, int minute)
    {
        write(name, "picture");
        write(name + u".lines"_s, RecognisedLines::packed({line(words, 0, 0)}));
        QFile file(path(name));
        const QDateTime date(QDate(2026, 1, 1), QTime(0, minute));
        QVERIFY(file.open(QFile::ReadWrite) && file.setFileTime(date, QFile::FileModificationTime));
        files.removeIf([&](const AttachmentFile &known) { return known.name == name; });
        files.append({.path = path(name), .name = name, .modified = FileTime::from(date)});
    }
    std::unique_ptr<OCRStore> open() const
    {
        auto store = std::make_unique<OCRStore>(path(u"reader"_s), path(u"memory.sqlite"_s));
        store->update(files);
        return store;
    }
    /// Which files were read since the last time.
    QStringList takeLog() const
    {
        QFile log(path(u"log"_s));
        const bool isOpen = log.open(QFile::ReadOnly);
        const QStringList names = isOpen ? QString::fromUtf8(log.readAll()).split(u'\n', Qt::SkipEmptyParts) : QStringList();
        log.remove();
        return names;
    }

    QList<AttachmentFile> files;

private:
    QTemporaryDir m_folder;
};

bool isDone(const OCRStore &store, int total) { return store.total() == total && store.done() == total; }

} // namespace

class WordsInFilesTest : public QObject {
    Q_OBJECT
private slots:
    void marksLieOnTheWords()
    {
        const QList<RecognisedLine> lines{line(u"領収書と領収"_s, 0, 1), line(u"書 ABC"_s, 0, 2), line(u"ヌリン"_s, 5, 5, 2), line(u"領収書"_s, 1, 5, 2),
                                          line(u"領収書"_s, 1, 5, 2)};
        const auto found = RecognisedLines::unpacked(RecognisedLines::packed(lines));
        QVERIFY(found);
        const struct {
            QString query;
            QStringList marks;
        } rows[] = {
            {u"領収書"_s, {u"0:0,1+3"_s, u"0:4,1+2"_s, u"0:0,2+1"_s, u"2:1,5+3"_s}}, // one goes on in the next line, one is there twice
            {u"ぬりん 領収書"_s, {u"0:0,1+3"_s, u"0:4,1+2"_s, u"0:0,2+1"_s, u"2:1,5+3"_s, u"2:5,5+3"_s}},
            {u"abc"_s, {u"0:2,2+3"_s}},
            {u"無い"_s, {}},
        };
        for (const auto &row : rows)
            QCOMPARE(marks(RecognisedLines::hits(*found, SearchText::terms(row.query))), row.marks);
        const QList<RecognisedLine> divided{line(u"ab guana-"_s, 0, 1), line(u"ko cd"_s, 0, 2), line(u"e-"_s, 0, 3), line(u"F"_s, 0, 4)};
        QCOMPARE(RecognisedLines::text(divided), u"ab guanako\n cd\ne-F\n"_s);
        QCOMPARE(RecognisedLines::hits(divided, {u"guanako"_s}).size(), 2); // both parts are marked
        const QList<RecognisedLine> columns{line(u"guana-"_s, 0, 8), line(u"ko"_s, 7, 1)}; // the page's second column
        QCOMPARE(marks(RecognisedLines::hits(columns, {u"guanako"_s})), (QStringList{u"0:7,1+2"_s, u"0:0,8+5"_s}));
        const QList<RecognisedLine> down{line(u"領"_s, 7, 1), line(u"収"_s, 7, 2), line(u"書"_s, 7, 3)};
        const QList<HitBox> hits = RecognisedLines::hits(down, {u"領収書"_s});
        QCOMPARE(marks(hits), QStringList{u"0:7,1+1"_s});
        QCOMPARE(qRound(hits.first().normalizedRect.height() * 10), 3);
        QVERIFY(!RecognisedLines::unpacked(RecognisedLines::packed(lines).first(40)));
        QVERIFY(RecognisedLines::unpacked(RecognisedLines::packed({})));
    }

    void eachVersionIsReadOnce()
    {
        Folder folder;
        folder.addPicture(u"古い.png"_s, u"温泉"_s, 1);
        folder.addPicture(u"新しい.PNG"_s, u"領収書"_s, 2);
        folder.files.append({.path = folder.path(u"film.mov"_s), .name = u"film.mov"_s});
        {
            const auto store = folder.open();
            QTRY_VERIFY(isDone(*store, 2));
            QCOMPARE(folder.takeLog(), (QStringList{u"新しい.PNG"_s, u"古い.png"_s}));
            QVERIFY(store->texts().matches(u"新しい.png"_s, {u"領収書"_s}));

            AppSettings::readsPictures.set(false);
            QCOMPARE(store->total(), 0);
            QVERIFY(!store->texts().matches(u"新しい.png"_s, {u"領収書"_s}));
            AppSettings::readsPictures.set(true);
            QTRY_VERIFY(isDone(*store, 2));
        }
        folder.addPicture(u"古い.png"_s, u"草津"_s, 3);
        const auto store = folder.open();
        QTRY_VERIFY(isDone(*store, 2));
        QCOMPARE(folder.takeLog(), QStringList{u"古い.png"_s});
        QVERIFY(store->texts().matches(u"古い.png"_s, {u"草津"_s}) && !store->texts().matches(u"古い.png"_s, {u"温泉"_s}));
        QVERIFY(store->texts().matches(u"新しい.png"_s, {u"領収書"_s}));
        folder.files.removeLast();
        store->update(folder.files);
        QTRY_VERIFY(isDone(*store, 1));
        QVERIFY(!store->texts().matches(u"古い.png"_s, {u"草津"_s}));
    }

    void anotherNameChangesNoWords()
    {
        Folder folder;
        folder.addPicture(u"IMG_1.jpg"_s, u"温泉"_s, 1);
        const auto store = folder.open();
        QTRY_VERIFY(isDone(*store, 1));
        folder.takeLog();
        const FileMover::Moved moved{folder.path(u"IMG_1.jpg"_s), folder.path(u"草津.jpg"_s)};
        QVERIFY(QFile::rename(moved.from, moved.to));
        folder.files.first() = {.path = moved.to, .name = u"草津.jpg"_s};
        store->filesMoved({moved});
        const auto isRenamed = [&] { return store->texts().matches(u"草津.jpg"_s, {u"温泉"_s}) && !store->texts().matches(u"IMG_1.jpg"_s, {u"温泉"_s}); };
        QVERIFY(isRenamed()); // an open search never loses it
        QSignalSpy news(store.get(), &OCRStore::progressed);
        store->update(folder.files);
        QVERIFY(news.wait());
        QVERIFY(isRenamed() && isDone(*store, 1));
        QCOMPARE(folder.takeLog(), QStringList());
    }

    void aCrashCostsOnePicture()
    {
        Folder folder;
        folder.addPicture(u"a.png"_s, u"温泉"_s, 1);
        folder.addPicture(u"b.png"_s, u"領収書"_s, 2);
        folder.write(u"b.png.crash"_s, {});
        {
            const auto store = folder.open();
            QTRY_VERIFY(isDone(*store, 2));
            QVERIFY(store->texts().matches(u"a.png"_s, {u"温泉"_s}));
            store->update(folder.files);
            QTest::qWait(100);
            QCOMPARE(folder.takeLog(), (QStringList{u"b.png"_s, u"a.png"_s}));
        }
        QFile::remove(folder.path(u"b.png.crash"_s));
        const auto store = folder.open();
        QTRY_VERIFY(isDone(*store, 2) && store->texts().matches(u"b.png"_s, {u"領収書"_s}));
        QCOMPARE(folder.takeLog(), QStringList{u"b.png"_s});
    }

    /// The system ends programs when memory runs out: that says nothing about the picture.
    void whatWasKilledIsntTakenForRead()
    {
        Folder folder;
        folder.addPicture(u"a.png"_s, u"温泉"_s, 1);
        folder.write(u"a.png.killed"_s, {});
        const auto store = folder.open();
        QTRY_VERIFY(QFile::exists(folder.path(u"log"_s)));
        QTest::qWait(200);
        QVERIFY(!isDone(*store, 1));
    }

    void withoutAnEngineNothingIsTakenForRead()
    {
        Folder folder;
        folder.addPicture(u"a.png"_s, u"温泉"_s, 1);
        folder.write(u"no-engine"_s, {});
        {
            const auto store = folder.open();
            bool isAnswered = false;
            store->findHits(folder.path(u"a.png"_s), {u"温泉"_s}, this, [&](const QList<HitBox> &hits) { isAnswered = hits.isEmpty(); });
            QTRY_VERIFY(isAnswered);
            QCOMPARE(store->total(), 1);
            QCOMPARE(store->done(), 0);
        }
        QFile::remove(folder.path(u"no-engine"_s));
        const auto store = folder.open();
        QTRY_VERIFY(isDone(*store, 1) && store->texts().matches(u"a.png"_s, {u"温泉"_s}));
    }

    void whoWaitsForAFileComesFirst()
    {
        Folder folder;
        folder.addPicture(u"wanted.png"_s, u"古い温泉"_s, 1);
        folder.addPicture(u"slow.png"_s, u"領収書"_s, 2);
        folder.write(u"slow.png.slow"_s, {});
        const auto store = folder.open();
        QTRY_VERIFY(QFile::exists(folder.path(u"log"_s)));
        QStringList found;
        const auto add = [&found](const QList<HitBox> &hits) { found += marks(hits); };
        {
            QObject gone;
            store->findHits(folder.path(u"wanted.png"_s), {u"古イ"_s}, &gone, add);
        }
        store->findHits(folder.path(u"wanted.png"_s), {u"温泉"_s}, this, add);
        QTRY_COMPARE(found, QStringList{u"0:2,0+2"_s});
        store->findCoverHits(folder.path(u"wanted.png"_s), {u"古イ"_s}, this, add); // is known now
        QTRY_COMPARE(found.size(), 2);
        QCOMPARE(store->done(), 1);
    }
};

QTEST_GUILESS_MAIN(WordsInFilesTest)
#include "WordsInFilesTest.moc"
