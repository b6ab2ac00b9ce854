#include "base/AppIdentity.h"
#include "base/FileDates.h"
#include "base/Settings.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/PinStore.h"
#include "core/notes/SharedSettings.h"
#include "core/notes/ViewOptionsStore.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"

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

    void ordersOfLaterVersionsStay()
    {
        const QByteArray later = R"("folder:a": { "key": "colour", "shades": 3 })";
        write(dataFile(u"view-options.json"_s), R"({"all": {"key": "title"}, )" + later + '}');
        const auto choose = [this](const QString &place) {
            return ViewOptionsStore::update(root(), {}, [&place](ViewOptionsStore::Table &table) {
                ViewOptionsStore::changePlace(table, place, [](ViewOptions &options) { options.ascending = !options.ascending; });
            });
        };
        const auto table = choose(u"trash"_s);
        QVERIFY(table);
        QCOMPARE(table->value(u"all"_s), (ViewOptions{SortKey::Title, true}));
        QCOMPARE(table->value(u"folder:a"_s).key, SortKey::Modified);
        QVERIFY(read(dataFile(u"view-options.json"_s)).simplified().contains(later));
        choose(u"folder:a"_s);
        QCOMPARE(ViewOptionsStore::load(root())->value(u"folder:a"_s), (ViewOptions{SortKey::Modified, true}));
        QVERIFY(!read(dataFile(u"view-options.json"_s)).contains("colour"));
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

    /// Else whoever writes next would begin it anew.
    void fileThatAFailingDriveHidesIsNotMissing()
    {
        QCOMPARE(PinStore::load(root()), QSet<QString>());
        SystemCalls::failing = SystemCalls::Everything;
        const auto pins = PinStore::load(root());
        SystemCalls::failing = SystemCalls::Nothing;
        QCOMPARE(pins, std::nullopt);
    }

    void settingsAreSharedByTheComputersOfAWorkspace()
    {
        const QString file = dataFile(u"settings.json"_s);
        write(file, R"({"editor.fontDesign": "serif", "ocr.enabled": null, "other": 1, "editor.spellCheck": true})");
        Settings settings(root() + u"/own.json"_s);
        settings.registerDefaults({{u"editor.spellCheck"_s, true}, {u"editor.fontDesign"_s, u"system"_s}});
        SharedSettings shared(settings);
        const auto load = [&shared](const QString &root) {
            const QSet<QString> changed = shared.load(root);
            shared.finish();
            return changed;
        };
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
        load(next);
        QVERIFY(read(file).contains("\"ocr.enabled\": false"));
        QCOMPARE(read(AppIdentity::dataFile(u"settings.json"_s, next)), QByteArray("{\n  \"editor.lineSpacing\": 1.5,\n  \"ocr.enabled\": false\n}"));

        // A folder that is named in one workspace holds notes in another.
        settings.set(u"attachments.folder"_s, u"Material"_s);
        const QString third = root() + u"/third"_s;
        QVERIFY(QDir().mkdir(third));
        QCOMPARE(load(third), QSet{u"attachments.folder"_s});
        QVERIFY(!settings.isStored(u"attachments.folder"_s));
        QVERIFY(!read(AppIdentity::dataFile(u"settings.json"_s, third)).contains("Material"));
        shared.load(next);
        QCOMPARE(settings.text(u"attachments.folder"_s), u"Material"_s);

        // What can't be read isn't replaced by less.
        write(file, "[1]");
        load(root());
        QCOMPARE(read(dataFile(u"settings-broken.json"_s)), QByteArray("[1]"));
        QVERIFY(read(file).startsWith('{'));
        write(file, "{ broken");
        load(root());
        QCOMPARE(read(dataFile(u"settings-broken.json"_s)), QByteArray("{ broken"));
        write(file, "{ broken again");
        settings.set(u"ocr.enabled"_s, true);
        shared.load(next); // writes before
        QCOMPARE(read(file), QByteArray("{ broken again"));
    }

    void noChangeByAnotherComputerIsMissed()
    {
        const QString file = dataFile(u"settings.json"_s), key = u"editor.lineSpacing"_s;
        write(file, R"({"editor.lineSpacing": 1})");
        Settings settings(root() + u"/own.json"_s);
        SharedSettings shared(settings);
        shared.load(root());
        shared.reload();
        shared.finish(); // its answer is on the way
        write(file, R"({"editor.lineSpacing": 2})");
        shared.reload();
        QTRY_COMPARE(settings.number(key), 2);
        emit settings.changed(key); // with nothing to write
        write(file, R"({"editor.lineSpacing": 3})");
        shared.reload();
        QTRY_COMPARE(settings.number(key), 3);
    }

    void versionsFromSeveralComputersAreMerged()
    {
        const auto path = [this](const QString &name) { return dataFile(name); };
        write(path(u"pins.json"_s), R"(["a.md", "c.md"])");
        write(path(u"pins.sync-conflict-20270101-120000-ABCDEF.json"_s), R"(["a.md", "b.md"])");
        write(path(u"pins (conflicted copy 2027-01-01 120000).json"_s), "{"); // nobody knows what it says
        write(path(u"view-options (conflicted copy 2027-01-01 120000).json"_s), R"({"all": {"key": "title"}, "folder:a": {}})");
        QVERIFY(FileDates::setModified(path(u"view-options (conflicted copy 2027-01-01 120000).json"_s), {1}));
        write(path(u"view-options.json"_s), R"({"all": {"key": "created"}})");
        write(path(u"settings-broken.json"_s), "{}");
        CloudConflicts::settle(root());
        QCOMPARE(read(path(u"pins.json"_s)), QByteArray("[\n  \"a.md\",\n  \"b.md\",\n  \"c.md\"\n]"));
        QCOMPARE(read(path(u"view-options.json"_s)).simplified(), QByteArray(R"({ "all": { "key": "created" }, "folder:a": { } })"));
        QCOMPARE(QDir(path({})).entryList(QDir::Files),
                 QStringList({u"pins (conflicted copy 2027-01-01 120000).json"_s, u"pins.json"_s, u"settings-broken.json"_s, u"view-options.json"_s}));
    }

    void whatLeadsOutsideIsNeitherReadNorWritten()
    {
        const QString workspace = root() + u"/workspace"_s, others = root() + u"/others"_s;
        write(others + u"/pins.json"_s, R"(["theirs.md"])");
        write(others + u"/text"_s, "text");
        QVERIFY(QDir().mkpath(workspace + u"/.vantu"_s));
        QVERIFY(QFile::link(others + u"/text"_s, AppIdentity::dataFile(u"pins.json"_s, workspace)));
        PinStore::save({u"a.md"_s}, workspace);
        QCOMPARE(read(others + u"/text"_s), QByteArray("text"));

        QVERIFY(QDir(workspace + u"/.vantu"_s).removeRecursively());
        QVERIFY(QFile::link(others, workspace + u"/.vantu"_s));
        QCOMPARE(PinStore::load(workspace), std::nullopt);
        PinStore::save({u"a.md"_s}, workspace);
        QCOMPARE(read(others + u"/pins.json"_s), QByteArray(R"(["theirs.md"])"));
        QCOMPARE(QDir(others).entryList(QDir::Files).size(), 2);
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
