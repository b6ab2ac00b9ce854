#include "core/session/NoteSave.h"

#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "core/notes/NoteFile.h"
#include "core/session/ShownText.h"

#include <QDir>
#include <QFileInfo>

#include <cerrno>

namespace {

using Outcome = NoteSave::Outcome;
using Result = NoteSave::Result;

struct Check {
    std::optional<Result> refusal = {};
    FileTime date = {}; ///< of the file that may be replaced
};

Check check(const NoteSave &save)
{
    const auto date = FileDates::modified(save.file);
    if (!date)
        return {Result{Outcome::Missing}};
    if (date == save.knownDate)
        return {{}, *date};
    // The date alone says little: sync programs touch files, and bring back what was written here.
    const auto note = NoteFile::read(save.file);
    if (!note)
        return {Result{FileDates::modified(save.file) ? Outcome::ChangedElsewhere : Outcome::Missing}};
    // As the editor shows them: a title line that another computer added is no change either.
    const auto shown = [&save](const QString &text) { return shownText(text, save.file, save.hasTitleLine); };
    if (shown(note->text) == shown(save.knownText))
        return {{}, note->modified};
    if (shown(note->text) == save.text)
        return {Result{Outcome::AlreadyThere, note->modified}};
    return {Result{Outcome::ChangedElsewhere}};
}

Result write(const NoteSave &save, FileTime replaced)
{
    const auto date = FileWriter::write(save.file, save.text.toUtf8(), {}, replaced);
    if (!date)
        return {.outcome = Outcome::Failed, .error = date.error()};
    return {Outcome::Written, *date};
}

Result overwrite(const NoteSave &save)
{
    if (save.knownDate) {
        const Result result = write(save, *save.knownDate);
        return result.error.code == ESTALE ? Result{Outcome::ChangedElsewhere} : result;
    }
    QDir().mkpath(QFileInfo(save.file).path()); // it may have gone with the note; if this fails, the write says why
    const auto created = FileWriter::create(save.file, save.text.toUtf8());
    if (created)
        return {Outcome::Written, created->modified};
    return {.outcome = created.error().code == EEXIST ? Outcome::ChangedElsewhere : Outcome::Failed, .error = created.error()};
}

} // namespace

NoteSave::Result NoteSave::run() const
{
    if (overwrite)
        return ::overwrite(*this);
    constexpr int patience = 5;
    for (int attempt = 1;; ++attempt) {
        const Check checked = check(*this);
        if (checked.refusal)
            return *checked.refusal;
        const Result result = write(*this, checked.date);
        // Somebody wrote the file while the new text was on its way to the disk.
        if (result.error.code != ESTALE || attempt == patience)
            return result;
    }
}
