#include "core/workspace/ReturnedNote.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "base/TemporaryItem.h"
#include "base/TextDifference.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MovedLinks.h"

namespace {

struct Version {
    QByteArray bytes;
    FileTime modified;
    DecodedNote note;

    static std::optional<Version> read(const QString &file)
    {
        const auto modified = FileDates::modified(file);
        const auto bytes = FileContents::read(file);
        const auto note = bytes ? NoteEncoding::read(*bytes) : std::nullopt;
        return modified && note && !note->encoding.isGuess ? std::optional(Version{*bytes, *modified, *note}) : std::nullopt;
    }
};

/// Another note can have got the name since. This one has all the words, or is an older version, which other computers change only for
/// its links.
bool isIt(const NoteWords &before, FileTime left, const NoteWords &now, FileTime written)
{
    constexpr qint64 soon = 600'000'000'000; // as long, hardly anybody writes a new one of that name
    constexpr qsizetype many = 50; // nobody writes them twice
    if (before.areIn(now))
        return written.nanoseconds < left.nanoseconds + soon || before.size() > many;
    return written < left && now.areIn(before);
}

void keepDate(const QString &file, FileTime created)
{
    if (const FileDescriptor note = FileContents::open(file))
        FileDates::setCreated(*note, created);
}

} // namespace

std::optional<QString> ReturnedNote::unite(const MovedLinks &links) const
{
    const QString then = known.then->texts.content().note();
    const auto returned = Version::read(file), present = Version::read(known.place);
    const auto title = [this](const QString &text) { return FileNamer::displayTitle(text, NotePaths::baseName(file)); };
    if (!returned || !present || title(returned->note.text) != title(then))
        return {};
    // Sync programs bring no old version back: somebody has moved it there on purpose, and they are about to delete the other one.
    if (returned->note.text == then)
        return {};
    const NoteWords before(then), here(returned->note.text), there(present->note.text);
    if (here.isEmpty() || before.isEmpty() || !isIt(before, known.left, here, returned->modified))
        return {};
    const bool isTrashed = SystemFolders::contains(SystemFolders::trash, NotePaths::relative(known.place, links.root()));
    if (isTrashed && !here.areIn(there)) { // somebody needs it still
        if (there != before)
            return {};
        keepDate(file, known.then->created);
        return TemporaryItem::removeOnly(known.place, present->bytes) ? std::optional(file) : std::nullopt;
    }
    const auto brought = [&](const QString &text) { return LinkVersions::titledAs(present->note.text, links.followed(text, known.place).value_or(text)); };
    const auto linked = [&, old = brought(then)](const QString &text) { return LinkVersions::linkedAs(present->note.text, old, brought(text)); };
    const QString written = linked(returned->note.text);
    const auto both = TextDifference::merged(linked(then), present->note.text, written);
    const NoteWords all(both.value_or(QString()));
    const bool isMerged = here.areIn(all) && there.areIn(all);
    if (!isMerged && !TextDifference::holds(present->note.text, written))
        return {};
    // Should the other computer have brought it back there, a sync program is about to delete it here: but none that has changed.
    constexpr qint64 second = 1'000'000'000;
    const FileWriter::Dates dates{.modified = FileTime{std::max(returned->modified, present->modified).nanoseconds + 2 * second}, .remembered = known.then->created};
    const QByteArray text = isMerged ? present->note.encoding.encode(*both, present->bytes) : present->bytes;
    if (!FileWriter::write(known.place, text, dates, present->bytes))
        return {};
    return TemporaryItem::removeOnly(file, returned->bytes) ? std::optional(known.place) : std::nullopt;
}
