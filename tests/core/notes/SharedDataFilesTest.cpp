#include "base/AppIdentity.h"
#include "base/Settings.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/CloudWatcher.h"
#include "core/notes/PinStore.h"
#include "core/notes/SharedSettings.h"
#include "core/notes/ViewOptionsStore.h"
#include "tests/base/ScratchFile.h"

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

    static void write(const QString &path, const QByteArray &bytes) { writeScratchFile(path, bytes); }
    static QByteArray read(const QString &path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

private slots:
    void init() { m_folder = std::make_unique<QTemporaryDir>(); }

    void filesHaveTheFormOfOtherComputers()
    {
        PinStore::save({u"b.md"_s, u"a.md"_s}, root());
        QCOMPARE(read(dataFile(u"pins.json"_s)), QByteArray("[\n  \"a.md\",\n  \"b.md\"\n]"));
        ViewOptionsStore::save({{u"all"_s, {SortKey::Title, true}}}, root());
        QCOMPARE(read(dataFile(u"view-options.json"_s)),
                 QByteArray("{\n  \"all\": {\n    \"ascending\": true,\n    \"key\": \"title\"\n  }\n}"));
    }

    void defaultOrderIsNotKept()
    {
        ViewOptionsStore::save({{u"all"_s, {SortKey::Title, true}}, {u"trash"_s, {SortKey::Title, true}}}, root());
        ViewOptionsStore::update(root(), {}, [](ViewOptionsStore::Table &table) {
            ViewOptionsStore::changePlace(table, u"all"_s, [](ViewOptions &options) { options = {}; });
        });
        QCOMPARE(ViewOptionsStore::load(root())->keys(), QStringList{u"trash"_s});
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

    void settingsAreSharedByTheComputersOfAWorkspace()
    {
        const QString file = dataFile(u"settings.json"_s);
        write(file, R"({"editor.fontDesign": "serif", "ocr.enabled": null, "other": 1, "editor.spellCheck": true})");
        Settings settings(root() + u"/own.json"_s);
        settings.registerDefaults({{u"editor.spellCheck"_s, true}, {u"editor.fontDesign"_s, u"system"_s}});
        SharedSettings shared(settings);
        QCOMPARE(shared.load(root()), QSet{u"editor.fontDesign"_s});
        QCOMPARE(settings.text(u"editor.fontDesign"_s), u"serif"_s);

        // Several changes are written at once; what other computers wrote stays.
        settings.set(u"editor.lineSpacing"_s, 1.5);
        settings.remove(u"editor.fontDesign"_s);
        settings.set(u"window.width"_s, 5);
        const QByteArray wanted = "{\n  \"editor.lineSpacing\": 1.5,\n  \"editor.spellCheck\": true,\n  \"ocr.enabled\": null,\n  \"other\": 1\n}";
        QTRY_COMPARE(read(file), wanted);

        // A change of the last moment goes into the workspace that is left; the next one gets a file of its own.
        settings.set(u"ocr.enabled"_s, false);
        const QString next = root() + u"/next"_s;
        QVERIFY(QDir().mkdir(next));
        shared.load(next);
        QVERIFY(read(file).contains("\"ocr.enabled\": false"));
        QCOMPARE(read(AppIdentity::dataFile(u"settings.json"_s, next)), QByteArray("{\n  \"editor.lineSpacing\": 1.5,\n  \"ocr.enabled\": false\n}"));

        // What can't be read isn't replaced by less.
        write(file, "{ broken");
        shared.load(root());
        QCOMPARE(read(dataFile(u"settings-broken.json"_s)), QByteArray("{ broken"));
        write(file, "{ broken again");
        settings.set(u"ocr.enabled"_s, true);
        shared.load(next); // writes before
        QCOMPARE(read(file), QByteArray("{ broken again"));
    }

    void versionsFromSeveralComputersAreAllKept()
    {
        using namespace CloudConflicts;
        QCOMPARE(plan({}), std::nullopt);
        const Candidate current{u"a"_s, {1000}, {}, true};
        const Candidate newest{u"b"_s, {1005}, u"iPad"_s};
        const Candidate middle{u"c"_s, {1003}};
        QCOMPARE(plan({current, newest, middle, {u"c"_s, {1}}}), (Plan{newest, {middle, current}}));
        const Candidate equal{u"b"_s, {1000}};
        QCOMPARE(plan({equal, current}), (Plan{current, {equal}}));

        QCOMPARE(copyName(u"/n/X.md"_s, u"iPhone"_s), u"X（iPhoneで書いた版）.md"_s);
        QCOMPARE(copyName(u"/n/X"_s, u"  "_s), u"X（ほかの端末で書いた版）.md"_s);
        QCOMPARE(copyName(u"/n/X.md"_s, u"../a"_s), u"X（..-aで書いた版）.md"_s);
        QVERIFY(copyName(u"/n/"_s + u"題"_s.repeated(80) + u".md"_s, u"端"_s.repeated(100)).toUtf8().size() <= 255);

        const QString pins = dataFile(u"pins.json"_s);
        const QString orders = dataFile(u"view-options.json"_s);
        QDir().mkpath(QFileInfo(pins).path());
        QVERIFY(mergeDataFile(pins, {{R"(["a.md", "c.md"])", {2}}, {"{", {3}}, {R"(["a.md", "b.md"])", {1}}}));
        QCOMPARE(read(pins), QByteArray("[\n  \"a.md\",\n  \"b.md\",\n  \"c.md\"\n]"));
        QVERIFY(mergeDataFile(orders, {{R"({"all": 2})", {2}}, {R"({"all": 1, "folder:a": 1})", {1}}}));
        QCOMPARE(read(orders), QByteArray("{\n  \"all\": 2,\n  \"folder:a\": 1\n}"));
        QVERIFY(!mergeDataFile(pins, {{"{", {1}}}));
        QVERIFY(!mergeDataFile(root() + u"/pins.json"_s, {{"[]", {1}}}));

        CloudArrivals arrivals;
        QVERIFY(!arrivals.landed(u"a"_s, true));
        QVERIFY(!arrivals.landed(u"a"_s, false));
        QVERIFY(arrivals.landed(u"a"_s, true));
        QVERIFY(!arrivals.landed(u"a"_s, true));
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
