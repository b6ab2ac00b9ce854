// The questions before files that belong to notes go, from the gallery or with their folder.
#include "base/AskDrive.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/FollowedItems.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"

#include <QHash>
#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using FileNames::fileName;

namespace {

const QString unknownUse = u"読み込めていないメモがあるため、メモで使われているかを確かめられません。"_s;

/// How many notes use each of the files, those in the trash and the archive too: they may come back.
QList<int> useCounts(const QStringList &files, const QList<NoteSummary> &notes, const QStringList &attachmentFolders)
{
    // Only keys of the files in question get an entry, so the walk through the notes passes over
    // every other name.
    QHash<QString, int> counts;
    for (const QString &file : files) {
        for (const QString &key : AttachmentFile::keys(file, attachmentFolders))
            counts.insert(key, 0);
    }
    for (const NoteSummary &note : notes) {
        for (const QString &name : note->attachmentNames + note->linkKeys) {
            if (const auto count = counts.find(name); count != counts.end())
                ++*count;
        }
    }
    QList<int> uses;
    for (const QString &file : files) {
        // A file can be named by several keys, and one note may use more than one of them. The
        // highest count is taken instead of the sum: keys with 2 and 3 give 3, not 5.
        int most = 0;
        for (const QString &key : AttachmentFile::keys(file, attachmentFolders))
            most = std::max(most, counts.value(key));
        uses.append(most);
    }
    return uses;
}

QString questionBeforeDiscarding(const QStringList &files)
{
    return files.size() == 1 ? u"「"_s + fileName(files.first()) + interfaceText(u"」を完全に削除しますか？")
                             : QString::number(files.size()) + interfaceText(u" 件のファイルを完全に削除しますか？");
}

/// All files in a folder but notes. Of one on a slow drive, those that the gallery knows.
QStringList filesIn(const QString &folder, const Attachments &attachments)
{
    // Shared with the callback, so that an answer that comes after this function has returned
    // still has a place to go.
    const auto found = std::make_shared<std::optional<QStringList>>();
    const auto look = [folder] {
        QStringList files;
        NoteFolderWalk::forEachItem(folder, [](const QString &, const FolderEntry &) { return true; }, [&files](const QString &path, const FolderEntry &) {
            if (!NotePaths::isNote(path))
                files.append(path);
        });
        return files;
    };
    askDrive(look, qApp, [found](const QStringList &files) { *found = files; }).isThere(200ms);
    // An answer without files is an answer too and is returned as an empty list. Only when none
    // has come do the files known to the gallery stand in.
    if (*found)
        return **found;
    QStringList files;
    for (const AttachmentFile &file : attachments.files()) {
        if (NotePaths::isWithin(file.path, folder) && !NotePaths::isNote(file.path))
            files.append(file.path);
    }
    return files;
}

/// How many notes elsewhere use any of a folder's files.
qsizetype usersElsewhere(const QString &folder, const QStringList &files, const QList<NoteSummary> &notes)
{
    // Names are compared, not paths, so a note that embeds a file of the same name from another
    // place counts too. Notes within the folder don't count, since they go together with it.
    QSet<QString> keys;
    for (const QString &file : files)
        keys.insert(AttachmentFile::key(fileName(file)));
    const auto isOne = [&keys](const QString &name) { return keys.contains(name); };
    return std::ranges::count_if(notes, [&](const NoteSummary &note) {
        return std::ranges::any_of(note->attachmentNames, isOne) && !NotePaths::isWithin(note->path, folder);
    });
}

} // namespace

// Asks only if there is something to tell: notes or subfolders inside, files that notes elsewhere
// use, or files whose use can't be known. A folder with none of these goes to the trash at once.
// The root is never taken, and one that goes for good is passed to `trash` before any of these
// details are gathered.
void FileOperations::trashFolder(const QString &folder)
{
    if (folder == m_workspace.root())
        return;
    if (goesForGood(folder))
        return trash(folder);
    QStringList details;
    if (m_workspace.library().folderCount(folder, true) > 0)
        details.append(interfaceText(u"すべてのメモとサブフォルダが削除されます。"));
    const QStringList files = filesIn(folder, m_workspace.attachments());
    // A known use is reason enough to ask, so the doubt about unread notes is only mentioned when
    // no user was found. Without files in the folder there is nothing to doubt.
    if (const auto users = usersElsewhere(folder, files, m_workspace.library().notes()); users > 0)
        details.append(interfaceText(u"中のファイルは、ほかの ") + QString::number(users) + interfaceText(u" 件のメモで使われています。"));
    else if (!files.isEmpty() && !m_workspace.attachments().isEveryUseKnown())
        details.append(interfaceText(unknownUse));
    if (details.isEmpty())
        return trash(folder);
    // The path is taken from `chosen` when somebody agrees, not when the question appears, as the
    // folder may have moved in between.
    confirm(interfaceText(u"フォルダ「%1」を削除してもよろしいですか？").arg(fileName(folder)), details.join(u'\n'), u"削除"_s, false,
            [this, chosen = FollowedItems({folder})] { trash(chosen.now().first()); });
}

void FileOperations::trashAttachments(const QStringList &files, std::function<void()> whenAgreed)
{
    QStringList leaving, others;
    for (const QString &file : files) {
        // Files that are in the trash already or lie outside the open folder are passed over. The
        // rest are parted by what will happen to them: `leaving` goes for good, `others` can be
        // brought back from the folder's trash.
        if (!isInTrash(file) && NotePaths::isWithin(file, m_workspace.root()))
            (goesForGood(file) ? leaving : others).append(file);
    }
    const QStringList going = leaving + others;
    if (going.isEmpty())
        return;
    // Runs either straight away or after the question, and deals with both groups. `whenAgreed`
    // comes before any file is touched, and isn't called at all if somebody declines.
    const auto act = [this, leaving, others, whenAgreed = std::move(whenAgreed)] {
        if (whenAgreed)
            whenAgreed();
        if (!leaving.isEmpty())
            discard(leaving);
        relocate(others, mirrors().trash);
    };
    const QList<int> uses = useCounts(going, m_workspace.library().notes(), AttachmentFolders::all(m_workspace.root()));
    // For one file the detail tells how many notes use it, for several how many of the files are
    // in use. Three files with 0, 2 and 5 uses give 2.
    const auto used = std::ranges::count_if(uses, [](int count) { return count > 0; });
    QString detail;
    if (used > 0 && going.size() == 1)
        detail = QString::number(uses.first()) + interfaceText(u" 件のメモで使われています。");
    else if (used > 0)
        detail = QString::number(used) + interfaceText(u" 件はメモで使われています。");
    else if (!m_workspace.attachments().isEveryUseKnown())
        detail = interfaceText(unknownUse);
    else if (leaving.isEmpty())
        return act();
    // Files that go for good are asked about even if no note uses them. The detail is empty then,
    // and trimming takes away the line break that would stand first.
    if (!leaving.isEmpty())
        return confirm(questionBeforeDiscarding(leaving), (detail + u'\n' + interfaceText(u"Mac のゴミ箱に移動します。")).trimmed(), u"削除"_s, true, act);
    const QString question = going.size() == 1 ? interfaceText(u"このファイルを削除してもよろしいですか？")
                                               : QString::number(going.size()) + interfaceText(u" 件のファイルを削除してもよろしいですか？");
    confirm(question, detail, u"削除"_s, false, act);
}

void FileOperations::discardAttachments(const QStringList &files, std::function<void()> whenAgreed)
{
    QStringList going = files;
    // Only files in the trash can be discarded this way; others in the list are dropped without a
    // word, and if none remain, no question appears.
    going.removeIf([this](const QString &file) { return !isInTrash(file); });
    if (going.isEmpty())
        return;
    confirm(questionBeforeDiscarding(going), interfaceText(u"Mac のゴミ箱に移動します。"), u"削除"_s, true, [this, going, whenAgreed = std::move(whenAgreed)] {
        if (whenAgreed)
            whenAgreed();
        discard(going);
    });
}

void FileOperations::emptyAttachmentTrash()
{
    // The paths are fixed before the question, so a file that reaches the trash while it is open
    // stays there, and the number shown is the number discarded. Files that are already leaving
    // aren't in this list.
    QStringList going;
    for (const AttachmentFile &file : m_workspace.attachments().trashed())
        going.append(file.path);
    if (going.isEmpty())
        return;
    const QString detail = interfaceText(u"ゴミ箱の ") + QString::number(going.size()) + interfaceText(u" 件のファイルを Mac のゴミ箱に移動します。");
    confirm(interfaceText(u"添付ファイルのゴミ箱を空にしますか？"), detail, u"空にする"_s, true, [this, going] {
        discard(going);
    });
}
