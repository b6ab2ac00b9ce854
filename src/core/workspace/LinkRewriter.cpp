#include "core/workspace/LinkRewriter.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NoteText.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NoteLibrary.h"

#include <QFile>
#include <QTimer>
#include <QtConcurrent>

#include <algorithm>
#include <cerrno>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// How often a note is tried again that somebody else writes at the same time.
constexpr int patience = 5;

/// A rewritten note keeps its date but for a moment that nobody sees: at the next start, the index on disk must not pass for
/// up to date when the program ended before it was written.
FileTime momentAfter(FileTime date) { return {date.nanoseconds + 1000}; }

/// The same for a note that is open, once its session knows the new text; until then only its text may have changed.
FileTime moveDate(const QString &path, FileTime date)
{
    QFile file(path);
    // Through the open file: should somebody replace it now, theirs keeps its own date.
    if (file.open(QIODevice::ReadOnly) && FileDates::modified(file.handle()) == date && FileDates::setModified(file.handle(), momentAfter(date)))
        return FileDates::modified(file.handle());
    return date;
}

} // namespace

struct LinkRewriter::Run {
    LinkChange change;
    QSet<QString> files; ///< to be read in any case: open notes may have been saved since they were listed
    int attempt = 1;     ///< after the first one, nothing but `files` is looked at
    QHash<QString, Rewritten> rewritten = {};
};

LinkRewriter::LinkRewriter(NoteLibrary &library, std::function<QList<DocumentSession *>()> openNotes, QObject *parent)
    : QObject(parent)
    , m_library(library)
    , m_openNotes(std::move(openNotes))
    , m_changed(std::make_shared<QSet<QString>>())
{
}

LinkRewriter::~LinkRewriter() = default;

void LinkRewriter::follow(const WikiLinks::Move &move)
{
    auto run = std::make_shared<Run>(Run{.change = {.move = move}});
    for (const DocumentSession *session : m_openNotes())
        run->files.insert(session->file());
    start(run);
}

void LinkRewriter::start(const std::shared_ptr<Run> &run)
{
    m_runs.append(run);
    const auto work = [run, changed = m_changed, root = m_library.root(), library = m_library.contents()] {
        QStringList files(run->files.begin(), run->files.end());
        if (run->attempt == 1) {
            run->change = LinkChange::of(run->change.move, library.notes);
            files = concerned(*run, *changed, root, library);
        }
        // Most of the time goes by while the disk takes in each file.
        const auto rewritten = QtConcurrent::blockingMapped<QList<std::optional<Rewritten>>>(files, [run](const QString &file) {
            return rewrite(file, run->change, run->files.contains(file));
        });
        for (qsizetype i = 0; i < files.size(); ++i) {
            if (rewritten[i]) {
                run->rewritten.insert(files[i], *rewritten[i]);
                changed->insert(files[i]);
            }
        }
    };
    m_queue.async(work, this, [this, run] { end(run); });
}

/// The notes that may have a link to follow. The summaries save reading all others.
QStringList LinkRewriter::concerned(const Run &run, const QSet<QString> &changed, const QString &root, const LibraryContents &library)
{
    QStringList files;
    const QStringList attachments = AttachmentFolders::all(root);
    NoteFolderWalk::forEachNote(root, {attachments.begin(), attachments.end()}, [&](const QString &file) {
        const auto position = library.positions.constFind(file);
        const bool isKnown = position != library.positions.cend() && !run.files.contains(file) && !changed.contains(file);
        const NoteSummary *const note = isKnown ? &library.notes[*position] : nullptr;
        if (!note || run.change.concerns((*note)->linkKeys) || FileDates::modified(file) != (*note)->modified)
            files.append(file);
    });
    return files;
}

std::optional<LinkRewriter::Rewritten> LinkRewriter::rewrite(const QString &file, const LinkChange &change, bool isOpen)
{
    for (int attempt = 1;; ++attempt) {
        const auto before = FileDates::modified(file);
        const auto bytes = FileContents::read(file);
        const auto old = before && bytes ? NoteText::decode(*bytes) : std::nullopt;
        const auto text = old ? change.apply(*old, file) : std::nullopt;
        if (!text)
            return {};
        const auto date = FileWriter::write(file, text->toUtf8(), {.modified = isOpen ? *before : momentAfter(*before)}, bytes);
        if (date)
            return Rewritten{*text, *before, *date};
        if (date.error().code != ESTALE || attempt == patience) {
            qWarning().noquote() << u"メモのリンクを更新できません: "_s + file + u' ' + date.error().text();
            return {};
        }
    }
}

void LinkRewriter::end(const std::shared_ptr<Run> &run)
{
    if (!m_runs.removeOne(run))
        return; // somebody waited for it
    const QList<QString> files = run->rewritten.keys();
    m_library.reread({files.begin(), files.end()}, NoteIndexer::Reread::Always);
    for (DocumentSession *session : m_openNotes())
        settle(*session, run);
}

void LinkRewriter::settle(DocumentSession &session, const std::shared_ptr<Run> &run)
{
    // A save that is under way may just be bringing the old links back.
    session.afterSaving([this, &session, run] {
        if (session.editor().isComposingText()) {
            QTimer::singleShot(1s, &session, [this, &session, run] { settle(session, run); });
            return;
        }
        const QString file = session.file();
        const auto rewritten = run->rewritten.constFind(file);
        if (rewritten != run->rewritten.cend() && rewritten->before == session.lastModified())
            session.syncWithDisk(rewritten->text, moveDate(file, rewritten->modified));
        const auto change = [&](const QString &text) { return run->change.apply(text, file); };
        session.changeUnsaved(change);
        if (!session.isDirty() && run->attempt < patience && change(session.text()))
            start(std::make_shared<Run>(Run{run->change, {file}, run->attempt + 1}));
    });
}

void LinkRewriter::finish()
{
    while (!m_runs.isEmpty()) {
        m_queue.wait();
        end(m_runs.first());
    }
}
