#include "core/workspace/ReturnedNote.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "base/TemporaryItem.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/TwoVersions.h"

#include <QFile>

#include <algorithm>
#include <filesystem>

namespace {

/// What a note's file says now.
struct NoteOnDisk {
    QByteArray bytes;
    FileTime modified;
    DecodedNote note;

    /// Nothing for one whose letters can only be guessed.
    static std::optional<NoteOnDisk> read(const QString &file)
    {
        const auto modified = FileDates::modified(file);
        const auto bytes = FileContents::read(file);
        const auto note = bytes ? NoteEncoding::read(*bytes) : std::nullopt;
        return modified && note && !note->encoding.isGuess ? std::optional(NoteOnDisk{*bytes, *modified, *note}) : std::nullopt;
    }
};

/// Whether two paths may lead to one file: a drive may ignore case, and a link may lead from an old place to the new one.
bool areOne(const QString &file, const QString &other)
{
    const auto path = [](const QString &file) { return std::filesystem::path(QFile::encodeName(file).toStdString()); };
    std::error_code error;
    return std::filesystem::equivalent(path(file), path(other), error) || error;
}

/// Another note can have got the name since. This one has all the words, or nearly all, or is an older version, which other computers change
/// only for its links.
bool isIt(const NoteWords &before, FileTime left, const NoteWords &now, FileTime written, const QList<NoteSummary> &templates)
{
    constexpr qint64 soon = 600'000'000'000; // as long, hardly anybody writes a new one of that name
    constexpr qsizetype many = 50; // nobody writes them twice
    const bool isSoon = written.nanoseconds < left.nanoseconds + soon;
    if (before.areIn(now))
        return isSoon || before.size() > many;
    if (written < left)
        return now.areIn(before);
    const auto isLike = [&before](const NoteSummary &note) { return NoteWords::of(note).resemble(before); };
    return isSoon && before.size() > NoteWords::few && before.resemble(now) && std::ranges::none_of(templates, isLike); // somebody was in the middle of a word
}

} // namespace

bool ReturnedNote::isWanted() const
{
    const auto returned = NoteOnDisk::read(file), present = NoteOnDisk::read(known.place);
    if (!returned || !present || returned->note.text.isEmpty() || areOne(file, known.place))
        return false;
    const QString then = known.then->texts.content().note();
    if (QStringList{then, source, present->note.text}.contains(returned->note.text))
        return true;
    const NoteWords words(returned->note.text);
    return words == NoteWords(present->note.text) && words != NoteWords(then);
}

std::optional<QString> ReturnedNote::unite(const MovedLinks &links) const
{
    const auto returned = NoteOnDisk::read(file), present = NoteOnDisk::read(known.place);
    if (!returned || !present || areOne(file, known.place))
        return {};
    const auto isFrom = [&, here = NoteWords(returned->note.text)](const QString &text) {
        const auto title = [this](const QString &text) { return FileNamer::displayTitle(text, NotePaths::baseName(file)); };
        const NoteWords words(text);
        return title(returned->note.text) == title(text) && !here.isEmpty() && !words.isEmpty() && !saysOnlyWhatTemplatesSay(words, templates, known.then->created)
            && isIt(words, known.left, here, returned->modified, templates);
    };
    const QString then = known.then->texts.content().note();
    const bool isLatest = isFrom(then);
    if (!isLatest && !isFrom(source))
        return {};
    const QString &from = isLatest ? then : source;
    const auto brought = [&](const QString &text) { return LinkVersions::titledAs(present->note.text, links.followed(text, known.place).value_or(text)); };
    const auto linked = [&, old = brought(from)](const QString &text) { return LinkVersions::linkedAs(present->note.text, old, brought(text)); };
    const QString here = present->note.text, there = linked(returned->note.text);
    // Should the other computer have brought it back there, a sync program is about to delete it here: but none that has changed.
    constexpr qint64 second = 1'000'000'000;
    const FileWriter::Dates dates{.modified = FileTime{std::max(returned->modified, present->modified).nanoseconds + 2 * second}, .remembered = known.then->created};
    if (SystemFolders::isPutAway(known.place, links.root()) && !TwoVersions::holds(here, there)) { // somebody needs it still
        if (!TwoVersions::holds(brought(returned->note.text), here))
            return {};
        const auto kept = FileWriter::write(file, returned->bytes, dates, returned->bytes); // unless it goes in this very moment
        return kept && TemporaryItem::removeOnly(known.place, present->bytes) ? std::optional(file) : std::nullopt;
    }
    // What was deleted here since goes; but what the other computer lacks may be what it has never seen.
    auto both = TwoVersions::merged(linked(from), here, there);
    if (!both || !TwoVersions::holds(*both, here))
        both = TwoVersions::holds(here, there) ? std::optional(here) : TwoVersions::united(here, there);
    if (!both) { // each may have written a word that the other one has, too: that is seen from what both had before
        both = TwoVersions::merged(linked(source), here, there);
        if (!both || !TwoVersions::holds(*both, here) || !TwoVersions::holds(*both, there))
            return {};
    }
    const QByteArray text = *both == here ? present->bytes : present->note.encoding.encode(*both, present->bytes);
    if (!FileWriter::write(known.place, text, dates, present->bytes))
        return {};
    return TemporaryItem::removeOnly(file, returned->bytes) ? std::optional(known.place) : std::nullopt;
}
