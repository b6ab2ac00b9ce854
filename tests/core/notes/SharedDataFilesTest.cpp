#include "base/AppIdentity.h"
#include "core/notes/PinStore.h"
#include "core/notes/ViewOptionsStore.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

class SharedDataFilesTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    QString root() const { return m_folder->path(); }
    QString dataFile(const QString &name) const { return AppIdentity::dataFile(name, root()); }

    static void write(const QString &path, const QByteArray &bytes)
    {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    static QByteArray read(const QString &path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

private slots:
    void init() { m_folder = std::make_unique<QTemporaryDir>(); }

    void pinsAreKept()
    {
        QCOMPARE(PinStore::load(root()), std::optional(QSet<QString>{}));
        PinStore::save({u"b.md"_s, u"a.md"_s}, root());
        QCOMPARE(read(dataFile(u"pins.json"_s)), QByteArray("[\n  \"a.md\",\n  \"b.md\"\n]"));
        // Another computer has added a pin meanwhile.
        write(dataFile(u"pins.json"_s), "[\"a.md\", \"c.md\"]");
        const auto pins = PinStore::update(root(), {}, [](QSet<QString> &pins) { pins.insert(u"d.md"_s); });
        QCOMPARE(pins, (QSet<QString>{u"a.md"_s, u"c.md"_s, u"d.md"_s}));
        QCOMPARE(PinStore::load(root()), std::optional(pins));
    }

    void brokenPinsAreNotEmptyAndStayBeside()
    {
        write(dataFile(u"pins.json"_s), "{ こわれた");
        QCOMPARE(PinStore::load(root()), std::nullopt);
        PinStore::save({u"c.md"_s}, root());
        QCOMPARE(read(dataFile(u"pins-broken.json"_s)), QByteArray("{ こわれた"));
        QCOMPARE(PinStore::load(root()), std::optional(QSet{u"c.md"_s}));
    }

    void pinsOfTheOlderFolderAreReadAndLeftAlone()
    {
        const QString older = root() + u"/.pennet/pins.json"_s;
        write(older, "[\"a.md\"]");
        QCOMPARE(PinStore::load(root()), std::optional(QSet{u"a.md"_s}));
        PinStore::save({u"a.md"_s, u"b.md"_s}, root());
        QCOMPARE(PinStore::load(root()), std::optional(QSet{u"a.md"_s, u"b.md"_s}));
        QVERIFY(QFile::exists(dataFile(u"pins.json"_s)));
        QCOMPARE(read(older), QByteArray("[\"a.md\"]"));
    }

    void orderOfOnePlaceLeavesTheOthers()
    {
        ViewOptionsStore::save({{u"folder:a"_s, {SortKey::Title, false}}}, root());
        const auto table = ViewOptionsStore::update(root(), u"all"_s, {}, [](ViewOptions &options) { options.ascending = true; });
        const ViewOptionsStore::Table expected{{u"folder:a"_s, {SortKey::Title, false}}, {u"all"_s, {SortKey::Modified, true}}};
        QCOMPARE(table, expected);
        QCOMPARE(ViewOptionsStore::load(root()), std::optional(expected));
        ViewOptionsStore::update(root(), u"all"_s, {}, [](ViewOptions &options) { options = {}; });
        QCOMPARE(ViewOptionsStore::load(root())->size(), 1);
    }

    void fileThatIsElsewhereIsNeverWritten()
    {
        write(dataFile(u".view-options.json.icloud"_s), {});
        write(dataFile(u".pins.json.icloud"_s), {});
        QCOMPARE(ViewOptionsStore::load(root()), std::nullopt);
        ViewOptionsStore::save({}, root());
        PinStore::save({u"a.md"_s}, root());
        QVERIFY(!QFile::exists(dataFile(u"view-options.json"_s)));
        QVERIFY(!QFile::exists(dataFile(u"pins.json"_s)));
    }

    void viewOptionsReadWhatOlderVersionsWrote_data()
    {
        QTest::addColumn<QByteArray>("json");
        QTest::addColumn<bool>("valid");
        QTest::addColumn<QString>("key");
        QTest::addColumn<bool>("ascending");
        QTest::newRow("one word") << QByteArray(R"({"sort": "title"})") << true << u"title"_s << true;
        QTest::newRow("unknown word") << QByteArray(R"({"sort": "createdOldest"})") << true << u"modified"_s << false;
        QTest::newRow("nothing") << QByteArray("{}") << true << u"modified"_s << false;
        QTest::newRow("natural direction") << QByteArray(R"({"key": "title", "sort": "createdNewest"})") << true << u"title"_s << true;
        QTest::newRow("both") << QByteArray(R"({"key": "modified", "ascending": true})") << true << u"modified"_s << true;
        QTest::newRow("capital") << QByteArray(R"({"key": "Title"})") << false << QString() << false;
        QTest::newRow("number") << QByteArray(R"({"key": 1})") << false << QString() << false;
    }
    void viewOptionsReadWhatOlderVersionsWrote()
    {
        QFETCH(QByteArray, json);
        QFETCH(bool, valid);
        const auto options = ViewOptions::fromJson(QJsonDocument::fromJson(json).object());
        QCOMPARE(options.has_value(), valid);
        if (valid) {
            QTEST(SortKeys::name(options->key), "key");
            QTEST(options->ascending, "ascending");
        }
    }
};

QTEST_GUILESS_MAIN(SharedDataFilesTest)
#include "SharedDataFilesTest.moc"
