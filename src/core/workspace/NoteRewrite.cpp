#include "core/workspace/NoteRewrite.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "core/notes/NoteEncoding.h"
#include "core/session/DocumentSession.h"
#include "core/session/TitleInText.h"

#include <QTimer>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// How often a note is tried again that somebody else writes at the same time.
constexpr int patience = 5;

/// Sync programs compare whole seconds, some of them even ones. A date in the future would surprise them, too.
FileTime momentAfter(FileTime date)
{
    constexpr qint64 second = 1'000'000'000;
    return {std::max(date.nanoseconds + 1000, std::min(date.nanoseconds + 2 * second, FileTime::now().nanoseconds))};
}

} // namespace

FileResult<std::optional<NoteRewrite::Written>> NoteRewrite::closedNote(const QString &file, const Change &change, std::optional<FileTime> created)
{
    for (int attempt = 1;; ++attempt) {
        // Both of one file: a save may replace it at any moment.
        FileDescriptor opened = FileContents::open(file);
        const auto contents = opened ? FileContents::read(*opened) : std::nullopt;
        if (!contents && isDriveFailing(errno))
            return FileError{errno, file}; // nobody knows what it says
        const FileTime before = opened ? FileDates::modified(*opened) : FileTime();
        opened = FileDescriptor(); // network drives keep what is replaced as long as somebody has it open
        const auto old = contents ? NoteEncoding::read(*contents) : std::nullopt;
        const auto text = old ? change(old->text, attempt > 1) : std::nullopt;
        if (!text)
            return std::optional<Written>();
        if (old->encoding.isGuess)
            return FileError{FileError::UnknownEncoding, file}; // nobody is there to see letters that come out wrong
        const auto date = FileWriter::write(file, old->encoding.encode(*text, *contents), {.modified = momentAfter(before), .remembered = created}, contents);
        if (date)
            return std::optional(Written{*text, old->text, *date});
        if (date.error().code != FileError::ChangedSince || attempt == patience)
            return date.error();
    }
}

bool NoteRewrite::takeIn(DocumentSession &session, const Written &written, const std::function<std::optional<QString>(const QString &)> &change)
{
    // Only texts are compared: two computers give a note the same date when they follow the same move. After a save that failed, or
    // ended while the file moved, the file may have held what was saved then.
    const KnownFile &known = session.known();
    const auto shown = [&session](const QString &text) { return shownText(text, session.file(), session.showsFileNameTitle()); };
    const auto isReplaced = [&](const QString &text) { return text == written.replaced || shown(text) == shown(written.replaced); };
    if (known.text == written.text || std::ranges::none_of(QStringList{known.text} + known.earlierTexts, isReplaced))
        return false;
    session.takeRewritten(written.text, written.modified, change);
    return true;
}

void NoteRewrite::openNote(DocumentSession &session, const std::function<std::optional<QString>(const QString &)> &change,
                           const std::function<std::optional<QString>(const QString &)> &again, const std::function<void()> &then)
{
    if (session.editor().isComposingText()) {
        QTimer::singleShot(1s, &session, [&session, change, again, then] { openNote(session, change, again, then); });
        return;
    }
    session.editor().flushPendingEdits();
    const auto text = change(session.text());
    if (!text) {
        if (again)
            session.editor().replaceWholeText(session.text(), again);
        return then();
    }
    const auto date = session.isDirty() ? std::nullopt : session.known().modified;
    session.editor().replaceWholeText(*text, again);
    session.outline().textReplaced();
    session.saveNow(date ? std::optional(momentAfter(*date)) : std::nullopt);
    session.afterWork([&session, change, again, then, versions = session.versionsTaken()] {
        if (!session.isDirty())
            emit session.broughtBack(); // the lists only heard of what was typed
        if (!session.isDirty() && !session.hasUnsavedProblem() && session.versionsTaken() != versions)
            openNote(session, change, again, then); // that version lacks the change
        else
            then();
    });
}
