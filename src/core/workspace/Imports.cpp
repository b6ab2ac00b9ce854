/*
 * Runs imports one after the other on a background queue and reports each when it ends.
 * importItems() and importAppleNotes() settle the folders first, then hand a function to start(),
 * which wraps it in a Job that m_jobs and the queue share. The worker fills in the job's outcome;
 * end() then takes the job off the list, offers the undo, shows where things went and tells what
 * is missing. stop() only asks the jobs to break off, while finish() also waits for them.
 */
#include "core/workspace/Imports.h"

#include "base/FileNames.h"
#include "base/FolderBounds.h"
#include "base/InterfaceText.h"
#include "core/interchange/AppleNotesImporter.h"
#include "core/interchange/EnexImporter.h"
#include "core/interchange/ItemImporter.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/AttachmentStore.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"

#include <QDirIterator>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The workers only count in their ImportProgress, so a timer has the numbers read again at this
// pace while there are jobs.
constexpr std::chrono::milliseconds lookInterval{100};
/// More names than that nobody reads in a message.
constexpr qsizetype mostNames = 10;

bool isEnex(const QString &item) { return QFileInfo(item).suffix().toLower() == u"enex"; }

/// The notes that didn't come in, for the user.
QString missing(const ImportResult &result)
{
    QStringList lines;
    if (result.locked > 0)
        lines.append(u"ロックされたメモ"_s + QString::number(result.locked) + u"件は読み込んでいません。Appleのメモでロックを外すと読み込めます。"_s);
    if (result.encrypted > 0)
        lines.append(u"暗号化された部分"_s + QString::number(result.encrypted) + u"か所は読めません。元のアプリで暗号化を解くと読み込めます。"_s);
    if (result.foreign > 0)
        lines.append(u"メモとして読めない形式のファイル"_s + QString::number(result.foreign) + u"件は、そのまま入れました。"_s);
    if (!result.failed.isEmpty()) {
        lines.append(QString::number(result.failed.size()) + u"件は読み込めませんでした。"_s);
        // Of 13 failures ten are named, then the ellipsis follows. The minimum is needed because
        // first() must not be asked for more than the list holds.
        lines += result.failed.first(std::min(result.failed.size(), mostNames));
        if (result.failed.size() > mostNames)
            lines.append(u"…"_s);
    }
    return lines.join(u'\n');
}

void add(const ImportResult &more, ImportResult &result)
{
    // A part without a place leaves the earlier one standing, which readExports() relies on. Of
    // several items with a place, the last one's is shown.
    if (!more.place.isEmpty())
        result.place = more.place;
    result.notes += more.notes;
    result.locked += more.locked;
    result.encrypted += more.encrypted;
    result.foreign += more.foreign;
    result.failed += more.failed;
    result.created += more.created;
}

/// The notes of ENEX files that came with a folder take the place of those.
void readExports(const QString &folder, const QString &attachments, ImportProgress &progress, ImportResult &result)
{
    // The files are gathered before the first is read, because the import writes beside them and
    // removes them, which would change the folder under the iterator. Sorting gives an order that
    // doesn't depend on the drive.
    QStringList files;
    for (QDirIterator inside(folder, QDir::Files, QDirIterator::Subdirectories); inside.hasNext();) {
        if (const QString file = inside.next(); isEnex(file))
            files.append(file);
    }
    files.sort();
    for (const QString &file : std::as_const(files)) {
        if (progress.isStopped())
            return;
        const auto read = EnexImporter::importFile(file, QFileInfo(file).path(), attachments, progress);
        if (!read) {
            result.failed.append(QFileInfo(file).fileName());
            continue;
        }
        // The file stays when a note in it failed or the import was stopped, as it then still
        // holds what didn't come in.
        if (read->failed.isEmpty() && !progress.isStopped())
            QFile::remove(file);
        ImportResult notes = *read;
        // Without a place of its own, add() keeps that of the folder around it, which is what the
        // user shall see in the end.
        notes.place.clear();
        notes.created.removeOne(read->place); // goes with the folder
        add(notes, result);
    }
}

/// Whoever exported notes as web pages or documents should know why none is listed.
int foreignTexts(const QString &folder)
{
    int count = 0;
    const QStringList names{u"*.html"_s, u"*.htm"_s, u"*.docx"_s, u"*.doc"_s, u"*.odt"_s, u"*.rtf"_s};
    for (QDirIterator inside(folder, names, QDir::Files, QDirIterator::Subdirectories); inside.hasNext(); inside.next())
        ++count;
    return count;
}

/// Without the ending of a file; a folder ("2026.12") has none.
QString shownName(const QString &item)
{
    const bool isFile = NotePaths::isNote(item) || item.endsWith(".enex"_L1, Qt::CaseInsensitive);
    return isFile ? NotePaths::baseName(item) : FileNames::fileName(item);
}

/// Why the notes of an item would leave the list as soon as they come.
std::optional<QString> whyHidden(const QString &item, const QString &folder, const QString &root)
{
    // Only an ENEX file or a folder with at least one note can be refused; for anything else this
    // stays false and the item passes. What is checked is the path that the item would get in the
    // target folder, not the one it comes from.
    bool hasNotes = isEnex(item);
    if (QFileInfo(item).isDir())
        NoteFolderWalk::forEachNote(item, {}, [&hasNotes](const QString &) { hasNotes = true; });
    return hasNotes ? AttachmentFolders::whyNotForNotes(folder + u'/' + shownName(item), root) : std::nullopt;
}

} // namespace

Imports::Imports(Workspace &workspace, WorkspaceQuestions &questions)
    : m_workspace(workspace)
    , m_questions(questions)
{
    m_look.setInterval(lookInterval);
    connect(&m_look, &QTimer::timeout, this, &Imports::progressChanged);
    connect(&workspace.list(), &NoteList::placeChanged, this, &Imports::stay);
    workspace.files().importItems = [this](const QStringList &items, const QString &folder) { importItems(items, folder); };
}

// This only asks the jobs to stop. m_queue is declared last and so is the first member to be
// destroyed, while m_jobs still exists.
Imports::~Imports() { stop(); }

QString Imports::folder() const { return m_arrival.value_or(m_workspace.currentFolder()); }

void Imports::importItems(const QStringList &items, const QString &folder)
{
    if (m_workspace.root().isEmpty() || items.isEmpty())
        return;
    // Settled before the work starts, and captured by copy like the root and the items: the worker
    // then doesn't need m_workspace, whose root and place may change meanwhile.
    const AttachmentStore attachments = AttachmentStore::of(m_workspace.root(), folder);
    start(u"“"_s + shownName(items.first()) + u"”を読み込んでいます…"_s, folder,
          [=, root = m_workspace.root()](ImportProgress &progress) {
        QStringList coming;
        QList<Failure> refused;
        // whyHidden() may walk through a whole folder, so this check belongs to the background
        // work. A refused item doesn't keep the others from coming in.
        for (const QString &item : items) {
            if (const auto reason = whyHidden(item, folder, root))
                refused.append({u"取り込めませんでした"_s, *reason});
            else
                coming.append(item);
        }
        Outcome outcome = importAll(coming, folder, attachments.folder(), progress);
        outcome.failures = refused + outcome.failures;
        return outcome;
    });
}

/// In the background.
Imports::Outcome Imports::importAll(const QStringList &items, const QString &folder, const QString &attachments, ImportProgress &progress)
{
    Outcome outcome;
    for (const QString &item : items) {
        if (progress.isStopped())
            break;
        // An item that has gone since it was chosen is passed over without a message, also when it
        // waited behind a long import.
        if (!QFileInfo::exists(item))
            continue;
        const auto result = isEnex(item) ? EnexImporter::importFile(item, folder, attachments, progress) : ItemImporter::importItem(item, folder, attachments, progress);
        if (result) {
            // Remembered to see whether this item brought any notes, since the sum also counts
            // those of earlier items.
            const int before = outcome.result.notes;
            add(*result, outcome.result);
            if (QFileInfo(result->place).isDir() && !isEnex(item)) {
                // This works on what has arrived at `place`, not on the item outside, so the ENEX
                // files that readExports() removes are those in the workspace.
                readExports(result->place, attachments, progress, outcome.result);
                // Web pages and documents are counted only when the folder gave no note at all.
                // One with three .docx files and an ENEX file of five notes raises the sum by five
                // and skips the count; without the ENEX file, three are added to `foreign`.
                if (outcome.result.notes == before)
                    outcome.result.foreign += foreignTexts(result->place);
            }
        } else {
            outcome.failures.append({isEnex(item) ? u"読み込めませんでした"_s : u"取り込めませんでした"_s, result.error().text()});
        }
    }
    // The failed names alone don't say why. If the folder for attachments leads outside, this adds
    // the reason once, however many items it concerns.
    if (!outcome.result.failed.isEmpty() && FolderBounds::leadsOut(attachments))
        outcome.failures.append({u"取り込めませんでした"_s, u"「%1」\n%2"_s.arg(FileNames::fileName(attachments), FileError{FileError::LeadsOutside, attachments}.text())});
    return outcome;
}

void Imports::importAppleNotes()
{
    const QString &root = m_workspace.root();
    if (root.isEmpty())
        return;
    const auto &place = m_workspace.list().place();
    // Only a folder shown in the list is taken as the target, and folder() may replace it with the
    // one where the last import went. With any other place, or none, the notes go to the top.
    const QString folder = place && place->kind == SidebarItem::Kind::Folder ? this->folder() : root;
    const QString placeName = folder == root ? u"いちばん上"_s : u"「"_s + QFileInfo(folder).fileName() + u"」フォルダ"_s;
    const int answer = m_questions.ask({.message = interfaceText(u"Appleのメモに入っているメモを読み込みますか？"),
                                        .detail = interfaceText(u"すべてのメモを、フォルダ分けのまま") + placeName
                                            + interfaceText(u"に写します。Appleのメモの中身はそのまま残ります。"),
                                        .buttons = {interfaceText(u"読み込む"), interfaceText(u"キャンセル")}});
    if (answer != 0)
        return;
    const AttachmentStore attachments = AttachmentStore::of(root, folder);
    start(u"Appleのメモから読み込んでいます…"_s, folder, [=](ImportProgress &progress) -> Outcome {
        using Kind = AppleNotesImporter::Failure::Kind;
        const auto outcome = AppleNotesImporter::run(folder, attachments.folder(), progress);
        if (const auto *result = std::get_if<ImportResult>(&outcome))
            return {*result, {}};
        const auto &failure = std::get<AppleNotesImporter::Failure>(outcome);
        // An empty outcome makes end() finish without a message, since the user knows of the
        // cancelling.
        if (failure.kind == Kind::Cancelled)
            return {};
        if (failure.kind == Kind::NotAllowed)
            return {{}, {{u"Appleのメモを読み込む許可がありません"_s, failure.text}}};
        return {{}, {{u"Appleのメモから読み込めませんでした"_s, failure.text}}};
    });
}

void Imports::start(const QString &title, const QString &folder, std::function<Outcome(ImportProgress &)> work)
{
    // Shared, because finish() may drop the job from m_jobs while the queue's callback still holds
    // it.
    const auto job = std::make_shared<Job>(title, folder, std::move(work));
    m_jobs.append(job);
    const auto run = [job] {
        job->outcome = job->work(job->progress);
        // Asked here in the background, so that show() needn't wait for a slow drive. It must
        // follow the work, which sets the place.
        job->isPlaceFolder = QFileInfo(job->outcome->result.place).isDir();
    };
    m_queue.async(run, this, [this, job] { end(job); });
    m_look.start();
    emit progressChanged();
}

void Imports::end(const std::shared_ptr<Job> &job)
{
    if (!m_jobs.removeOne(job))
        return; // somebody waited for it
    if (m_jobs.isEmpty())
        m_look.stop();
    emit progressChanged();
    const Outcome &outcome = *job->outcome;
    m_workspace.files().offerUndoOfImport(outcome.result.created);
    // When nothing was created, the list stays where it is, but failures are still told below.
    if (!outcome.result.created.isEmpty()) {
        m_workspace.refresh();
        show(*job);
    }
    tell(outcome);
}

void Imports::show(const Job &job)
{
    // The root leads to the list of all notes, another folder to its own list, and a single note
    // is opened. Any other file, or an empty place, changes nothing.
    const QString &place = job.outcome->result.place;
    if (place == m_workspace.root()) {
        m_workspace.list().setPlace(SidebarItem{SidebarItem::Kind::AllNotes, {}});
    } else if (job.isPlaceFolder) {
        m_workspace.list().setPlace(SidebarItem::folder(place));
        // This must come after setPlace(): its placeChanged signal runs stay(), which would clear
        // the value again.
        m_arrival = job.folder;
    } else if (NotePaths::isNote(place)) {
        m_workspace.openNotes().open(place);
    }
}

void Imports::tell(const Outcome &outcome)
{
    // Each failure gets a message of its own, while all that missing() finds is put into one.
    for (const Failure &failure : outcome.failures)
        m_questions.ask({.message = interfaceText(failure.message), .detail = failure.detail, .buttons = {interfaceText(u"OK")}}, [](int) {});
    if (const QString detail = missing(outcome.result); !detail.isEmpty()) {
        m_questions.ask({.message = QString::number(outcome.result.notes) + interfaceText(u"件のメモを読み込みました"),
                         .detail = detail,
                         .buttons = {interfaceText(u"OK")},
                         .isWarning = false},
                        [](int) {});
    }
}

QString Imports::title() const { return m_jobs.isEmpty() ? QString() : interfaceText(m_jobs.first()->title); }
int Imports::done() const { return m_jobs.isEmpty() ? 0 : m_jobs.first()->progress.done(); }
int Imports::total() const { return m_jobs.isEmpty() ? 0 : m_jobs.first()->progress.total(); }

void Imports::stop()
{
    // Jobs that still wait are stopped as well. They run all the same, but importAll() breaks off
    // before its first item, and they leave the list through end().
    for (const auto &job : std::as_const(m_jobs))
        job->progress.stop();
}

void Imports::finish()
{
    // Stopping comes first, otherwise the wait would last until all imports were complete. Only
    // after the wait may the outcomes be read, since until then they belong to the worker.
    stop();
    m_queue.wait();
    m_look.stop();
    // The list is emptied here, so an end() that is still to be delivered doesn't find its job and
    // returns. What came in can still be undone.
    for (const auto &job : std::exchange(m_jobs, {})) {
        if (job->outcome) // there is none when the memory was full
            m_workspace.files().offerUndoOfImport(job->outcome->result.created);
    }
    emit progressChanged();
}
