#include "core/session/NoteSave.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "core/notes/NoteEncoding.h"
#include "core/session/TitleInText.h"

#include <QDir>
#include <QFileInfo>

#include <cerrno>

namespace {

using Outcome = NoteSave::Outcome;
using Result = NoteSave::Result;

struct Check {
    std::optional<Result> refusal = {};
    QByteArray contents = {}; ///< of the file that may be replaced
};

/// Only the text tells whether there is news: dates can be coarse or brought back, and sync programs touch files.
Check check(const NoteSave &save)
{
    const auto date = FileDates::modified(save.file);
    const auto contents = date ? FileContents::read(save.file) : std::nullopt;
    const auto text = contents ? NoteEncoding::decode(*contents) : std::nullopt;
    if (!text)
        return {Result{FileDates::modified(save.file) ? Outcome::ChangedElsewhere : Outcome::Missing}};
    // As the editor shows them: a title line that another computer added is no change either.
    const auto shown = [&save](const QString &text) { return shownText(text, save.file, save.hasTitleLine); };
    if (shown(*text) == save.text)
        return {Result{Outcome::AlreadyThere, date}};
    if (shown(*text) == shown(save.knownText))
        return {{}, *contents};
    return {Result{Outcome::ChangedElsewhere}};
}

Result write(const NoteSave &save, const QByteArray &replaced)
{
    const auto date = FileWriter::write(save.file, save.text.toUtf8(), {}, replaced);
    if (!date)
        return {.outcome = Outcome::Failed, .error = date.error()};
    return {Outcome::Written, *date};
}

Result overwrite(const NoteSave &save)
{
    if (save.replaced) {
        const Result result = write(save, *save.replaced);
        return result.error.code == ESTALE ? Result{Outcome::ChangedElsewhere} : result;
    }
    QDir().mkpath(QFileInfo(save.file).path()); // it may have gone with the note; if this fails, the write says why
    const auto created = FileWriter::create(save.file, save.text.toUtf8());
    if (created)
        return {Outcome::Written, created->modified};
    return {.outcome = created.error().code == EEXIST ? Outcome::ChangedElsewhere : Outcome::Failed, .error = created.error()};
}

Result save(const NoteSave &save)
{
    constexpr int patience = 5;
    for (int attempt = 1;; ++attempt) {
        const Check checked = check(save);
        if (checked.refusal)
            return *checked.refusal;
        const Result result = write(save, checked.contents);
        // Somebody wrote the file while the new text was on its way to the disk.
        if (result.error.code != ESTALE || attempt == patience)
            return result;
    }
}

} // namespace

NoteSave::Result NoteSave::run() const
{
    Result result = overwrite ? ::overwrite(*this) : save(*this);
    result.copy = copy;
    const bool mayTakeLong = result.outcome == Outcome::ChangedElsewhere || (result.outcome == Outcome::Missing && isKnownMissing)
        || (result.outcome == Outcome::Failed && hasFailed) || !copy.file().isEmpty();
    if (result.modified)
        result.copy.remove();
    else if (mayTakeLong)
        result.copy.keep(file, text, PreservedCopy::Place::Anywhere);
    return result;
}
