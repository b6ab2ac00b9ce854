#include "core/workspace/ReturnedNote.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "base/TemporaryItem.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/markdown/TemplateText.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/TwoVersions.h"

#include <QFile>

#include <filesystem>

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

/// Then another note may say the same.
bool isTemplate(const NoteWords &words, const QList<NoteSummary> &templates, FileTime created)
{
    return std::ranges::any_of(templates, [&](const NoteSummary &note) { return words.areIn(NoteWords(TemplateText::fill(note->texts.content().note(), created.dateTime()))); });
}

/// A drive may ignore case, and a link may lead from the old place to the new one.
bool isOneFile(const QString &one, const QString &other)
{
    const auto path = [](const QString &file) { return std::filesystem::path(QFile::encodeName(file).toStdString()); };
    std::error_code error;
    return std::filesystem::equivalent(path(one), path(other), error) || error;
}

} // namespace

std::optional<QString> ReturnedNote::unite(const MovedLinks &links) const
{
    const QString then = known.then->texts.content().note();
    if (isOneFile(file, known.place))
        return {};
    const auto returned = Version::read(file), present = Version::read(known.place);
    const auto title = [this](const QString &text) { return FileNamer::displayTitle(text, NotePaths::baseName(file)); };
    if (!returned || !present)
        return {};
    // Sync programs bring no old version back: somebody has moved it there on purpose, and they are about to delete the other one.
    if (returned->note.text == then || returned->note.text == source)
        return {};
    const NoteWords here(returned->note.text), there(present->note.text);
    const auto isFrom = [&](const QString &text) {
        const NoteWords words(text);
        return title(returned->note.text) == title(text) && !here.isEmpty() && !words.isEmpty() && isIt(words, known.left, here, returned->modified);
    };
    const bool isLatest = isFrom(then);
    const QString &from = isLatest ? then : source;
    const NoteWords before(from);
    if (!isLatest && (!isFrom(source) || isTemplate(before, templates, known.then->created)))
        return {};
    // Should the other computer have brought it back there, a sync program is about to delete it here: but none that has changed.
    constexpr qint64 second = 1'000'000'000;
    const FileWriter::Dates dates{.modified = FileTime{std::max(returned->modified, present->modified).nanoseconds + 2 * second}, .remembered = known.then->created};
    const bool isTrashed = SystemFolders::contains(SystemFolders::trash, NotePaths::relative(known.place, links.root()));
    if (isTrashed && !here.areIn(there)) { // somebody needs it still
        if (there != before)
            return {};
        const auto kept = FileWriter::write(file, returned->bytes, dates, returned->bytes); // unless it goes in this very moment
        return kept && TemporaryItem::removeOnly(known.place, present->bytes) ? std::optional(file) : std::nullopt;
    }
    const auto brought = [&](const QString &text) { return LinkVersions::titledAs(present->note.text, links.followed(text, known.place).value_or(text)); };
    const auto linked = [&, old = brought(from)](const QString &text) { return LinkVersions::linkedAs(present->note.text, old, brought(text)); };
    const QString written = linked(returned->note.text);
    const auto both = TwoVersions::merged(linked(from), present->note.text, written);
    const bool isMerged = both && there.areIn(NoteWords(*both));
    if (!isMerged && !TwoVersions::holds(present->note.text, written))
        return {};
    const QByteArray text = isMerged ? present->note.encoding.encode(*both, present->bytes) : present->bytes;
    if (!FileWriter::write(known.place, text, dates, present->bytes))
        return {};
    return TemporaryItem::removeOnly(file, returned->bytes) ? std::optional(known.place) : std::nullopt;
}
