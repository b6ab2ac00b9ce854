#include "core/session/NoteSave.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "base/FolderBounds.h"
#include "base/FolderMaking.h"
#include "base/MountedDisks.h"
#include "base/PortableName.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/SystemFolders.h"
#include "core/session/TitleInText.h"

#include <QFileInfo>

#include <algorithm>
#include <cerrno>

namespace {

using namespace Qt::StringLiterals;
using Outcome = NoteSave::Outcome;
using Result = NoteSave::Result;

struct Check {
    std::optional<Result> refusal = {};
    QByteArray contents = {}; ///< of the file that may be replaced
};

/// A drive that answers with an error, or is away, says nothing about the file: the next attempt may reach it.
Result unreadable(const QString &file, int error)
{
    const int reason = MountedDisks::reason(error, file);
    return {.outcome = isNothingThere(reason) ? Outcome::Missing : Outcome::Failed, .error = {reason, file}};
}

/// Only the text tells whether there is news: dates can be coarse or brought back, and sync programs touch files.
Check check(const NoteSave &save)
{
    if (FolderBounds::isBeyond(save.file))
        return {Result{.outcome = Outcome::Failed, .error = {FileError::LeadsOutside, save.file}}};
    const auto date = FileDates::modified(save.file);
    const auto contents = date ? FileContents::read(save.file) : std::nullopt;
    if (!contents)
        return {unreadable(save.file, errno)};
    const auto note = NoteEncoding::read(*contents);
    // As the editor shows them: a title line that another computer added is no change either.
    const auto shown = [&save](const QString &text) { return shownText(text, save.file, save.hasTitleLine); };
    if (note && (note->text == save.text || shown(note->text) == save.text))
        return {Result{.outcome = Outcome::AlreadyThere, .modified = date, .encoding = note->encoding}};
    const auto isInFile = [&](const QString &known) { return note->text == known || shown(note->text) == shown(known); };
    if (note && std::ranges::any_of(save.knownTexts, isInFile)) {
        if (note->encoding.isGuess)
            return {Result{.outcome = Outcome::UnknownEncoding, .theirs = contents}};
        return {{}, *contents};
    }
    return {Result{.outcome = Outcome::ChangedElsewhere, .theirs = contents}};
}

Result write(const NoteSave &save, const QByteArray &replaced)
{
    const DecodedNote before = NoteEncoding::read(replaced).value_or(DecodedNote());
    NoteEncoding encoding = before.encoding;
    encoding.isGuess = false; // it is UTF-8 from now on
    const auto date = FileWriter::write(save.file, encoding.encode(save.text, replaced), {.modified = save.modified, .remembered = save.created}, replaced);
    if (!date)
        return {.outcome = Outcome::Failed, .error = date.error(), .mayHold = {before.text, save.text}};
    return {.outcome = Outcome::Written, .modified = *date, .encoding = encoding};
}

Result save(const NoteSave &save)
{
    constexpr int patience = 5;
    Result result;
    for (int attempt = 1;; ++attempt) {
        Check checked = check(save);
        if (checked.refusal) {
            checked.refusal->mayHold = result.mayHold;
            return *checked.refusal;
        }
        result = write(save, checked.contents);
        // Somebody wrote the file while the new text was on its way to the disk.
        if (result.error.code != FileError::ChangedSince || attempt == patience)
            return result;
    }
}

Result overwrite(const NoteSave &save)
{
    Result result;
    if (save.replaced) {
        result = write(save, *save.replaced);
    } else {
        makeFolders(QFileInfo(save.file).path()); // it may have gone with the note; if this fails, the write says why
        NoteEncoding encoding = save.encoding;
        encoding.isGuess = false;
        const auto created = FileWriter::create(save.file, encoding.encode(save.text), NameTaken::Fail, {.created = save.created}, FileWriter::Durable::Now, save.rights);
        if (created)
            result = {.outcome = Outcome::Written, .modified = created->modified, .encoding = encoding};
        else
            result.error = created.error();
    }
    // Somebody brought another version since: nobody has agreed to lose that.
    return result.error.code == FileError::ChangedSince || result.error.code == EEXIST ? ::save(save) : result;
}

Result create(const NoteSave &save)
{
    // A drive that failed may have made the file all the same.
    if (!save.knownTexts.isEmpty()) {
        const Result made = ::save(save);
        if (made.modified || made.outcome == Outcome::Failed)
            return made;
    }
    const QByteArray contents = save.encoding.encode(save.text);
    if (const QString folder = FileNames::folderOf(save.file); FileNames::fileName(folder) == SystemFolders::templates)
        makeFolder(folder); // the program's own may be missing
    const auto created = withPortableName(save.file, [&contents](const QString &file) { return FileWriter::create(file, contents, NameTaken::Number); });
    if (!created) {
        const QStringList mayHold = isDriveFailing(created.error().code) ? QStringList{save.text} : QStringList();
        return {.outcome = Outcome::Failed, .error = created.error(), .mayHold = mayHold};
    }
    return {.outcome = Outcome::Written, .modified = created->modified, .encoding = save.encoding, .file = created->file};
}

} // namespace

NoteSave::Result NoteSave::run() const
{
    Result result = isNew ? create(*this) : overwrite ? ::overwrite(*this) : save(*this);
    if (result.file.isEmpty())
        result.file = file;
    if (result.modified)
        result.place = FilePlace::of(result.file);
    return result;
}
