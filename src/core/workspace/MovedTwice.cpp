#include "core/workspace/MovedTwice.h"

#include "base/FileWriter.h"
#include "base/MountedDisks.h"
#include "base/TemporaryItem.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/NoteOnDisk.h"
#include "core/workspace/TwoVersions.h"

#include <algorithm>
#include <tuple>

namespace {

/// What the date of a note's file says, within its second: which note was moved there, and what that said. Some drives keep the first two
/// digits only, others none: then it says nothing.
struct Mark {
    qint64 move; ///< 100…9999
    qint64 text; ///< 1…65536

    static constexpr qint64 second = 1'000'000'000, unit = 100'000, rounded = 10'000'000;

    Mark(const RecentMoves::Note &note, const QString &place, const QString &root)
        : move(100 + qChecksum((NotePaths::relative(note.then->path, root) + u'\n' + NotePaths::relative(place, root)).toUtf8()) % 9900)
        , text(1 + qChecksum(note.then->texts.content().note().toUtf8()))
    {}
    FileTime in(FileTime date) const { return {date.nanoseconds / second * second + move * unit + text}; }
    bool isIn(FileTime date) const
    {
        const qint64 part = date.nanoseconds % second;
        return part / unit == move || part == move * unit / rounded * rounded;
    }
};

/// What both say, with the title that is new in one of them: in both, it is the one of the place that stays. Unless both were made from just
/// this `source`, what only one of them says may have been unknown there, and none of it goes.
std::optional<QString> joined(const QString &source, const QString &ours, const QString &theirs, bool isSource, const QString &name)
{
    const bool isTitleTheirs = FileNamer::displayTitle(theirs, name) != FileNamer::displayTitle(source, name);
    const auto titled = [&](const QString &text) { return LinkVersions::titledAs(isTitleTheirs ? theirs : ours, text); };
    const QString one = titled(ours), other = titled(theirs);
    const auto both = TwoVersions::merged(titled(source), one, other);
    if (isSource || (both && TwoVersions::holds(*both, one) && TwoVersions::holds(*both, other)))
        return both;
    if (TwoVersions::holds(one, other))
        return one;
    return TwoVersions::holds(other, one) ? std::optional(other) : std::nullopt;
}

} // namespace

QList<MovedTwice> MovedTwice::at(const QString &file, const QString &text, FileTime came, const RecentMoves &moves)
{
    QList<MovedTwice> notes;
    for (const QList<RecentMoves::Note> &known : moves.perhapsAt(file, came)) {
        if (NoteWords(text).resemble(NoteWords(known.first().then->texts.content().note())))
            notes.append({file, known});
    }
    return notes;
}

bool MovedTwice::staysHere(const QString &root) const
{
    // Somebody needs what isn't put away; and who has moved a note deeper knew better where it belongs than who has renamed it.
    const auto order = [&root](const QString &place) { return std::tuple(SystemFolders::isPutAway(place, root), -place.count(u'/'), NotePaths::relative(place, root)); };
    return order(here()) < order(other);
}

void MovedTwice::confirm(const QString &root) const
{
    const auto note = NoteOnDisk::read(here());
    const Mark mark(moves.first(), here(), root);
    if (note && !mark.isIn(note->modified)) // should it fail, there will be another look
        std::ignore = FileWriter::write(here(), note->bytes, {.modified = mark.in(note->modified), .remembered = moves.first().then->created}, note->bytes);
}

std::optional<QString> MovedTwice::unite(const RecentMoves &all, const QString &root, const QList<NoteSummary> &notes) const
{
    if (staysHere(root)) {
        confirm(root);
        return {};
    }
    const auto ours = NoteOnDisk::read(here()), theirs = NoteOnDisk::read(other);
    if (!ours || !theirs || NoteOnDisk::isOne(here(), other) || MountedDisks::holding(here()) != MountedDisks::holding(other))
        return {};
    const auto known = std::ranges::find_if(moves, [&](const RecentMoves::Note &note) { return Mark(note, other, root).isIn(theirs->modified); });
    if (known == moves.end())
        return {};
    const bool isSource = Mark(*known, other, root).in(theirs->modified) == theirs->modified;
    const QString from = isSource || source.isEmpty() ? known->then->texts.content().note() : source;
    const NoteWords before(from);
    if (before.isEmpty() || saysOnlyWhatTemplatesSay(before, templates, known->then->created))
        return {};
    const QString old = MovedLinks(root, all.since(known->move), notes).brought(from, known->then->path, other).value_or(from);
    const QString now = MovedLinks(root, {}, notes).brought(ours->note.text, here(), other).value_or(ours->note.text);
    const auto linked = [&](const QString &text) { return LinkVersions::linkedAs(theirs->note.text, old, text); };
    const auto both = joined(linked(old), linked(now), theirs->note.text, isSource, NotePaths::baseName(known->then->path));
    if (!both)
        return {};
    if (*both != theirs->note.text) {
        // No sync program deletes it now, whatever it has heard.
        const qint64 seconds = std::max(ours->modified, theirs->modified).nanoseconds / Mark::second + 2;
        const FileTime date{seconds * Mark::second + theirs->modified.nanoseconds % Mark::second}; // it is still confirmed, should this end here
        if (!FileWriter::write(other, theirs->note.encoding.encode(*both, theirs->bytes), {.modified = date, .remembered = known->then->created}, theirs->bytes))
            return {};
    }
    return TemporaryItem::removeOnly(here(), ours->bytes) ? std::optional(other) : std::nullopt;
}
