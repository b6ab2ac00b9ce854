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
        ViewOptionsStore::update(root(), u"all"_s, {}, [](ViewOptions &options) { options = {}; });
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
