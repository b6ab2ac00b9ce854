#include "core/session/DocumentSession.h"

#include "base/AskDrive.h"
#include "base/FileContents.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/MountedDisks.h"
#include "base/Presence.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/session/PreservedCopy.h"
#include "core/session/Standstill.h"
#include "core/session/TitleInText.h"

#include <QDir>
#include <QFileInfo>
#include <QPointer>

#include <cerrno>
#include <chrono>
#include <future>

#include <sys/stat.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

using FileNames::folderOf;

/// In characters.
constexpr qsizetype longText = 100'000;

QList<DocumentSession *> living;

void start(QTimer &timer, std::chrono::milliseconds delay)
{
    timer.setSingleShot(true);
    timer.start(delay);
}

struct Found {
    KnownFile file;
    FilePlace place;
};

/// Nearly always its folder's, too, for which a slow drive would want more time.
std::optional<quint64> diskOf(const QString &file)
{
    struct stat status;
    return ::lstat(QFile::encodeName(file).constData(), &status) == 0 ? std::optional<quint64>(status.st_dev) : std::nullopt;
}

FileResult<Found> read(const QString &file)
{
    // A slow drive asks for time again once the file was read.
    const auto version = FileVersion::of(file);
    const FilePlace place{FileReference::to(file), diskOf(file), FileWriter::rights(file)};
    // What the system remembers of a file on a network drive may be seconds old. The drive is asked while it opens the file.
    auto asked = std::async(std::launch::async, [&file] { return isDriveAnswering(file) ? FileVersion::of(file) : std::nullopt; });
    auto note = NoteFile::read(file, NoteFile::End::AsTold);
    if (!note || !version || !version->isStill(asked.get()))
        note = NoteFile::read(file);
    if (!note)
        return FileError{errno != 0 ? MountedDisks::reason(errno, file) : FileError::NotText, file};
    MountedDisks::updateAround(file);
    return Found{{note->text, note->modified, version, note->encoding}, place};
}

/// Whoever opens a file waits for its drive, but not for one that is gone.
FileResult<Found> readInTime(const QString &file)
{
    const Standstill standstill;
    std::optional<FileResult<Found>> found;
    QObject here; // nobody takes a later answer
    askDrive([file] { return std::optional(read(file)); }, &here, [&found](auto &&answer) { found = std::move(answer); }).isThere(DocumentSession::patience);
    return found ? *std::move(found) : FileError{ETIMEDOUT, file};
}

} // namespace

FileResult<std::unique_ptr<DocumentSession>> DocumentSession::open(const QString &file, bool showsFileNameTitle,
                                                                   const NoteEditorFactory &factory)
{
    const QString path = QDir::cleanPath(file);
    const auto found = readInTime(path);
    if (!found)
        return found.error();
    const auto &[known, place] = *found;
    auto session = std::unique_ptr<DocumentSession>(new DocumentSession(path, showsFileNameTitle, known, place, factory));
    // People want to read first.
    askDrive([path] { return FileWriter::refusal(path); }, session.get(), [opened = session.get(), path](const std::optional<FileError> &obstacle) {
        if (obstacle && !opened->m_saveFailed && opened->m_file == path)
            opened->setObstacle(obstacle, false);
    }).isThere();
    return session;
}

std::unique_ptr<DocumentSession> DocumentSession::create(const QString &file, const QString &text, const NoteEditorFactory &factory)
{
    std::unique_ptr<DocumentSession> session(new DocumentSession(QDir::cleanPath(file), true, {.text = text, .modified = {}, .version = {}}, {}, factory));
    session->m_isNew = true;
    session->startSaving(session->save());
    return session;
}

DocumentSession::DocumentSession(const QString &file, bool showsFileNameTitle, const KnownFile &known, const FilePlace &place,
                                 const NoteEditorFactory &factory)
    : m_file(file)
    , m_showsFileNameTitle(showsFileNameTitle)
    , m_factory(factory)
    , m_outline(showsFileNameTitle)
    , m_known(known)
    , m_savedText(shownText(known.text, file, showsFileNameTitle))
    , m_place(place)
{
    living.append(this);
    m_unsaved.reserve(m_savedText.size());
    makeEditor(m_savedText);
    adoptFollowing();

    connect(&m_saveTimer, &QTimer::timeout, this, [this] { saveNow(); });
    connect(&m_retryTimer, &QTimer::timeout, this, [this] { saveNow(); });
    connect(&m_liveTimer, &QTimer::timeout, this, &DocumentSession::liveChanged);
    connect(&m_silenceTimer, &QTimer::timeout, this, [this] {
        if (!isAtWork())
            return;
        m_isHeldUp = true;
        keepUnsaved();
        emit savingChanged();
    });
    connect(&m_work, &FileWork::ended, this, [this] {
        m_silenceTimer.stop();
        m_isHeldUp = false;
        keepUnsaved();
        emit savingChanged();
    });
    connect(&m_title, &NoteTitle::committed, this, &DocumentSession::titleCommitted);
    connect(&m_outline, &NoteOutline::notFound, this, [this](const QString &heading) {
        if (m_requests.tell)
            m_requests.tell(NoteOutline::missing(heading));
    });
}

DocumentSession::~DocumentSession()
{
    living.removeOne(this);
    // What it still reports while it goes concerns nobody.
    const auto editor = std::move(m_editor);
}

const QList<DocumentSession *> &DocumentSession::all() { return living; }

void DocumentSession::makeEditor(const QString &text)
{
    const QString name = NotePaths::baseName(m_file);
    m_editor = m_factory({.text = text,
                          .folder = folderOf(m_file),
                          .hasTitleLine = m_showsFileNameTitle,
                          .titlePlaceholder = m_showsFileNameTitle ? name : QString(),
                          .events = editorEvents(),
                          .sources = &m_sources,
                          .requests = &m_requests});
    m_title.setNote(*m_editor, name);
    m_outline.setEditor(*m_editor);
}

NoteEditorEvents DocumentSession::editorEvents()
{
    // An editor may report while it is being made, and then knows the note better than the session does.
    const auto whenReady = [this](auto work) {
        return [this, work](auto... values) {
            if (m_editor)
                work(values...);
        };
    };
    return {.textChanged = whenReady([this] { textChanged(); }),
            .selectionChanged = whenReady([this](qsizetype) {
                if (m_showsFileNameTitle)
                    m_title.caretMoved();
            }),
            .viewportChanged = whenReady([this](qsizetype top, qsizetype zoneEnd) { m_outline.viewportChanged(top, zoneEnd); }),
            .foldsChanged = whenReady([this] { m_outline.foldsChanged(); }),
            .movedToWindow = whenReady([this] { m_outline.editorMovedToWindow(); })};
}

QString DocumentSession::text() const
{
    return m_editor->committedMarkdownText();
}

void DocumentSession::textChanged()
{
    ++m_edits;
    m_nextDate.reset();
    m_editedSinceOpen = true;
    m_isDirty = true;
    if (m_showsFileNameTitle)
        m_title.textChanged();
    // The list reads the whole text anew: of a very long one, when typing pauses.
    const bool isLong = m_savedText.size() > longText;
    if (isLong || !m_liveTimer.isActive())
        start(m_liveTimer, isLong ? 1s : 100ms);
    // Who types without a pause is saved too.
    if (!m_saveTimer.isActive())
        m_latestSave = QDeadlineTimer(5s);
    start(m_saveTimer, std::min<std::chrono::milliseconds>(1s, std::chrono::milliseconds(m_latestSave.remainingTime())));
    m_outline.textChanged();
}

void DocumentSession::resume(const QString &text)
{
    m_editor->replaceWholeText(text);
    m_outline.textReplaced();
    textChanged();
}

// Saving.

void DocumentSession::saveNow(std::optional<FileTime> modified)
{
    m_editor->flushPendingEdits();
    stopTimers();
    if (m_liveTimer.isActive()) {
        m_liveTimer.stop();
        emit liveChanged(); // what comes later would pass for newer than the file
    }
    if (modified)
        m_nextDate = modified;
    if (isAtWork()) {
        if (!std::exchange(m_isAskedAgain, true))
            m_work.after([this] { saveIfAsked(); });
        if (m_isDirty && !m_silenceTimer.isActive() && !m_isHeldUp)
            start(m_silenceTimer, silence);
        keepUnsaved();
        return;
    }
    const NoteSave save = this->save();
    if (m_isNew || m_saveFailed || save.text != m_savedText) // a save that broke off may have damaged the file
        return startSaving(save);
    const bool wasUnsaved = m_isDirty || m_conflict;
    nothingToSave();
    // Another version had to wait until all that was written here is taken back. Whoever asked for the save comes first.
    if (wasUnsaved)
        QMetaObject::invokeMethod(this, &DocumentSession::reloadIfChangedOnDisk, Qt::QueuedConnection);
}

void DocumentSession::saveIfAsked()
{
    if (std::exchange(m_isAskedAgain, false))
        saveNow();
}

void DocumentSession::saveNext()
{
    m_isAskedAgain = true;
    m_work.next([this] { saveIfAsked(); });
}

NoteSave DocumentSession::save() const
{
    return {.file = m_file,
            .hasTitleLine = m_showsFileNameTitle,
            .text = text(),
            .knownTexts = m_isNew ? m_known.earlierTexts : knownTexts(),
            .encoding = m_known.encoding,
            .rights = m_place.rights,
            .isNew = m_isNew,
            .created = creationDate()};
}

void DocumentSession::overwrite(const std::optional<QByteArray> &theirs)
{
    if (isAtWork()) {
        m_work.after([this, theirs] {
            if (m_conflict)
                overwrite(theirs);
        });
        return;
    }
    m_editor->flushPendingEdits();
    stopTimers();
    NoteSave save = this->save();
    save.overwrite = true;
    save.replaced = theirs;
    startSaving(save);
}

void DocumentSession::startSaving(NoteSave save)
{
    save.modified = std::exchange(m_nextDate, {});
    m_editedSinceOpen |= !save.isNew;
    m_savingEdits = m_edits;
    m_savingText = save.text;
    m_unsaved.reserve(save.text.size());
    m_work.start([save] { return save.run(); }, [this, save](const NoteSave::Result &result) { saveEnded(save, result); });
    start(m_silenceTimer, silence);
    emit savingChanged();
}

void DocumentSession::saveEnded(const NoteSave &save, const NoteSave::Result &result)
{
    // What a save finds out counts for the file that it meant. If that was moved meanwhile, it is tried again there.
    const bool isElsewhere = save.file != m_file;
    if (isElsewhere)
        saveNext();
    if (!result.mayHold.isEmpty())
        m_known.earlierTexts = result.mayHold;
    switch (result.outcome) {
    case NoteSave::Outcome::Written:
    case NoteSave::Outcome::AlreadyThere:
        if (!isElsewhere || !save.overwrite)
            written(save, result);
        break;
    case NoteSave::Outcome::ChangedElsewhere:
        if (!isElsewhere && !takeTheirs(result.theirs.value_or(QByteArray()))) {
            m_theirs = result.theirs;
            setConflict(Conflict::ChangedElsewhere);
        }
        break;
    case NoteSave::Outcome::UnknownEncoding:
        if (!isElsewhere) {
            m_theirs = result.theirs;
            setConflict(Conflict::OldEncoding);
        }
        break;
    case NoteSave::Outcome::Missing:
        if (!isElsewhere)
            fileMissing();
        break;
    case NoteSave::Outcome::Failed:
        if (!isElsewhere)
            failed(result.error);
        break;
    }
}

void DocumentSession::written(const NoteSave &save, const NoteSave::Result &result)
{
    const QString replaced = std::exchange(m_known.text, save.text);
    m_known.earlierTexts.clear();
    m_known.encoding = result.encoding;
    m_savedText = save.text;
    m_place = result.place;
    m_known.version.reset(); // somebody may have written it again already
    setLastModified(result.modified);
    setObstacle({}, false);
    setConflict({});
    if (m_edits == m_savingEdits) {
        m_unsaved.remove();
        m_isDirty = false;
    }
    if (std::exchange(m_isNew, false)) {
        const QString made = folderOf(m_file) + u'/' + FileNames::fileName(result.file); // the folder may have got another name since
        if (made != m_file)
            placeAt(made);
        emit created(save.file);
    }
    if (result.outcome == NoteSave::Outcome::Written)
        emit saved(replaced);
    else if (!m_isDirty)
        emit broughtBack();
}

void DocumentSession::failed(const FileError &error)
{
    qWarning().noquote() << u"保存に失敗しました: "_s + m_file + u' ' + error.text();
    const bool isNews = m_isNew && !m_saveFailed;
    setObstacle(error, true);
    start(m_retryTimer, 5s);
    if (isNews)
        emit notCreated(error);
}

void DocumentSession::fileMissing()
{
    const auto search = [lost = lost(), root = m_search.root] { return lost.find(root); };
    const bool isSearched = m_search.follow && m_conflict != Conflict::Missing;
    const auto found = [this](const std::optional<QString> &file) {
        if (file && m_search.follow && m_search.follow(*file)) {
            saveNext();
        } else if (!isWorthACopy() && !m_editor->isComposingText()) {
            // Somebody has deleted a note in which nobody types: the program's own changes don't bring it back.
            m_known.earlierTexts.append(std::exchange(m_known.text, text()));
            m_savedText = m_known.text;
            nothingToSave();
        } else {
            m_theirs.reset();
            setConflict(Conflict::Missing);
        }
    };
    if (isSearched)
        m_work.start(search, found);
    else
        found({});
}

bool DocumentSession::takeTheirs(const QByteArray &theirs)
{
    const bool mayJoin = !m_isNew && (!m_conflict || m_conflict == Conflict::ChangedElsewhere); // one version may follow another
    const auto note = mayJoin ? NoteEncoding::read(theirs) : std::nullopt;
    if (!note)
        return false;
    if (m_editor->isComposingText()) { // until then, the file stays as it is, and is still news
        start(m_retryTimer, 1s);
        return true;
    }
    m_editor->flushPendingEdits();
    if (!isWorthACopy()) {
        m_savedText = text(); // the program has changed it, and does so with the other version as well
        nothingToSave();
        takeIn({note->text, m_known.modified, {}, note->encoding});
        reloadIfChangedOnDisk(); // for its date
        return true;
    }
    const auto both = joined(note->text);
    if (!both)
        return false;
    takeRewritten(note->text, m_known.modified.value_or(FileTime()), [&both](const QString &) { return both; });
    saveNext();
    return true;
}

std::optional<QString> DocumentSession::joined(const QString &theirs) const
{
    for (const QString &known : knownTexts()) {
        if (const auto linked = LinkVersions::merged(text(), known, theirs))
            return linked;
    }
    if (!m_join || shown(theirs) != theirs)
        return {};
    const bool isTitleKnown = LinkVersions::titledAs(m_known.text, text()) == text(); // then theirs holds
    return m_join(isTitleKnown ? LinkVersions::titledAs(theirs, text()) : text(), theirs);
}

void DocumentSession::nothingToSave()
{
    const bool wasDirty = m_isDirty;
    m_unsaved.remove();
    m_copy.reset(); // it may be all that is left of a text that was given up here
    m_isDirty = false;
    setObstacle(m_saveFailed ? std::nullopt : m_obstacle, false);
    setConflict({});
    if (wasDirty) {
        m_liveTimer.stop();
        emit broughtBack();
    }
}

void DocumentSession::finishWork()
{
    const QPointer<DocumentSession> self(this);
    m_work.finish();
    if (self)
        m_unsaved.finish();
}

void DocumentSession::cancelPendingSave()
{
    m_isAskedAgain = false;
    finishWork();
    stopTimers();
    m_savedText = m_editor->displayedText();
    nothingToSave();
}

void DocumentSession::stopTimers()
{
    m_saveTimer.stop();
    m_retryTimer.stop();
}

/// Links that follow a move get into the file without this session, too: a copy would soon say just the same. And a new note that
/// nobody has written into is none.
bool DocumentSession::isWorthACopy() const { return m_isDirty || (m_isNew && m_editedSinceOpen) || m_conflict; }

SerialQueue::Work DocumentSession::keepCopy(std::chrono::milliseconds delay)
{
    QStringList replaced = knownTexts();
    if (m_work.isRunning())
        replaced.append(m_savingText); // a drive that was silent may still take it
    if (m_isNew)
        replaced.append(QString()); // there is no file yet
    return m_unsaved.keep(m_file, text(), replaced, delay, m_isNew ? m_nearby : std::nullopt);
}

void DocumentSession::keepUnsaved()
{
    if ((isPutOff() || m_isHeldUp) && isWorthACopy())
        keepCopy();
}

bool DocumentSession::keepSafe()
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText() || (m_isNew && !isWorthACopy()))
        return true;
    keepCopy();
    return m_unsaved.finish() == 0;
}

SerialQueue::Work DocumentSession::keepSafeLater()
{
    m_editor->flushPendingEdits();
    return m_isDirty ? keepCopy(silence) : SerialQueue::Work();
}

void DocumentSession::putAway(const std::function<void()> &then)
{
    m_putAway.reset();
    saveNow();
    afterWork([this, then] {
        if (!m_conflict && !m_saveFailed)
            return then();
        work(copyingBeside(), [this, then, edits = m_edits](const Copy &copy) {
            m_copy = copy;
            m_putAway = edits;
            then();
        });
    });
}

bool DocumentSession::isPutAway() const
{
    if (m_putAway)
        m_editor->flushPendingEdits(); // somebody may have written in a table cell
    return m_putAway == m_edits && !m_work.isRunning() && !m_editor->awaitsFiles();
}

bool DocumentSession::saveOrPreserve()
{
    m_putAway.reset();
    saveNow();
    if (m_editor->awaitsFiles()) {
        m_editor->finishFiles();
        saveNow();
    }
    return preserveUnsaved();
}

bool DocumentSession::preserveUnsaved()
{
    finishWork();
    if (!isPutOff())
        return true;
    if (!isWorthACopy()) {
        m_unsaved.remove();
        return true;
    }
    if (!isPutAway())
        m_copy = copyingBeside()();
    if (m_copy && (!isPutAway() || isCopyThere())) {
        m_unsaved.remove();
        return true;
    }
    keepCopy();
    return m_unsaved.finish() == 0;
}

/// Beside a note people find the text, and its links lead where they shall. But a folder that is gone, or whose disk is, isn't
/// made again for it, and where other files lie somebody may tidy up.
std::function<DocumentSession::Copy()> DocumentSession::copyingBeside() const
{
    if (!m_showsFileNameTitle || !m_place.disk || !isWorthACopy())
        return [] { return Copy(); };
    return [file = m_file, text = text().toUtf8(), place = m_place, former = m_copy]() -> Copy {
        const QString folder = folderOf(file);
        if (FileVersion::diskOf(folder) != place.disk || !QFileInfo(folder).isDir())
            return {};
        const auto copy = PreservedCopy::make(file, text, folder, place.rights.value_or(PreservedCopy::onlyTheUser), former);
        return copy ? Copy({*copy, text}) : Copy();
    };
}

/// Somebody may have deleted it since. A drive that doesn't say so at once counts as one that has lost it.
bool DocumentSession::isCopyThere() const
{
    bool isThere = false;
    QObject here; // nobody takes a later answer
    askDrive([copy = *m_copy] { return FileContents::read(copy.file) == copy.text; }, &here, [&isThere](bool answer) { isThere = answer; }).isThere(200ms);
    return isThere;
}

bool DocumentSession::hasUnsavedText() const
{
    return m_isDirty || m_conflict || m_saveFailed || m_editor->isComposingText() || text() != m_savedText;
}

// Names and places.

void DocumentSession::titleFromFirstLineIfUntitled()
{
    if (m_showsFileNameTitle)
        m_title.takeFromFirstLine();
}

void DocumentSession::didMove(const QString &newFile)
{
    placeAt(newFile);
    reloadIfChangedOnDisk(); // a text may have come with the move
}

void DocumentSession::placeAt(const QString &newFile)
{
    m_file = QDir::cleanPath(newFile);
    keepUnsaved();
    const QString name = NotePaths::baseName(m_file);
    m_title.setNote(*m_editor, name);
    m_editor->setPlace(folderOf(m_file), m_showsFileNameTitle ? name : QString());
    emit fileChanged();
}

void DocumentSession::follow(const QString &newFile)
{
    // A title that was just typed still gives the file its name, elsewhere too.
    const bool keepsFollowing = m_followsTitle && NotePaths::baseName(newFile) == NotePaths::baseName(m_file);
    if (m_conflict == Conflict::Missing)
        setConflict({});
    m_known.version.reset(); // even the same text may be shown otherwise: one without a title line gets it from the file's new name
    didMove(newFile);
    if (!keepsFollowing)
        adoptFollowing();
}

void DocumentSession::adoptFollowing()
{
    m_followsTitle = !FileNamer::desiredBaseName(text(), NotePaths::baseName(m_file));
}

// Published values.

void DocumentSession::setObstacle(const std::optional<FileError> &obstacle, bool saveFailed)
{
    const int before = m_obstacle ? m_obstacle->code : 0;
    m_obstacle = obstacle;
    const bool isOther = (obstacle ? obstacle->code : 0) != before;
    if (std::exchange(m_saveFailed, saveFailed) != saveFailed || isOther)
        emit saveFailedChanged();
}

void DocumentSession::setConflict(std::optional<Conflict> conflict)
{
    if (std::exchange(m_conflict, conflict) != conflict)
        emit conflictChanged();
}

void DocumentSession::setLastModified(std::optional<FileTime> date)
{
    if (std::exchange(m_known.modified, date) != date)
        emit lastModifiedChanged();
}
