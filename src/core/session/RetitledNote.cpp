#include "core/session/RetitledNote.h"

#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FolderListing.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/session/TitleInText.h"

#include <QStringList>

namespace {

/// In nanoseconds. An older file is no new name of one that has just gone, but a copy of it. Sync programs take a minute to pass on
/// that a file was deleted.
constexpr qint64 news = 300'000'000'000;

/// All but the title.
QString body(const QString &text, const QString &file)
{
    QString shown = shownText(text, file, true);
    if (const auto title = TitleInText::of(shown))
        shown.remove(title->marker.location, title->range.end() - title->marker.location);
    return shown.trimmed();
}

} // namespace

std::optional<QString> retitledNote(const QString &file, const QString &text)
{
    const QString wanted = body(text, file);
    const QString folder = FileNames::folderOf(file);
    const auto entries = listFolder(folder);
    if (wanted.isEmpty() || !entries)
        return {}; // without any words, one note is like another
    QStringList found;
    for (const FolderEntry &entry : *entries) {
        const QString path = folder + u'/' + entry.name;
        if (entry.kind != FolderEntry::File || entry.name.startsWith(u'.') || !NotePaths::isNote(path))
            continue;
        const auto created = FileDates::created(path);
        if (!created || created->nanoseconds < FileTime::now().nanoseconds - news)
            continue;
        const auto note = NoteFile::read(path);
        // A second version that a sync program put beside the note has the old title.
        if (note && body(note->text, path) == wanted && !FileNamer::desiredBaseName(note->text, NotePaths::baseName(path)))
            found.append(path);
    }
    return found.size() == 1 ? std::optional(found.first()) : std::nullopt;
}
