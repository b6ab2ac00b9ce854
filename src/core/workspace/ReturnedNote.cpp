#include "core/workspace/ReturnedNote.h"

#include "base/FileWriter.h"
#include "base/TemporaryItem.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/NoteOnDisk.h"
#include "core/workspace/TwoVersions.h"

namespace {

/// Another note can have got the name since. This one has all the words, or is an older version, which other computers change only for
/// its links.
bool isIt(const NoteWords &before, FileTime left, const NoteWords &now, FileTime written)
{
    constexpr qint64 soon = 600'000'000'000; // as long, hardly anybody writes a new one of that name
    constexpr qsizetype many = 50; // nobody writes them twice
    constexpr qsizetype few = 10; // another note may well share most of so many
    const bool isSoon = written.nanoseconds < left.nanoseconds + soon;
    if (before.areIn(now))
        return isSoon || before.size() > many;
    if (isSoon && written > left && before.size() > few && before.resemble(now))
        return true; // somebody has deleted some, or was in the middle of a word
    return written < left && now.areIn(before);
}

} // namespace

bool ReturnedNote::isWanted() const
{
    const auto returned = NoteOnDisk::read(file), present = NoteOnDisk::read(known.place);
    if (!returned || !present || NoteOnDisk::isOne(file, known.place))
        return false;
    const QString then = known.then->texts.content().note();
    if (returned->note.text == then)
        return returned->modified < known.left; // else somebody has written there since, and taken it back
    const NoteWords words(returned->note.text);
    return returned->modified >= present->modified && words == NoteWords(present->note.text) && words != NoteWords(then);
}

std::optional<QString> ReturnedNote::unite(const MovedLinks &links) const
{
    const QString then = known.then->texts.content().note();
    if (NoteOnDisk::isOne(file, known.place))
        return {};
    const auto returned = NoteOnDisk::read(file), present = NoteOnDisk::read(known.place);
    const auto title = [this](const QString &text) { return FileNamer::displayTitle(text, NotePaths::baseName(file)); };
    if (!returned || !present)
        return {};
    const Version first = came.value_or(Version{returned->note.text, returned->modified});
    // Sync programs bring no old version back: somebody has moved it there on purpose, and they are about to delete the other one.
    if (first.text == then || first.text == source)
        return {};
    const NoteWords here(first.text), there(present->note.text);
    const auto isFrom = [&](const QString &text) {
        const NoteWords words(text);
        return title(first.text) == title(text) && !here.isEmpty() && !words.isEmpty() && isIt(words, known.left, here, first.modified);
    };
    const bool isLatest = isFrom(then);
    const QString &from = isLatest ? then : source;
    const NoteWords before(from);
    if (!isLatest && (!isFrom(source) || saysOnlyWhatTemplatesSay(before, templates, known.then->created)))
        return {};
    // Should the other computer have brought it back there, a sync program is about to delete it here: but none that has changed.
    constexpr qint64 second = 1'000'000'000;
    const FileWriter::Dates dates{.modified = FileTime{std::max(returned->modified, present->modified).nanoseconds + 2 * second}, .remembered = known.then->created};
    if (SystemFolders::isPutAway(known.place, links.root()) && !NoteWords(returned->note.text).areIn(there)) { // somebody needs it still
        if (there == before) {
            const auto kept = FileWriter::write(file, returned->bytes, dates, returned->bytes); // unless it goes in this very moment
            return kept && TemporaryItem::removeOnly(known.place, present->bytes) ? std::optional(file) : std::nullopt;
        }
        if (SystemFolders::contains(SystemFolders::trash, NotePaths::relative(known.place, links.root())))
            return {};
    }
    const auto brought = [&](const QString &text) { return LinkVersions::titledAs(present->note.text, links.followed(text, known.place).value_or(text)); };
    const auto linked = [&, old = brought(from)](const QString &text) { return LinkVersions::linkedAs(present->note.text, old, brought(text)); };
    const QString written = linked(first.text);
    auto both = TwoVersions::merged(linked(from), present->note.text, written);
    // What the other computer lacks may be what it has never seen.
    if (!both || !(there.areIn(NoteWords(*both)) || TwoVersions::holds(*both, present->note.text)))
        both = TwoVersions::holds(present->note.text, written) ? std::optional(present->note.text) : TwoVersions::united(present->note.text, written);
    if (both && came)
        both = TwoVersions::merged(written, *both, linked(returned->note.text));
    if (!both)
        return {};
    const QByteArray text = *both == present->note.text ? present->bytes : present->note.encoding.encode(*both, present->bytes);
    if (!FileWriter::write(known.place, text, dates, present->bytes))
        return {};
    return TemporaryItem::removeOnly(file, returned->bytes) ? std::optional(known.place) : std::nullopt;
}
