/*
 * Plays seven days with a folder of 150 notes and checks that tidying never changes what a note
 * shows. Each day, aWeek() drops files into notes, takes a snapshot with shown(), makes 30 random
 * changes, throws away unused attachments and compares a second snapshot with the first. Snapshots
 * go by the "No. " line inside each file, so renames and moves don't count as differences. Work
 * goes on in the background, so finish() has to run before the disk is read or the next change is
 * made. The helpers share one Workspace, one random generator and one file counter.
 */
#include "base/FileContents.h"
#include "core/markdown/Mentions.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/AttachmentStore.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/LinkedFile.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/AttachmentLists.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "tests/base/ScratchFile.h"
#include "tests/core/workspace/Agreeing.h"

#include <QDir>
#include <QDirIterator>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>

#include <algorithm>

using namespace Qt::StringLiterals;

/// People put thousands of files into their notes, and tidy up: whatever a note showed, it goes on showing.
class FilesOfNotesSlow : public QObject {
    Q_OBJECT

    const QTemporaryDir m_folder;
    // Built from m_folder, so it has to stay declared below it.
    const QString m_root = m_folder.filePath(u"notes"_s);
    // Without SEED the value is 0 and the seed 7, so runs draw the same numbers unless told
    // otherwise.
    QRandomGenerator m_random{qEnvironmentVariableIntValue("SEED") + 7u};
    Agreeing m_user;
    MemoryEditor *m_editor = nullptr;
    std::unique_ptr<Workspace> m_workspace;
    int m_count = 0; ///< of files so far

    // Stops the whole run on an empty list, because bounded() has nothing to draw from there.
    template <typename Value> Value any(const QList<Value> &values)
    {
        if (values.isEmpty())
            qFatal("nothing left to tidy up");
        return values[m_random.bounded(int(values.size()))];
    }
    /// Outside the trash, and in the archive only if asked for.
    QStringList items(QDir::Filters kind, bool isArchived = false) const
    {
        QStringList items;
        // Without QDir::Hidden the iterator doesn't enter .trash, which is why trashedNotes()
        // starts inside it.
        for (QDirIterator found(m_root, kind | QDir::NoDotAndDotDot, QDirIterator::Subdirectories); found.hasNext();) {
            if (const QString item = found.next(); isArchived || !item.contains(u"/_Archive"))
                items.append(item);
        }
        // The order of a directory listing isn't fixed. Sorting lets the same seed pick the same
        // item again.
        items.sort();
        return items;
    }
    QStringList notes(bool isArchived = false) const
    {
        QStringList notes = items(QDir::Files, isArchived);
        notes.removeIf([](const QString &file) { return !NotePaths::isNote(file); });
        return notes;
    }
    QStringList folders() const
    {
        QStringList folders = items(QDir::Dirs);
        folders.removeIf([this](const QString &folder) { return AttachmentFolders::contain(AttachmentFolders::all(m_root), folder + u'/'); });
        return folders;
    }

    void finish()
    {
        // Saving can follow from finished links and leave new work behind, so a second round picks
        // up what the first one caused.
        for (int i = 0; i < 2; ++i) {
            m_workspace->files().finish();
            m_workspace->openNotes().links().finish();
            m_workspace->openNotes().saveAll();
            m_workspace->openNotes().finishWork();
            QCoreApplication::processEvents();
        }
        // The library counts archived and trashed notes too, so both are added here. Only the
        // number is compared: what the library knows of their text may still be older than the
        // files.
        QTRY_COMPARE_WITH_TIMEOUT(m_workspace->library().notes().size(), notes(true).size() + trashedNotes(), 30'000);
    }
    qsizetype trashedNotes() const
    {
        qsizetype count = 0;
        for (QDirIterator trash(m_root + u"/.trash"_s, QDir::Files, QDirIterator::Subdirectories); trash.hasNext();)
            count += NotePaths::isNote(trash.next());
        return count;
    }

    /// What stands in the file of a note or of anything else, but for names and links.
    static QByteArray mark(const QString &file)
    {
        // The line must end in a newline, as those written here do: "# メモ\nNo. n5\n" gives "No.
        // n5". An unreadable file gives "missing" and its name, which aWeek() looks for.
        const QByteArray content = FileContents::read(file).value_or(QByteArray());
        const qsizetype start = content.indexOf("No. ");
        return start < 0 ? "missing " + QFile::encodeName(file) : content.sliced(start, content.indexOf('\n', start) - start);
    }
    /// What each note shows and opens, in the order of its text.
    QMap<QByteArray, QByteArrayList> shown() const
    {
        QMap<QByteArray, QByteArrayList> shown;
        for (const QString &note : notes(true)) {
            const QString text = QString::fromUtf8(FileContents::read(note).value_or(QByteArray())), folder = QFileInfo(note).path();
            // Keyed by the note's own mark instead of its path, so a renamed or moved note is
            // found under the same key.
            QByteArrayList &files = shown[mark(note)];
            for (const Mention &mention : Mentions::outsideCode(text)) {
                const QString address = text.sliced(mention.address.location, mention.address.length);
                const bool isPath = mention.form == Mention::Form::Path;
                const QString file = (isPath ? LinkedFile::find(address, folder) : EmbeddedFile::find(address, folder)).value_or(QString());
                // A linked folder has no mark, so its number of entries stands for it. An address
                // that leads nowhere becomes an empty path and ends up as "missing".
                files.append(QFileInfo(file).isDir() ? QByteArray::number(QDir(file).count()) : mark(file));
            }
        }
        return shown;
    }

    QString newFile(const QString &folder)
    {
        static const QStringList names{u"写真 %1.png"_s, u"IMG_%1.heic"_s, u"a#%1 (2).pdf"_s, u"録音%1.m4a"_s, u"50% & %1.xlsx"_s, u"Übersicht %1.mp4"_s};
        // The same number goes into name and content: the twelfth file may be "a#12 (2).pdf" and
        // says "No. f12".
        const QString file = folder + u'/' + any(names).replace(u"%1"_s, QString::number(++m_count));
        writeScratchFile(file, "No. f" + QByteArray::number(m_count) + "\n");
        return file;
    }

    /// Twenty files into a note, one of them with a whole folder, and one that nobody keeps.
    void drop(const QString &note)
    {
        // Deleted with all it holds when drop() returns, so notes can't go on showing the
        // originals.
        const QTemporaryDir elsewhere;
        QStringList files{elsewhere.filePath(u"アルバム %1"_s.arg(m_count))};
        for (int i = 0; i < 3; ++i)
            newFile(files.first());
        for (int i = 0; i < 16; ++i)
            files.append(newFile(elsewhere.path()));
        const AttachmentStore store = AttachmentStore::of(m_root);
        m_workspace->openNotes().open(note);
        QString text = store.importFiles(files).markdown(note);
        // Some are written by hand.
        const QString embedded = newFile(m_root + u"/_Attachments"_s), beside = newFile(QFileInfo(note).path());
        // In such a link "#" would begin a heading, so the link says "a-12 (2).pdf" for "a#12
        // (2).pdf", and the file is renamed below to match.
        text += u"\n![["_s + QFileInfo(embedded).fileName().replace(u'#', u'-') + u"]]\n"_s;
        if (embedded.contains(u'#'))
            QFile::rename(embedded, QString(embedded).replace(u'#', u'-'));
        text += AttachmentStore(QFileInfo(note).path()).importFiles({beside, any(notes())}).markdown(note);
        // This changes only the editor. The text reaches the disk when finish() saves it.
        static_cast<MemoryEditor &>(m_workspace->openNotes().active()->editor()).typeAtEnd(u'\n' + text + u'\n');
        // The markdown is dropped on purpose: no note names this file, so throwAwayUnused() has
        // something to find.
        store.importFiles({newFile(elsewhere.path())});
    }

    void tidyUp()
    {
        FileOperations &files = m_workspace->files();
        // Names with characters that mean something in links or Markdown, and some without a
        // number, which can come up twice and collide.
        static const QStringList names{u"新しい名前 %1"_s, u"[%1] 済"_s, u"a|b %1"_s, u"100% (%1) #1"_s, u"ファイル"_s, u"attachments"_s, u"_Archive"_s};
        const QString name = any(names).replace(u"%1"_s, QString::number(m_random.bounded(100'000)));
        const int act = m_random.bounded(8);
        // Acts 0 and 1 take any file, attachments included, and 4 a note. Act 5 takes a note two
        // times out of three, when bounded(3) gives 1 or 2, and otherwise a folder, as do the
        // rest.
        const QString item = act < 2 ? any(items(QDir::Files)) : act == 4 || (act == 5 && m_random.bounded(3)) ? any(notes()) : any(folders());
        // With the root added, things can also move to the top, and the list is never empty.
        const QString folder = any(folders() + QStringList{m_root});
        switch (act) {
        case 0: case 1: case 2: return files.rename(item, name);
        case 3: case 4: return files.move({item}, folder);
        case 5: return files.archive({item});
        case 6: {
            const QDir archive(m_root + u"/_Archive"_s);
            const QStringList archived = archive.entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
            return archived.isEmpty() ? void() : files.restore({archive.filePath(any(archived))});
        }
        case 7: return m_workspace->undoManager().canUndo() ? m_workspace->undoManager().undo() : void();
        }
    }

    /// All that the gallery lists as such.
    void throwAwayUnused()
    {
        const Attachments &attachments = m_workspace->attachments();
        // True once every use is known, each listed file exists and each note's attachment names
        // match its text on disk. Judging by an older state could throw away a file that a note
        // still shows.
        const auto areListed = [&] { // with what the files say by now
            const auto isThere = [](const AttachmentFile &file) { return QFileInfo::exists(file.path); };
            const auto isRead = [](const NoteSummary &note) {
                return note->attachmentNames == AttachmentRef::names(QString::fromUtf8(FileContents::read(note->path).value_or(QByteArray())));
            };
            return attachments.isEveryUseKnown() && std::ranges::all_of(attachments.files(), isThere)
                && std::ranges::all_of(m_workspace->library().notes(), isRead);
        };
        m_workspace->refresh();
        QTRY_VERIFY_WITH_TIMEOUT(areListed(), 30'000);
        const auto lists = AttachmentLists::make({.files = attachments.files(), .notes = m_workspace->library().notes(), .attachmentFolders = AttachmentFolders::all(m_root)});
        QStringList unused;
        for (const ListedAttachment &attachment : lists.under(AttachmentFilter::Unused))
            unused.append(attachment.file.path);
        m_thrownAway += int(unused.size());
        m_workspace->files().trashAttachments(unused);
    }
    int m_thrownAway = 0;

private slots:
    void aWeek()
    {
        // Gives 15 folders with ten notes each, inside five outer ones: number 17 becomes "2/2/メモ
        // 17.md".
        for (int number = 0; number < 150; ++number)
            writeScratchFile(m_root + u"/%1/%2/メモ %3.md"_s.arg(number % 5).arg(number % 15).arg(number), "# メモ\nNo. n" + QByteArray::number(number) + "\n");
        m_workspace = std::make_unique<Workspace>(m_user);
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
        QVERIFY(m_workspace->openFolder(m_root));
        QTRY_VERIFY(!m_workspace->library().isLoading());

        for (int day = 0; day < 7; ++day) {
            for (int i = 0; i < 12; ++i)
                drop(any(notes()));
            finish();
            const auto before = shown();
            // An address that is dead from the start would look the same before and after, so the
            // comparison below wouldn't notice it.
            for (const QByteArrayList &files : before)
                QVERIFY2(!files.join(' ').contains("missing"), files.join(' '));
            for (int i = 0; i < 30; ++i) {
                tidyUp();
                finish();
            }
            throwAwayUnused();
            finish();
            const auto after = shown();
            // Compared first, so that a note that vanished or appeared is caught before the loop
            // looks up its files.
            QCOMPARE(after.keys(), before.keys());
            for (auto note = after.begin(); note != after.end(); ++note)
                QCOMPARE(note->join(' '), before[note.key()].join(' '));
        }
        // Makes sure that the week was busy enough to mean something. Each drop() makes 22 files,
        // so 84 of them make 1848, and each leaves one file that no note names.
        QVERIFY(m_count > 1500 && m_thrownAway > 50);
        m_workspace->saveOrPreserveAll();
        m_workspace.reset();
    }
};

QTEST_GUILESS_MAIN(FilesOfNotesSlow)
#include "FilesOfNotesSlow.moc"
