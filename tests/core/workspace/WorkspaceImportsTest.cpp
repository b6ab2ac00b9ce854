/*
 * Imports files into a real workspace in a temporary folder and looks at the disk, the list and
 * the messages afterwards. Place sets up the scene: the workspace is its subfolder "notes", and
 * what is to be imported is written beside it. An import goes on after the call that starts it, so
 * the cases wait until title() is empty or a message has come. Undo and redo are followed by
 * files().finish() before the disk is looked at.
 */
#include "base/Settings.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/core/session/MemoryEditor.h"

#include <QDir>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// What comes into a workspace from outside, and goes again when that is undone.
class WorkspaceImportsTest : public QObject {
    Q_OBJECT

private slots:
    void comesInAndIsUndone();
    void tellsWhatFailed();
    void tellsWhereNoFileMayGo();
    void goesBesideTheLastOne();
    void readsExportsInFolders();
    void endsWithTheFolder();
    void seedsFirstNotes();
};

namespace {

// Keeps what the user would have been told as "message|detail". The callback is never called, so
// nothing that depends on an answer goes on. The using line keeps the base class's other overloads
// of ask visible, which the override would hide.
class Listening : public NoQuestions {
public:
    using NoQuestions::ask;
    void ask(const Question &question, std::function<void(int)>) override { told.append(question.message + u'|' + question.detail); }
    QStringList told;
};

// The order of the members matters: the workspace is made last, since it takes the user, and goes
// first, while its folder still exists.
struct Place {
    Place()
    {
        // Settings are shared by the whole process, so the folder and note of the case before
        // would be remembered here.
        for (const QString &key : {u"workspace.rootPath"_s, u"workspace.lastNote"_s})
            Settings::shared().remove(key);
        QDir(folder.path()).mkpath(u"notes/仕事"_s);
        write(u"notes/仕事/前から.md"_s, "# 前から\n");
        // Set before the folder is opened, as opening it may already ask for an editor.
        workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
        workspace.openFolder(path(u"notes"_s), true);
    }
    QString path(const QString &name) const { return folder.filePath(name); }
    bool has(const QString &name) const { return QFile::exists(path(name)); }
    // Cases write to paths such as 旅行/宿.md without making the folder first; the helper has to do
    // it.
    void write(const QString &name, const QByteArray &text) const { writeScratchFile(path(name), text); }

    QTemporaryDir folder;
    Listening user;
    MemoryEditor *editor = nullptr;
    Workspace workspace{user};
};

} // namespace

void WorkspaceImportsTest::comesInAndIsUndone()
{
    Place place;
    place.write(u"x.enex"_s, "<en-export><note><title>a</title><content>b</content></note></en-export>");
    place.write(u"旅行/宿.md"_s, "# 宿\n");
    // Moving things in from outside the workspace is an import, and both items make up one step to
    // undo.
    place.workspace.files().move({place.path(u"x.enex"_s), place.path(u"旅行"_s)}, place.path(u"notes/仕事"_s));
    // The title is there as soon as the call returns. Without this check, the wait below could
    // pass for an import that never began.
    QVERIFY(!place.workspace.imports().title().isEmpty());
    QTRY_VERIFY(place.workspace.imports().title().isEmpty());
    QVERIFY(place.has(u"notes/仕事/x/a.md"_s) && place.has(u"notes/仕事/旅行/宿.md"_s));
    QCOMPARE(place.workspace.list().place(), SidebarItem::folder(place.path(u"notes/仕事/旅行"_s)));

    UndoManager &undo = place.workspace.undoManager();
    QCOMPARE(undo.undoActionName(), u"読み込み"_s);
    // The second round shows that a redone import can be undone again.
    for (int round = 0; round < 2; ++round) {
        undo.undo();
        place.workspace.files().finish();
        QVERIFY(!place.has(u"notes/仕事/x"_s) && !place.has(u"notes/仕事/旅行"_s) && place.has(u"notes/仕事/前から.md"_s));
        // Undoing puts the notes into the trash, under the path they had in the workspace.
        QVERIFY(place.has(u"notes/.trash/仕事/旅行/宿.md"_s));
        undo.redo();
        place.workspace.files().finish();
        QVERIFY(place.has(u"notes/仕事/x/a.md"_s) && place.has(u"notes/仕事/旅行/宿.md"_s));
    }
    // One of the two folders is deleted behind the program's back. Undo still takes away the other
    // one, and redo brings back just that, without a word to the user.
    QVERIFY(QDir(place.path(u"notes/仕事/旅行"_s)).removeRecursively());
    undo.undo();
    place.workspace.files().finish();
    QVERIFY(!place.has(u"notes/仕事/x"_s));
    undo.redo();
    place.workspace.files().finish();
    QVERIFY(place.has(u"notes/仕事/x/a.md"_s) && !place.has(u"notes/仕事/旅行"_s));
    QCOMPARE(place.user.told, QStringList());
}

void WorkspaceImportsTest::tellsWhatFailed()
{
    Place place;
    // The second note breaks off, so one is read and one fails.
    place.write(u"x.enex"_s, "<en-export><note><title>a</title><content>b</content></note><note>");
    // The folder that holds the workspace itself can't go into it, and gone.md doesn't exist. The
    // three items bring two messages: a refusal and a summary.
    place.workspace.imports().importItems({place.path(u"x.enex"_s), place.folder.path(), place.path(u"gone.md"_s)}, place.path(u"notes"_s));
    QTRY_COMPARE(place.user.told.size(), 2);
    QVERIFY(place.user.told.first().startsWith(u"取り込めませんでした|"_s));
    QCOMPARE(place.user.told.last(), u"1件のメモを読み込みました|1件は読み込めませんでした。\nx.enex"_s);
    // The page isn't read as a note in spite of its ending in capitals: it is copied as it is and
    // counted apart from the notes.
    place.write(u"pages/more/a.HTML"_s, "<p>a</p>");
    place.workspace.imports().importItems({place.path(u"pages"_s)}, place.path(u"notes"_s));
    QTRY_COMPARE(place.user.told.size(), 3);
    QCOMPARE(place.user.told.last(), u"0件のメモを読み込みました|メモとして読めない形式のファイル1件は、そのまま入れました。"_s);
}

void WorkspaceImportsTest::tellsWhereNoFileMayGo()
{
    Place place;
    place.write(u"others/a"_s, "a");
    // The folder for attachments is a link that leads out of the workspace. Writing through it
    // would put b.png into "others".
    QVERIFY(QFile::link(place.path(u"others"_s), place.path(u"notes/_Attachments"_s)));
    place.write(u"from/b.md"_s, "![](b.png)\n");
    place.write(u"from/b.png"_s, "b");
    place.workspace.imports().importItems({place.path(u"from/b.md"_s)}, place.path(u"notes"_s));
    QTRY_VERIFY(place.workspace.imports().title().isEmpty());
    const QString told = place.user.told.join(u'\n');
    QVERIFY2(told.contains(u"「_Attachments」"_s) && told.contains(u"b.png"_s), qPrintable(told));
    // The note comes in all the same; just its attachment is left out, and the message names both
    // the folder and the file.
    QVERIFY(place.has(u"notes/b.md"_s) && !place.has(u"others/b.png"_s));
}

void WorkspaceImportsTest::goesBesideTheLastOne()
{
    Place place;
    place.write(u"x.enex"_s, "<en-export><note><title>a</title><content>b</content></note></en-export>");
    Imports &imports = place.workspace.imports();
    place.workspace.list().setPlace(SidebarItem::folder(place.path(u"notes/仕事"_s)));
    // Imports into the folder that Imports suggests, and tells whether the list then shows the
    // expected one.
    const auto importedTo = [&](const QString &folder) {
        imports.importItems({place.path(u"x.enex"_s)}, imports.folder());
        return QTest::qWaitFor([&] { return imports.title().isEmpty(); }) && place.workspace.list().place() == SidebarItem::folder(place.path(folder));
    };
    QVERIFY(importedTo(u"notes/仕事/x"_s));
    // The list shows 仕事/x since the first import, yet the next goes beside it and not into it, and
    // gets a number as the name is taken.
    QVERIFY(importedTo(u"notes/仕事/x 2"_s));
    // Once the user has chosen that folder, it is the target: the result is x/x.
    place.workspace.list().setPlace(SidebarItem::folder(place.path(u"notes/仕事/x"_s)));
    QVERIFY(importedTo(u"notes/仕事/x/x"_s));
}

void WorkspaceImportsTest::readsExportsInFolders()
{
    Place place;
    const QByteArray file = "<resource><data>YQ==</data><resource-attributes><file-name>f.csv</file-name></resource-attributes></resource>";
    place.write(u"exports/more/y.enex"_s, "<en-export><note><title>a</title><content>b</content>" + file + "</note></en-export>");
    // The content of c is never closed. c is kept as far as it goes and counts twice: among the 4
    // notes read (a, c, d and own) and as the 1 that failed.
    place.write(u"exports/z.enex"_s, "<en-export><note><title>c</title><content>words</note><note><title>d</title><content>e</content></note></en-export>");
    place.write(u"exports/own.md"_s, "# own");
    place.workspace.imports().importItems({place.path(u"exports"_s)}, place.path(u"notes"_s));
    QTRY_COMPARE(place.user.told, QStringList(u"4件のメモを読み込みました|1件は読み込めませんでした。\nc（途中まで）"_s));
    QCOMPARE(place.workspace.list().place(), SidebarItem::folder(place.path(u"notes/exports"_s)));
    QVERIFY(place.has(u"notes/exports/own.md"_s) && place.has(u"notes/exports/more/y/a.md"_s) && place.has(u"notes/exports/z/c.md"_s));
    // An export that was read completely isn't copied along. The one with a broken note is, so
    // that nothing in it is lost.
    QVERIFY(!place.has(u"notes/exports/more/y.enex"_s) && place.has(u"notes/exports/z.enex"_s));
    QVERIFY(place.has(u"notes/_Attachments/f.csv"_s));
    // One step takes back the attachment too, though it lies outside the imported folder.
    place.workspace.undoManager().undo();
    place.workspace.files().finish();
    QVERIFY(!place.has(u"notes/exports"_s) && !place.has(u"notes/_Attachments/f.csv"_s));
}

void WorkspaceImportsTest::endsWithTheFolder()
{
    Place place;
    // So many notes that the import is still busy when the workspace is told to save.
    place.write(u"x.enex"_s, "<en-export>" + QByteArray("<note><title>a</title><content>b</content></note>").repeated(2000) + "</en-export>");
    place.workspace.imports().importItems({place.path(u"x.enex"_s)}, place.path(u"notes"_s));
    QTRY_VERIFY(place.workspace.imports().done() > 0);
    QCOMPARE(place.workspace.imports().total(), 2000);
    // Saving everything ends the import at once, with an empty title and no wait.
    QVERIFY(place.workspace.saveOrPreserveAll().isEmpty());
    QVERIFY(place.workspace.imports().title().isEmpty());
    // Fewer files than notes: it was stopped, and didn't just finish in time.
    QVERIFY(QDir(place.path(u"notes/x"_s)).entryList(QDir::Files).size() < 2000);
    // What had come in by then can still be undone as a whole.
    place.workspace.undoManager().undo();
    place.workspace.files().finish();
    QVERIFY(!place.has(u"notes/x"_s));
}

void WorkspaceImportsTest::seedsFirstNotes()
{
    Place place;
    QDir().mkpath(place.path(u"new"_s));
    place.workspace.openChosenFolder(place.path(u"new"_s), true);
    // Wait for the open note: the first notes aren't sure to be there when the call returns.
    QTRY_VERIFY(place.workspace.openNotes().active());
    QCOMPARE(QDir(place.path(u"new"_s)).entryList({u"*.md"_s}).size(), 3);
}

QTEST_MAIN(WorkspaceImportsTest)
#include "WorkspaceImportsTest.moc"
