/*
 * Runs the importers and the cleanup on files in a temporary folder and looks at what lies on the
 * disk afterwards. init() gives each test a new folder and a new ImportProgress; the test writes
 * its sources, imports them, and compares the list of files and the text of notes with what is
 * expected. Several tests also damage the sources, block the target or call stop(), because a
 * result has to name what failed while the rest still comes in.
 */
#include "base/FileDates.h"
#include "core/interchange/AppleNotesImporter.h"
#include "core/interchange/EnexImporter.h"
#include "core/interchange/ImportCleanup.h"
#include "core/interchange/ItemImporter.h"
#include "core/interchange/WelcomeNotes.h"
#include "core/markdown/MarkdownText.h"
#include "tests/base/ChildProcess.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"

#include <QDir>
#include <QDirIterator>
#include <QTemporaryDir>
#include <QThreadPool>
#include <QtTest>

#include <csignal>
#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

void write(const QString &path, const QByteArray &bytes) { writeScratchFile(path, bytes); }

// A file that can't be opened gives a text of its own, so that a comparison can't take it for an
// empty one.
QString read(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(なし)"_s;
}

/// All files below a folder, hidden ones included.
QStringList files(const QString &folder)
{
    QStringList paths;
    // System adds pipes and links that lead nowhere, so that one copied by mistake shows up in the
    // comparisons.
    QDirIterator items(folder, QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
    while (items.hasNext())
        paths.append(QDir(folder).relativeFilePath(items.next()));
    paths.sort();
    return paths;
}

// The title goes in unescaped, which lets a caller damage it. Callers swap 本文 for other content
// with replace().
QByteArray enexNote(const QByteArray &title, const QByteArray &more = {})
{
    return "<note><title>" + title + "</title><content><![CDATA[<en-note>本文</en-note>]]></content>" + more + "</note>";
}

} // namespace

class ImportsTest : public QObject {
    Q_OBJECT

private slots:
    void init();
    void enexNamesCannotLeadOutside();
    void enexCountsWhatFailed();
    void enexGoesOnBehindDamage();
    void enexKeepsTasksFilesAndTags();
    void enexCanBeStoppedAndRepeated();
    void pagesKeepTheirLinks();
    void cleanupStaysWithinTheItem();
    void itemComesInWholeOrNotAtAll();
    void sticksTakeEverything();
    void noteBringsWhatItNames();
    void scriptOfTheNotesProgram_data();
    void scriptOfTheNotesProgram();
    void welcomesOnlyInEmptyFolders();

private:
    QString path(const QString &name) const { return m_folder->filePath(name); }

    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<ImportProgress> m_progress;
};

void ImportsTest::init()
{
    // Qt Test calls this before each test and each row. Replacing the old objects deletes the
    // previous folder and drops a stop() that was still set.
    m_folder = std::make_unique<QTemporaryDir>();
    m_progress = std::make_unique<ImportProgress>();
}

void ImportsTest::enexNamesCannotLeadOutside()
{
    const QByteArray resource = "<resource><data>QUJD</data><mime>application/pdf</mime><resource-attributes><file-name>../../%1</file-name></resource-attributes></resource>";
    write(path(u"x.enex"_s), "<en-export>"
              + enexNote("../../外", QByteArray(resource).replace("%1", "外.pdf")).replace("本文", "<en-media hash='902fbdd2b1df0c4f70b4a5d23525e932'/>")
              + enexNote("..", QByteArray(resource).replace("../../%1", ".pdf")).replace("本文", "<en-media hash='902FBDD2B1DF0C4F70B4A5D23525E932'/>")
              + "</en-export>");
    const auto result = EnexImporter::importFile(path(u"x.enex"_s), path(u"a/b"_s), path(u"a/b/_Attachments"_s), *m_progress);
    QVERIFY(result);
    // In the title ../../外 the slashes become dashes and the dots in front go, which leaves -..-外;
    // of the file name only the last part stays. Where nothing is left, as with .. and .pdf, 名称未設定
    // steps in. The second note writes the hash in capitals and still gets its file.
    QCOMPARE(files(m_folder->path()), (QStringList{u"a/b/_Attachments/名称未設定.pdf"_s, u"a/b/_Attachments/外.pdf"_s, u"a/b/x/-..-外.md"_s,
                                                   u"a/b/x/名称未設定.md"_s, u"x.enex"_s}));
}

void ImportsTest::enexCountsWhatFailed()
{
    // The file in a has neither name nor type and is reported under the note's title as a.dat. The
    // third note breaks off, so it doesn't count and x.enex itself is reported.
    write(path(u"x.enex"_s), "<en-export>" + enexNote("a", "<resource><data>QUJD</data></resource>").replace("本文", "<en-media hash='902fbdd2b1df0c4f70b4a5d23525e932'/>")
              + enexNote("b") + "<note><title>c");
    write(path(u"_Attachments"_s), "a file where the folder should be");
    const auto result = EnexImporter::importFile(path(u"x.enex"_s), m_folder->path(), path(u"_Attachments"_s), *m_progress);
    QVERIFY(result);
    QCOMPARE(result->notes, 2);
    QCOMPARE(result->failed, (QStringList{u"x.enex"_s, u"a.dat"_s}));
    QVERIFY(!EnexImporter::importFile(path(u"y.enex"_s), m_folder->path(), path(u"_Attachments"_s), *m_progress));

    write(path(u"z.enex"_s), "<en-export>" + enexNote("long").replace("本文", QByteArray(10'000, 'x')) + enexNote("short") + "</en-export>");
    // Needs a child process: a lowered hard limit can't be raised again without privileges, and
    // later tests have to write. z.enex is written before, being longer than the limit itself.
    // With the signal ignored, a write beyond 5,000 bytes fails instead of ending the process.
    const QByteArray failed = ChildProcess::ask([this]() -> QByteArray {
        ::signal(SIGXFSZ, SIG_IGN); // the disk takes no more than this
        const rlimit limit = {5'000, 5'000};
        ::setrlimit(RLIMIT_FSIZE, &limit);
        const auto result = EnexImporter::importFile(path(u"z.enex"_s), m_folder->path(), path(u"_Attachments"_s), *m_progress);
        return result ? result->failed.join(u' ').toUtf8() : "nothing";
    });
    QCOMPARE(failed, "long");
}

void ImportsTest::enexGoesOnBehindDamage()
{
    // Each note has its own damage: a raw control character in a, a wrong end tag in b, a file
    // that breaks off in d, a CDATA section without an end in e, a control character by number and
    // a byte that isn't UTF-8 in g, a hash without a file in f. Only b brings no note, which
    // leaves five.
    write(path(u"x.enex"_s), "<?xml version='1.0' encoding='UTF-8'?><en-export>" + enexNote("a\x0B") + "<note><title>b & c</titel></note>" + enexNote("d", "<resource><data>&")
              + "<note><title>e</title><content>\n  <![CDATA[<div>torn</note>"
              + enexNote("g &#x0B;& h\xE9", "<tag>i</tag>") + enexNote("f").replace("本文", "<en-media hash='0'/>本文") + "</en-export>");
    const auto result = EnexImporter::importFile(path(u"x.enex"_s), m_folder->path(), path(u"_Attachments"_s), *m_progress);
    QVERIFY(result);
    QCOMPARE(result->notes, 5);
    QCOMPARE(result->failed, (QStringList{u"b & c"_s, u"d（途中まで）"_s, u"e（途中まで）"_s, u"fの添付ファイル"_s}));
    QCOMPARE(files(path(u"x"_s)), (QStringList{u"a.md"_s, u"d.md"_s, u"e.md"_s, u"f.md"_s, u"g  & h\uFFFD.md"_s}));
    QCOMPARE(read(path(u"x/e.md"_s)), "# e\n\ntorn\n");
    QCOMPARE(read(path(u"x/g  & h\uFFFD.md"_s)), u"# g  & h\uFFFD\n#i\n\n本文\n"_s);
}

void ImportsTest::enexKeepsTasksFilesAndTags()
{
    // The reminder has a title too, one level deeper, which must not replace the task's own.
    const auto task = [](const QByteArray &title, const QByteArray &group, const QByteArray &order, const QByteArray &status) {
        return "<task><title>" + title + "</title><taskStatus>" + status + "</taskStatus><sortWeight>" + order + "</sortWeight><taskGroupNoteLevelID>" + group
            + "</taskGroupNoteLevelID><reminder><title>x</title></reminder></task>";
    };
    const QByteArray file = "<resource><data>QUJD</data><mime>application/pdf</mime><resource-attributes><file-name>a[1].pdf</file-name></resource-attributes></resource>";
    // A div with the id G1 marks where that group goes, and its tasks are sorted by weight, so A
    // comes before B although it is written later. No div names G2, so its task goes below the
    // text. The content is split into two CDATA sections within 本文 and must be joined again.
    write(path(u"x.enex"_s), "<en-export>" + enexNote("題", "<created>20200102T030405Z</created><updated>20210102T030405Z</updated><tag>R&amp;D</tag><tag>C++</tag><tag>@home</tag><tag>2023</tag><tag>a \"b\", c</tag><tag>旅 行</tag>"
              + task("2 &lt; 3", "G1", "B", "completed") + task("1", "G1", "A", "open") + task("外", "G2", "A", "open") + file)
              .replace("本文", "<en-crypt>ABC</en-crypt><div style='--en-task-group:true;--en-id:G1;'></div>本]]><![CDATA[文") + "</en-export>");
    const auto result = EnexImporter::importFile(path(u"x.enex"_s), m_folder->path(), path(u"_Attachments"_s), *m_progress);
    QVERIFY(result && result->failed.isEmpty());
    QCOMPARE(result->encrypted, 1);
    QCOMPARE(result->created, (QStringList{path(u"x"_s), path(u"_Attachments/a[1].pdf"_s)})); // all of it can be undone
    const QString text = read(path(u"x/題.md"_s));
    // 旅_行 can be written with a # in the text; the other tags go into the front matter, the one
    // with double quotes inside single ones. Square brackets become wide ones in the label of the
    // link, while its target keeps them.
    QCOMPARE(text, u"---\ntags: [\"R&D\", \"C++\", \"@home\", \"2023\", 'a_\"b\",_c']\n---\n# 題\n#旅_行\n\n（暗号化された部分）\n- [ ] 1\n- [x] 2 < 3\n本文\n- [ ] 外\n\n"
                    "[a［1］.pdf](../_Attachments/a[1].pdf)\n"_s);
    const auto dates = FileDates::of(path(u"x/題.md"_s));
    QVERIFY(dates);
    QCOMPARE(dates->created.dateTime().toSecsSinceEpoch(), 1'577'934'245);
    QCOMPARE(dates->modified.dateTime().toSecsSinceEpoch(), 1'609'556'645);
    QCOMPARE(MarkdownText::tags(text), (QStringList{u"R&D"_s, u"C++"_s, u"@home"_s, u"2023"_s, u"a_\"b\",_c"_s, u"旅_行"_s}));
}

void ImportsTest::enexCanBeStoppedAndRepeated()
{
    write(path(u"x.enex"_s), "<en-export>" + enexNote("a") + enexNote("a") + enexNote("b") + "</en-export>");
    const auto import = [this] { return EnexImporter::importFile(path(u"x.enex"_s), m_folder->path(), path(u"_Attachments"_s), *m_progress); };
    QVERIFY(import());
    QCOMPARE(m_progress->total(), 3);
    QCOMPARE(m_progress->done(), 3);
    m_progress->stop();
    // The stop is still set, and yet one note comes in. Its new folder, x 2, is reported so that
    // it can be undone; the other two notes are left out.
    const auto stopped = import();
    QVERIFY(stopped);
    QCOMPARE(stopped->created, QStringList(path(u"x 2"_s)));
    QCOMPARE(files(m_folder->path()), (QStringList{u"x 2/a.md"_s, u"x.enex"_s, u"x/a 2.md"_s, u"x/a.md"_s, u"x/b.md"_s}));
}

void ImportsTest::pagesKeepTheirLinks()
{
    const QString a = u" 0123456789abcdef0123456789abcdef"_s;
    const QString b = u" 00000000000000000000000000000001"_s;
    // Both pages are called 頁 once the 32 digits are cut off, so one becomes 頁 2. The order on the
    // disk decides which; the contents 1 and 2 tell them apart.
    write(path(u"本"_s + a + u"/頁"_s + a + u".md"_s), "1");
    write(path(u"本"_s + a + u"/頁"_s + b + u".md"_s), "2");
    const QString links = u"md5 は d41d8cd98f00b204e9800998ecf8427e. [1](本%1/頁%1.md) [2](本%1/頁%2.md#x) [3](無%1.md) `[1](本%1.md)`"_s;
    write(path(u"目次"_s + a + u".md"_s), QString(links).arg(QString(a).replace(u' ', u"%20"_s), QString(b).replace(u' ', u"%20"_s)).toUtf8());
    // The folder is what is imported.
    const ImportCleanup::Summary summary = ImportCleanup::clean(m_folder->path(), *m_progress);
    QCOMPARE(summary.notes, 3);
    // The folder 本, its two pages and 目次.md.
    QCOMPARE(summary.renamedFiles, 4);
    const QString contents = read(path(u"目次.md"_s));
    const bool isFirst = read(path(u"本/頁.md"_s)) == u"1";
    QVERIFY2(contents.startsWith(u"md5 は d41d8cd98f00b204e9800998ecf8427e. "_s
                                 + (isFirst ? u"[1](本/頁.md) [2](本/頁%202.md#x) [3](無.md) "_s : u"[1](本/頁%202.md) [2](本/頁.md#x) [3](無.md) "_s)),
             qPrintable(contents));
    QVERIFY(contents.contains(u"%200123")); // code stays as it is
}

void ImportsTest::cleanupStaysWithinTheItem()
{
    const QString image = u"0BF53009-CF19-49AD-8846-3F1DE11BB224.png"_s;
    write(path(image), "outside");
    write(path(u"他.md"_s), "#よく 使う#");
    write(path(u"x/"_s + image), "inside");
    // The same image name exists outside and inside x. The label renames only the file inside,
    // with the slashes as dashes, so that ../../中.png can't lead out of the folder. b.md has
    // another label for that file and must follow the name it was given.
    write(path(u"x/a.md"_s), u"****題****\n![外.png](../%1)\n![../../中.png](%1)"_s.arg(image).toUtf8());
    write(path(u"x/b.md"_s), u"****題****\n![中.png](%1)"_s.arg(image).toUtf8());
    // Leads to a note outside x, whose text would change if the cleanup wrote through the link.
    QVERIFY(QFile::link(path(u"他.md"_s), path(u"x/link.md"_s)));
    const auto dates = FileDates::of(path(u"x/b.md"_s));
    ImportCleanup::clean(path(u"x"_s), *m_progress);
    // b.md gets new text below, but its dates must stay.
    QCOMPARE(FileDates::of(path(u"x/b.md"_s)), dates);
    QCOMPARE(files(m_folder->path()), (QStringList{image, u"x/-..-中.png"_s, u"x/a.md"_s, u"x/b.md"_s, u"x/link.md"_s, u"他.md"_s}));
    QCOMPARE(read(path(u"他.md"_s)), u"#よく 使う#"_s);
    QCOMPARE(read(path(u"x/a.md"_s)), u"# 題\n![外.png](../%1)\n![../../中.png](-..-中.png)"_s.arg(image));
    QCOMPARE(read(path(u"x/b.md"_s)), u"# 題\n![中.png](-..-中.png)"_s);
}

void ImportsTest::itemComesInWholeOrNotAtAll()
{
    write(path(u"from/旅 0123456789abcdef0123456789abcdef/a.md"_s), "a");
    const QString item = path(u"from/旅 0123456789abcdef0123456789abcdef"_s);
    const auto import = [&](const QString &folder) { return ItemImporter::importItem(item, folder, path(u"to/_Attachments"_s), *m_progress); };
    for (const QString &place : {u"to/旅"_s, u"to/旅 2"_s}) {
        const auto result = import(path(u"to"_s));
        QVERIFY(result);
        QCOMPARE(result->created, QStringList(path(place)));
    }
    // A folder can't be copied into itself. The list at the end shows that the attempt left
    // nothing behind.
    QVERIFY(!import(item + u"/within"_s));
    const QByteArray code = "\n`#a b#` #c\nd# e\n```\n#f g#\n```";
    write(path(u"from/原本/b.md"_s), "#よく 使う#" + code);
    // These bytes aren't UTF-8, so a QString can't carry the name and system calls have to create
    // and remove the file. It is the one failure counted below.
    const QByteArray nameInOtherLetters = path(u"from/原本/"_s).toUtf8() + "\x8C\xB4.md";
    QVERIFY(::close(::open(nameInOtherLetters.constData(), O_CREAT | O_WRONLY, 0600)) == 0);
    QVERIFY(QFile::link(path(u"from/原本"_s), path(u"from/link"_s)));
    const auto linked = ItemImporter::importItem(path(u"from/link"_s), path(u"to"_s), path(u"to/_Attachments"_s), *m_progress);
    QVERIFY(linked);
    QCOMPARE(linked->failed.size(), 1); // the rest came
    ::unlink(nameInOtherLetters.constData());
    // The tag closed by a second # gets an underscore for its space, while code and unclosed #
    // signs stay. The original, reached through a link, must not change.
    QCOMPARE(read(path(u"to/link/b.md"_s)), u"#よく_使う"_s + QString::fromUtf8(code));
    QCOMPARE(read(path(u"from/原本/b.md"_s)), u"#よく 使う#"_s + QString::fromUtf8(code));
    QVERIFY(QDir(path(u"from/原本"_s)).removeRecursively() && QFile::remove(path(u"from/link"_s)) && QDir(path(u"to/link"_s)).removeRecursively());
    m_progress->stop();
    const auto stopped = import(path(u"to"_s));
    QVERIFY(stopped && stopped->created.isEmpty());
    QCOMPARE(files(m_folder->path()), (QStringList{u"from/旅 0123456789abcdef0123456789abcdef/a.md"_s, u"to/旅 2/a.md"_s, u"to/旅/a.md"_s}));
}

void ImportsTest::sticksTakeEverything()
{
    write(path(u"Alt?/README.md"_s), "");
    write(path(u"Alt?/Readme.md"_s), "");
    write(path(u"Alt?/a.md"_s), "[A](README.md) [a](Readme.md) ![](Shot%2010%3A19.png) ![[Shot 10:19.png]]");
    write(path(u"Alt?/b?.md"_s), "[[B?#c|d]] [[Readme]]");
    write(path(u"Alt?/Shot 10:19.png"_s), "x");
    // Reading a pipe that nobody writes to would wait forever, so the import has to pass it by.
    QVERIFY(::mkfifo(QFile::encodeName(path(u"Alt?/pipe"_s)).constData(), 0600) == 0);
    QVERIFY(QFile::link(path(u"gone"_s), path(u"Alt?/link"_s)));
    // This switch holds for the whole process. It is set back before the next check, because a
    // failing QVERIFY returns at once and would leave it on for the tests that follow.
    SystemCalls::isStick = true;
    const auto folder = ItemImporter::importItem(path(u"Alt?"_s), path(u"to"_s), path(u"to/_Attachments"_s), *m_progress);
    const auto note = ItemImporter::importItem(path(u"Alt?/a.md"_s), path(u"to"_s), path(u"to/_Attachments"_s), *m_progress);
    SystemCalls::isStick = false;

    QVERIFY(folder && note);
    const bool isUpperFirst = QFile::exists(path(u"to/Alt-/README.md"_s)); // as the disk lists them
    const QStringList twins = isUpperFirst ? QStringList{u"README.md"_s, u"Readme 2.md"_s} : QStringList{u"README 2.md"_s, u"Readme.md"_s};
    QCOMPARE(files(path(u"to"_s)),
             QStringList({u"Alt-/"_s + twins[0], u"Alt-/"_s + twins[1], u"Alt-/Shot 10-19.png"_s, u"Alt-/a.md"_s, u"Alt-/b-.md"_s, u"_Attachments/Shot 10-19.png"_s,
                          u"a.md"_s}));
    QCOMPARE(read(path(u"to/Alt-/b-.md"_s)), u"[[b-#c|d]] [[Readme]]"_s);
    QCOMPARE(read(path(u"to/Alt-/a.md"_s)).replace(u"%20"_s, u" "_s), u"[A](%1) [a](%2) ![](Shot 10-19.png) ![[Shot 10-19.png]]"_s.arg(twins[0], twins[1]));
    QVERIFY(read(path(u"to/a.md"_s)).endsWith(u"![](_Attachments/Shot%2010-19.png) ![[Shot 10-19.png]]"_s));
    QCOMPARE(folder->failed, QStringList(u"link"_s)); // a pipe holds nothing that could be missed
}

void ImportsTest::noteBringsWhatItNames()
{
    // 図.png, named in percent form, is copied once for two mentions; p.pdf comes along and its
    // link keeps #page=2; c.png is found in assets, beside the note's folder. The linked note
    // b.md, secret.pdf above the folder, the name in code and assets/d start no copy. The old
    // 図.png stays, so the new one becomes 図 2.png.
    write(path(u"from/a.md"_s), "![](img/%E5%9B%B3.png) [b](b.md) [x](../secret.pdf) [pdf](p.pdf#page=2) `![](p.pdf)` ![](img/%E5%9B%B3.png) ![[c.png]] ![[d]]\n");
    write(path(u"assets/c.png"_s), "above");
    write(path(u"assets/d"_s), "secret");
    write(path(u"from/img/図.png"_s), "new");
    write(path(u"from/p.pdf"_s), "pdf");
    write(path(u"from/b.md"_s), "b");
    write(path(u"secret.pdf"_s), "secret");
    write(path(u"to/_Attachments/図.png"_s), "old");
    const auto result = ItemImporter::importItem(path(u"from/a.md"_s), path(u"to/x"_s), path(u"to/_Attachments"_s), *m_progress);
    QVERIFY(result);
    QCOMPARE(result->created.size(), 4);
    QCOMPARE(files(path(u"to"_s)), (QStringList{u"_Attachments/c.png"_s, u"_Attachments/p.pdf"_s, u"_Attachments/図 2.png"_s, u"_Attachments/図.png"_s, u"x/a.md"_s}));
    QCOMPARE(read(path(u"to/x/a.md"_s)), u"![](../_Attachments/図%202.png) [b](b.md) [x](../secret.pdf) [pdf](../_Attachments/p.pdf#page=2) `![](p.pdf)` ![](../_Attachments/図%202.png) ![[c.png]] ![[d]]\n"_s);
}

void ImportsTest::scriptOfTheNotesProgram_data()
{
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("outcome");
    const QString note = u"echo '{\"folder\":[\"..\",\"a/b\"],\"name\":\"題\",\"created\":\"\",\"modified\":\"\",\"html\":\"x\"}' > \"$4/0000001.json\";"_s;
    // The script writes its results to the folder in its fourth argument. One note, the 2 in
    // locked.txt and an empty object give 1, 2 and 2.json; of the folders, .. is dropped and a/b
    // becomes a-b. test -s comes last, so the script fails if its third argument names no file or
    // an empty one.
    QTest::newRow("notes") << note + u"echo '{}' > \"$4/2.json\"; printf 2 > \"$4/locked.txt\"; test -s \"$3\""_s << u"1 2 2.json a-b"_s;
    QTest::newRow("refused") << u"echo ' error -1743 ' >&2; exit 1"_s << u"refused"_s;
    QTest::newRow("failed") << u"echo ' no ' >&2; exit 1"_s << u"no"_s;
    QTest::newRow("stopped") << u"exec sleep 60"_s << u"cancelled"_s;
    QTest::newRow("not here") << QString() << u"missing"_s;
}

void ImportsTest::scriptOfTheNotesProgram()
{
    QFETCH(QString, script);
    const QString runner = path(u"runner"_s);
    if (!script.isEmpty()) {
        write(runner, "#!/bin/sh\n" + script.toUtf8());
        // Has to follow the writing, as it takes away the right to write.
        QFile::setPermissions(runner, QFile::ReadOwner | QFile::ExeOwner);
    }
    // run() blocks this thread, so stop() has to come from another one, after 100 ms in which the
    // script can start.
    if (script.contains(u"sleep"))
        QThreadPool::globalInstance()->start([this] { QThread::msleep(100); m_progress->stop(); });
    const auto outcome = AppleNotesImporter::run(path(u"to"_s), path(u"to/_Attachments"_s), *m_progress, runner);

    QString text;
    if (const auto *result = std::get_if<ImportResult>(&outcome)) {
        text = u"%1 %2 %3 %4"_s.arg(result->notes).arg(result->locked).arg(result->failed.join(u','), QDir(path(u"to"_s)).relativeFilePath(result->created.first()));
    } else {
        using Kind = AppleNotesImporter::Failure::Kind;
        const auto &failure = std::get<AppleNotesImporter::Failure>(outcome);
        const QHash<Kind, QString> names = {{Kind::Cancelled, u"cancelled"_s}, {Kind::NotAllowed, u"refused"_s}, {Kind::File, u"missing"_s}};
        text = names.value(failure.kind, failure.text);
    }
    QTEST(text, "outcome");
}

void ImportsTest::welcomesOnlyInEmptyFolders()
{
    // A hidden file doesn't make the folder count as filled, yet files() lists it as one of the
    // five below.
    write(path(u"w/.hidden"_s), "x");
    const auto note = WelcomeNotes::seed(path(u"w"_s), m_folder->path());
    QVERIFY(note);
    QCOMPARE(files(path(u"w"_s)).size(), 5);
    const QString text = read(*note);
    QVERIFY(!text.contains(u"{{"));
    // What the note links to and shows is there.
    static const QRegularExpression link(u"\\[\\[([^\\]]+)\\]\\]|\\]\\((_[^)]+)\\)"_s);
    int links = 0;
    for (auto matches = link.globalMatch(text); matches.hasNext(); ++links) {
        const auto match = matches.next();
        QVERIFY2(QFile::exists(path(u"w/"_s + (match.captured(2).isEmpty() ? match.captured(1) + u".md"_s : match.captured(2)))), qPrintable(match.captured()));
    }
    // Without a lower bound, a text in which the loop found nothing would pass.
    QVERIFY(links >= 4);
    // The notes from the first call now fill the folder, so a second call must add nothing.
    QVERIFY(!WelcomeNotes::seed(path(u"w"_s), m_folder->path()));
    QVERIFY(!WelcomeNotes::seed(path(u"missing"_s), m_folder->path()));
}

QTEST_GUILESS_MAIN(ImportsTest)
#include "ImportsTest.moc"
