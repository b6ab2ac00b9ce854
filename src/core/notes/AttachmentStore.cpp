/*
 * Copies files and writes pictures into an attachments folder, and builds the Markdown that shows
 * them. `of` settles which folder a note's files go to; an import then makes it, has `place` look
 * for a free name and writes there. Failures are logged and handed back beside what did succeed.
 * Flushing to the disk is a separate step, `synchronise`, which the imports don't call themselves.
 */
#include "core/notes/AttachmentStore.h"

#include "base/FileContents.h"
#include "base/FileWriter.h"
#include "base/FolderCopy.h"
#include "base/FolderMaking.h"
#include "base/FolderSync.h"
#include "base/PathCheck.h"
#include "base/PortableName.h"
#include "base/Vaults.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <QDateTime>
#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

/// Brackets end a label, and a link that nothing recognises is a lost attachment.
QString link(QString label, const QString &target)
{
    label.removeIf([](QChar unit) { return unit == u'[' || unit == u']' || unit == u'\n'; });
    return u'[' + label + u"]("_s + target + u')';
}

std::optional<FileError> make(const QString &folder, const QString &root)
{
    // A single file may come from a stranger, too, with a link beside it.
    const bool isBeyond = root.isEmpty() && !PathCheck::isInside(folder, FileNames::folderOf(folder));
    const int error = isBeyond ? FileError::LeadsOutside : makeFolders(folder);
    if (error == 0)
        return {};
    const FileError reason{error, folder};
    qWarning().noquote() << u"添付フォルダを作成できません: "_s + reason.text();
    return reason;
}

} // namespace

AttachmentStore AttachmentStore::of(const QString &root, const QString &note)
{
    // A vault goes before the setting. Its store has neither a root nor an older folder, so
    // `place` doesn't look into the trash for it.
    if (const QString vault = Vaults::around(note, root); !vault.isEmpty())
        return AttachmentStore(vault + u"/_Attachments"_s);
    const auto chosen = AttachmentFolders::chosen(root);
    AttachmentStore store(chosen.value_or(root + u"/_Attachments"_s));
    if (!chosen)
        store.m_olderFolder = root + u"/ファイル"_s;
    store.m_root = root;
    return store;
}

QString AttachmentStore::folder() const
{
    // Decided anew with each call: once the newer folder exists, it wins.
    const bool isOlder = !m_olderFolder.isEmpty() && !QFileInfo::exists(m_folder) && QFileInfo::exists(m_olderFolder);
    return isOlder ? m_olderFolder : m_folder;
}

/// A file in the trash keeps its name: once it is back, notes shall show it, and not the new one.
QString AttachmentStore::place(const QString &name, const QString &folder) const
{
    // The same folder as the trash mirrors it: the part below the root, appended to the trash's
    // path. This needs `folder` to lie below m_root.
    const QString trashed = m_root.isEmpty() ? QString() : SystemFolders::path(m_root, SystemFolders::trash) + folder.sliced(m_root.size());
    QString file = folder + u'/' + name;
    const auto isTaken = [&trashed](const QString &file) {
        const QString name = FileNames::fileName(file), portable = portableName(name); // which it may get
        return FileNames::isTaken(file) || (!trashed.isEmpty() && (FileNames::isTaken(trashed + u'/' + name) || FileNames::isTaken(trashed + u'/' + portable)));
    };
    // Each try numbers the original name, from 2 on, so numbers don't pile up in it.
    for (int number = 2; isTaken(file); ++number)
        file = FileNames::numbered(folder + u'/' + name, number);
    return file;
}

FileResult<QString> AttachmentStore::copy(const QString &file, const QString &folder) const
{
    if (const auto error = make(folder, m_root))
        return *error;
    // The free name may be taken by the time of the copy, which then gets a number. So the path in
    // the result counts, not the one asked for.
    const auto copy = FolderCopy::copy(file, place(QFileInfo(file).fileName(), folder), NameTaken::Number);
    if (!copy)
        qWarning().noquote() << u"添付ファイルのコピーに失敗: "_s + copy.error().text();
    return copy;
}

QString AttachmentStore::Imported::markdown(const QString &note) const
{
    QStringList lines;
    for (const File &file : files) {
        const QString target = LinkPath::relative(QFileInfo(note).path(), file.path);
        const bool isImage = imageExtensions().contains(QFileInfo(file.path).suffix().toLower());
        // The label is the name the file had when it was given, even if its copy got a number.
        lines.append(isImage ? u"![]("_s + target + u')' : link(file.name, target));
    }
    return lines.join(u'\n');
}

AttachmentStore::Imported AttachmentStore::importFiles(const QStringList &files) const
{
    Imported imported;
    // Asked once, so that all files of one import go to the same folder.
    const QString folder = this->folder();
    for (const QString &given : files) {
        // Without this, "/w/_Attachments/../x.png" would pass the test for files that lie in the
        // folder already.
        const QString file = QDir::cleanPath(given);
        if (NotePaths::isNote(file)) {
            imported.files.append({NotePaths::baseName(file), file});
            continue;
        }
        const FileResult<QString> place = file.startsWith(folder + u'/') ? file : copy(file, folder);
        if (place)
            imported.files.append({QFileInfo(file).fileName(), *place});
        else
            imported.error = place.error();
    }
    return imported;
}

void AttachmentStore::synchronise(const Imported &imported)
{
    // Folders come after the contents: flushing a file doesn't by itself secure its entry in the
    // folder. Files from one import often share a folder, so duplicates are removed before the
    // slow part.
    QStringList folders;
    for (const Imported::File &file : imported.files) {
        if (QFileInfo(file.path).isDir())
            FileWriter::synchronise(file.path);
        else if (const FileDescriptor copy = FileContents::open(file.path))
            ::fsync(*copy);
        const QString folder = FileNames::folderOf(file.path);
        folders << folder << FileNames::folderOf(folder); // which may be new, too
    }
    folders.removeDuplicates();
    std::ranges::for_each(folders, synchroniseFolder);
}

AttachmentStore::Imported AttachmentStore::importImage(const QByteArray &data, const QString &extension) const
{
    const QString folder = this->folder();
    if (const auto error = make(folder, m_root))
        return {{}, error};
    // The time goes down to seconds only; a second picture within the same one gets a number from
    // `place`.
    const QString name = u"image-"_s + QDateTime::currentDateTime().toString(u"yyyyMMdd-HHmmss"_s) + u'.' + extension;
    const auto created = FileWriter::create(place(name, folder), data, NameTaken::Number);
    if (!created) {
        qWarning().noquote() << u"添付画像の保存に失敗: "_s + created.error().text();
        return {{}, created.error()};
    }
    return {{{name, created->file}}, {}};
}
