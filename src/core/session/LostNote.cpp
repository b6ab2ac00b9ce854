#include "core/session/LostNote.h"

#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FolderListing.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"
#include "core/session/TitleInText.h"

#include <algorithm>

namespace {

/// In nanoseconds. An older file is no new place of one that has just gone, but a copy of it. Sync programs take a minute to pass on
/// that a file was deleted.
constexpr qint64 news = 300'000'000'000;

bool hasJustCome(const QString &file)
{
    const auto arrived = FileDates::arrived(file);
    return arrived && arrived->nanoseconds >= FileTime::now().nanoseconds - news;
}

/// All but the title.
QString body(const QString &text, const QString &file)
{
    QString shown = shownText(text, file, true);
    if (const auto title = TitleInText::of(shown))
        shown.remove(title->marker.location, title->range.end() - title->marker.location);
    return shown.trimmed();
}

/// Whether it has the name of the other, perhaps with a number since that was taken.
bool isNamedAs(const QString &file, const QString &other)
{
    const QString name = FileNames::fileName(file), wanted = FileNames::fileName(other);
    const QString base = NotePaths::baseName(name);
    const int number = base.sliced(base.lastIndexOf(u' ') + 1).toInt();
    return FileNames::key(name) == FileNames::key(wanted) || (number > 1 && FileNames::key(name) == FileNames::key(FileNames::numbered(wanted, number)));
}

} // namespace

std::optional<QString> LostNote::find(const QString &root) const
{
    if (const auto found = reference ? reference->find(root) : std::nullopt)
        return found;
    if (const auto note = CloudConflicts::noteOf(file); note && isIn(*note))
        return note;
    QStringList moved;
    const QStringList attachments = AttachmentFolders::withTrashed(root);
    for (const QString &folder : {root, SystemFolders::path(root, SystemFolders::trash)}) {
        NoteFolderWalk::forEachNote(folder, {attachments.begin(), attachments.end()}, [&](const QString &note) {
            if (isNamedAs(note, file))
                moved.append(note);
        });
    }
    moved.removeIf([this](const QString &note) { return !isMovedTo(note); });
    if (moved.size() == 1)
        return moved.first();
    return moved.isEmpty() && (!isEdited || isTelling()) ? retitled() : std::nullopt;
}

/// Another computer may have joined a second version with its note.
bool LostNote::isIn(const QString &note) const
{
    const auto found = texts.isEmpty() ? std::nullopt : NoteFile::read(note);
    return found && NoteWords(texts.first()).areIn(NoteWords(found->text));
}

/// Whether hardly any other note says the same.
bool LostNote::isTelling() const
{
    constexpr qsizetype few = 10;
    return !texts.isEmpty() && NoteWords(texts.first()).size() > few;
}

/// Without any words, one note is like another.
bool LostNote::isMovedTo(const QString &note) const
{
    const auto found = note != file && hasJustCome(note) ? NoteFile::read(note) : std::nullopt;
    return found && std::ranges::any_of(texts, [&](const QString &text) {
        return !body(text, file).isEmpty() && LinkVersions::differInFolders(text, found->text);
    });
}

std::optional<QString> LostNote::retitled() const
{
    const QString wanted = texts.isEmpty() ? QString() : body(texts.first(), file);
    const QString folder = FileNames::folderOf(file);
    const auto entries = listFolder(folder);
    if (wanted.isEmpty() || !entries)
        return {};
    QStringList found;
    for (const FolderEntry &entry : *entries) {
        const QString path = folder + u'/' + entry.name;
        if (entry.kind != FolderEntry::File || entry.name.startsWith(u'.') || !NotePaths::isNote(path) || !hasJustCome(path))
            continue;
        const auto note = NoteFile::read(path);
        // A second version that a sync program put beside the note has the old title.
        if (note && body(note->text, path) == wanted && !FileNamer::desiredBaseName(note->text, NotePaths::baseName(path)))
            found.append(path);
    }
    return found.size() == 1 ? std::optional(found.first()) : std::nullopt;
}
