/*
 * Settles a note that two computers moved to different places, so that one file remains. `at`
 * finds candidates among recent moves whose old text resembles a newly arrived file, and `unite`
 * then takes the role that `staysHere` assigns. The staying side writes hashed confirmations; the
 * other waits for one, merges its words into the file that stays, and removes its own. Both sides
 * must derive the same names and order, or neither finds the other's answer.
 */
#include "core/workspace/MovedTwice.h"

#include "base/AppIdentity.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/MountedDisks.h"
#include "base/TemporaryItem.h"
#include "base/Vaults.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/DataFile.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/NoteOnDisk.h"
#include "core/workspace/TwoVersions.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonObject>

#include <algorithm>
#include <tuple>

using namespace Qt::StringLiterals;

namespace {

// Writing, recognising and clearing out confirmations all rely on this prefix, so they must change
// together.
const QString confirmations = u"moved-"_s;

QString hash(const QString &text) { return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).first(12).toHex()); }

/// The name of the file that confirms that this note was moved there. It says from which text, but only to those who know that.
QString confirmation(const RecentMoves::Note &note, const QString &place, const QString &root)
{
    // Relative paths give the same hash wherever the workspace lies on each computer. The line
    // break keeps the two paths apart: without it, `a` with `bc` would hash like `ab` with `c`.
    return confirmations + hash(NotePaths::relative(note.then->path, root) + u'\n' + NotePaths::relative(place, root)) + u".json"_s;
}

// `unite` compares this with its own value: the old path is already settled by the file's name, so
// a difference means that the old texts differ.
QJsonObject confirmed(const RecentMoves::Note &note, const QString &root) { return {{u"text"_s, hash(NotePaths::relative(note.then->path, root) + u'\n' + note.then->texts.content().note())}}; }

/// What both say, with the title that is new in one of them: in both, it is the one of the place that stays. Unless both were made from just
/// this `source`, what only one of them says may have been unknown there, and none of it goes.
std::optional<QString> joined(const QString &source, const QString &ours, const QString &theirs, bool isSource, const QString &name)
{
    // A title changed at the place that stays wins, even over ours: with A in the source, B in
    // ours and C in theirs, all three are titled C before the merge.
    const bool isTitleTheirs = FileNamer::displayTitle(theirs, name) != FileNamer::displayTitle(source, name);
    const auto titled = [&](const QString &text) { return LinkVersions::titledAs(isTitleTheirs ? theirs : ours, text); };
    const QString one = titled(ours), other = titled(theirs);
    const auto both = TwoVersions::merged(titled(source), one, other);
    // With a shared source, words missing on one side were deleted there, and the merge stands.
    // Otherwise it must still hold both texts; failing that, only a text that already holds the
    // other will do.
    if (isSource || (both && TwoVersions::holds(*both, one) && TwoVersions::holds(*both, other)))
        return both;
    if (TwoVersions::holds(one, other))
        return one;
    return TwoVersions::holds(other, one) ? std::optional(other) : std::nullopt;
}

} // namespace

QList<MovedTwice> MovedTwice::at(const QString &file, const QString &text, FileTime came, bool writtenHere, const RecentMoves &moves)
{
    QList<MovedTwice> notes;
    for (const QList<RecentMoves::Note> &known : moves.perhapsAt(file, came, writtenHere)) {
        if (NoteWords(text).resemble(NoteWords(known.first().then->texts.content().note())))
            notes.append({file, known});
    }
    return notes;
}

bool MovedTwice::staysHere(const QString &root) const
{
    // Somebody needs what isn't put away; and who has moved a note deeper knew better where it belongs than who has renamed it.
    const auto order = [&root](const QString &place) { return std::tuple(SystemFolders::isPutAway(place, root), -place.count(u'/'), NotePaths::relative(place, root)); };
    // The other computer compares the same two places the other way round, so only one side stays.
    // `a/b/n.md` stays rather than `a/n.md`, unless it is put away.
    return order(here()) < order(other);
}

void MovedTwice::confirm(const QString &root) const
{
    if (!FileNames::isTaken(here()) || !FileNames::isTaken(other) || !Vaults::around(here(), root).isEmpty())
        return;
    for (const RecentMoves::Note &note : moves) {
        const QString name = confirmation(note, here(), root);
        // An equal confirmation isn't written again, so it keeps the date by which
        // `removeOldConfirmations` judges its age.
        if (DataFile::read(name, root) != confirmed(note, root)) // should it fail, there will be another look
            std::ignore = DataFile::write(name, root, confirmed(note, root));
    }
}

std::optional<QString> MovedTwice::unite(const RecentMoves &all, const QString &root, const QList<NoteSummary> &notes) const
{
    if (staysHere(root)) {
        confirm(root);
        return {};
    }
    const auto ours = NoteOnDisk::read(here()), theirs = NoteOnDisk::read(other);
    // If both paths led to one file, removing ours would take the note itself.
    if (!ours || !theirs || NoteOnDisk::isOne(here(), other) || MountedDisks::holding(here()) != MountedDisks::holding(other))
        return {};
    const auto said = [&](const RecentMoves::Note &note) { return DataFile::read(confirmation(note, other, root), root).value_or(QJsonValue()); };
    const auto known = std::ranges::find_if(moves, [&](const RecentMoves::Note &note) { return said(note).isObject(); });
    if (known == moves.end())
        return {};
    const bool isSource = said(*known) == confirmed(*known, root);
    const QString from = isSource || source.isEmpty() ? known->then->texts.content().note() : source;
    const NoteWords before(from);
    if (before.isEmpty() || saysOnlyWhatTemplatesSay(before, templates, known->then->created))
        return {};
    // The old text and ours both get the links they need at the other place; otherwise the merge
    // would take links changed by the move for edits.
    const QString old = MovedLinks(root, all.since(known->move), notes).brought(from, known->then->path, other).value_or(from);
    const QString now = MovedLinks(root, {}, notes).brought(ours->note.text, here(), other).value_or(ours->note.text);
    const auto linked = [&](const QString &text) { return LinkVersions::linkedAs(theirs->note.text, old, text); };
    const auto both = joined(linked(old), linked(now), theirs->note.text, isSource, NotePaths::baseName(known->then->path));
    if (!both)
        return {};
    if (*both != theirs->note.text) {
        const FileTime date{std::max(ours->modified, theirs->modified).nanoseconds + 2'000'000'000}; // no sync program deletes it now, whatever it has heard
        if (!FileWriter::write(other, theirs->note.encoding.encode(*both, theirs->bytes), {.modified = date, .remembered = known->then->created}, theirs->bytes))
            return {};
    }
    // Comes after the write, so a failed write leaves both files; if this fails, the confirmations
    // stay for another try.
    if (!TemporaryItem::removeOnly(here(), ours->bytes))
        return {};
    for (const RecentMoves::Note &note : moves)
        QFile::remove(AppIdentity::dataFile(confirmation(note, other, root), root));
    return other;
}

bool MovedTwice::isConfirmation(const QString &path)
{
    const QString name = FileNames::fileName(path);
    return name.startsWith(confirmations) && AppIdentity::isDataFile(path, {name});
}

void MovedTwice::removeOldConfirmations(const QString &root)
{
    const QDir folder = QFileInfo(AppIdentity::dataFile(confirmations, root)).dir();
    for (const QString &name : folder.entryList({confirmations + u"*.json"_s}, QDir::Files)) {
        const auto written = FileDates::modified(folder.filePath(name));
        // A file whose date can't be read stays.
        if (written && written->nanoseconds < FileTime::now().nanoseconds - RecentMoves::memory)
            QFile::remove(folder.filePath(name));
    }
}
