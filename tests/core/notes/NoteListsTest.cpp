/*
 * Checks what the lists around notes are built from: trees of tags and folders, scans for
 * attachments, and groups by date. The input is either summaries made in memory or empty files in
 * one temporary folder, and trees and groups are flattened to short texts so that a whole result
 * is compared at once. The tests share that folder and nothing empties it between them, so their
 * order counts: the folder tree is read before later tests add folders of their own. A failing
 * drive is imitated by replacing opendir and naming one path to refuse.
 */
#include "base/FileDates.h"
#include "core/notes/AttachmentFile.h"
#include "core/notes/FileNode.h"
#include "core/notes/NoteGroup.h"
#include "core/notes/TagNode.h"

#include <QDir>
#include <QTemporaryDir>
#include <QtTest>

#include <cerrno>
#include <dirent.h>
#include <fcntl.h>

using namespace Qt::StringLiterals;

static QByteArray refusedFolder; ///< by a drive that fails

/// Takes the place of the system library's.
extern "C" DIR *opendir(const char *path)
{
    if (path == refusedFolder) {
        errno = EIO;
        return nullptr;
    }
    // Calling opendir here would only come back to this function, so the folder is opened by
    // descriptor instead. The stream takes the descriptor over, and closedir closes both.
    return ::fdopendir(::open(path, O_RDONLY | O_DIRECTORY | O_CLOEXEC));
}

namespace {

NoteSummary tagged(const QString &name, const QString &tags)
{
    return NoteSummary::make(u"/w/"_s + name, tags + u'\n', {}, {}, u"/w"_s);
}

// Path and text are the same for each note, so only the two times can decide its group.
NoteSummary dated(const QDateTime &modified, const QDateTime &created)
{
    return NoteSummary::make(u"/w/a.md"_s, {}, FileTime::from(modified), FileTime::from(created), u"/w"_s);
}

QString outline(const QList<TagNode> &nodes)
{
    QStringList texts;
    for (const TagNode &node : nodes)
        texts.append(node.name + u'=' + node.id + (node.children.isEmpty() ? QString() : u'(' + outline(node.children) + u')'));
    return texts.join(u' ');
}

QString outline(const QList<FileNode> &nodes)
{
    QStringList texts;
    for (const FileNode &node : nodes)
        texts.append(node.name + (node.children.isEmpty() ? QString() : u'(' + outline(node.children) + u')'));
    return texts.join(u' ');
}

// Sorted, so that a test doesn't depend on the order in which the file system lists its entries.
QStringList names(const QList<AttachmentFile> &files)
{
    QStringList names;
    for (const AttachmentFile &file : files)
        names.append(file.name);
    names.sort();
    return names;
}

} // namespace

class NoteListsTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;
    QString path(const QString &name) const { return m_folder.filePath(name); }
    void write(const QString &name) const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        // A failure here leaves only this helper: the test is marked as failed, but its next lines
        // still run.
        QVERIFY(file.open(QIODevice::WriteOnly));
    }

private slots:
    void tagTree()
    {
        const QList<NoteSummary> notes{tagged(u"1.md"_s, u"#Work/Minutes #v10"_s), tagged(u"2.md"_s, u"#work/todo #Idea #v2"_s)};
        QCOMPARE(TagNode::tree({notes[1], notes[0]}), TagNode::tree(notes)); // whichever was read first
        // "Work" and "work" share one node, and the capital spelling wins in either order of
        // reading. Digits compare as numbers, so v2 comes before v10, and capitals don't count in
        // sorting.
        QCOMPARE(outline(TagNode::tree(notes)), u"Idea=idea v2=v2 v10=v10 Work=work(Minutes=work/minutes todo=work/todo)"_s);
    }

    void folderTree()
    {
        // Only "a" and "Projects" may remain of these: the attachments folder, hidden folders, the
        // bundle and the system folders of Windows are left out, and "a" stays although its one
        // child is hidden.
        for (const auto folder : {"_Attachments/x", "Projects/10", "Projects/2", ".trash/a", "Notes.textbundle", "a/.hidden", "System Volume Information/x", "$RECYCLE.BIN"})
            QDir().mkpath(path(QString::fromUtf8(folder)));
        QDir().mkpath(path(u"deep"_s + u"/d"_s.repeated(14)));
        const QString tree = outline(FileNode::folders(m_folder.path(), {path(u"_Attachments"_s)}));
        // Of the 14 folders below "deep" 11 are listed, which makes 12 levels with "deep" itself.
        // The walk stops there, whatever lies deeper.
        QCOMPARE(tree, u"a deep("_s + u"d("_s.repeated(10) + u"d"_s + u")"_s.repeated(11) + u" Projects(2 10)"_s);
    }

    void attachmentFiles()
    {
        for (const auto file : {"_Attachments/表.xlsx", "_Attachments/絵.png", "メモ/写真.PNG", "メモ/資料.zip", "メモ/資料.pdf", ".git/絵.png",
                                ".trash/_Attachments/古い.zip", ".trash/メモ/消した.jpg", ".trash/メモ/消した.md"})
            write(QString::fromUtf8(file));
        // Pictures and PDFs count in any visible folder, but a zip or a spreadsheet only inside
        // the attachments folder. That is why "メモ/資料.zip" is missing here.
        QCOMPARE(names(AttachmentFile::scan(m_folder.path(), {path(u"_Attachments"_s)}).files),
                 (QStringList{u"写真.PNG"_s, u"絵.png"_s, u"表.xlsx"_s, u"資料.pdf"_s}));
        QCOMPARE(names(AttachmentFile::scanTrash(path(u".trash"_s), {path(u".trash/_Attachments"_s)}).files),
                 (QStringList{u"古い.zip"_s, u"消した.jpg"_s}));
    }

    void attachmentsStayWhileTheDriveFails()
    {
        for (const auto file : {"drive/_Attachments/a/1.zip", "drive/_Attachments/b/2.zip", "drive/3.png"})
            write(QString::fromUtf8(file));
        const auto scan = [this](const QList<AttachmentFile> &known) { return AttachmentFile::scan(path(u"drive"_s), {path(u"drive/_Attachments"_s)}, known); };
        const AttachmentFile::Scan before = scan({});
        QVERIFY(before.isComplete);
        QVERIFY(QFile::remove(path(u"drive/3.png"_s)));
        // The name is encoded because opendir gets bytes, and the comparison needs the very same
        // spelling.
        refusedFolder = QFile::encodeName(path(u"drive/_Attachments/a"_s));
        const AttachmentFile::Scan meanwhile = scan(before.files);
        // Cleared before the checks, since a check that fails returns at once and would leave the
        // folder refused.
        refusedFolder.clear();
        QVERIFY(!meanwhile.isComplete);
        // "1.zip" is kept from the known files because its folder couldn't be read. "3.png" is
        // dropped because its folder was read and the file is gone.
        QCOMPARE(names(meanwhile.files), (QStringList{u"1.zip"_s, u"2.zip"_s}));
    }

    void groupsFollowTheListsOrder()
    {
        const QDateTime now(QDate(2026, 11, 20), QTime(15, 0));
        QList<NoteSummary> notes;
        // Counted back from 20 November 2026, 20 days give 31 October, 60 and 61 days give 21 and
        // 20 September, and 400 days give 16 October 2025.
        for (const int days : {0, 1, 5, 20, 60, 61, 400})
            notes.append(dated(now.addDays(-days), now.addDays(-400)));
        const auto titles = [](const QList<NoteGroup> &groups) {
            QStringList titles;
            for (const NoteGroup &group : groups)
                titles.append(u"%1 %2 %3"_s.arg(group.id).arg(group.title).arg(group.notes.size()));
            return titles;
        };
        // The ids count down from -1 by position, not by period: 2025 is -6 here and -1 in the
        // list by creation below.
        QCOMPARE(titles(NoteGroup::make(notes, SortKey::Modified, now)),
                 (QStringList{u"-1 今日 1"_s, u"-2 昨日 1"_s, u"-3 過去7日間 1"_s, u"-4 過去30日間 1"_s, u"-5 9月 2"_s, u"-6 2025年 1"_s}));
        QCOMPARE(titles(NoteGroup::make(notes, SortKey::Created, now)), QStringList{u"-1 2025年 7"_s});
    }
};

QTEST_GUILESS_MAIN(NoteListsTest)
#include "NoteListsTest.moc"
