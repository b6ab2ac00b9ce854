#include "core/session/DocumentSession.h"

#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/TextDifference.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/session/PreservedCopy.h"
#include "core/session/TitleInText.h"

#include <QDir>
#include <QFileInfo>
#include <QPointer>

#include <cerrno>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

using FileNames::folderOf;

/// In characters.
constexpr qsizetype longText = 1'000'000;

void start(QTimer &timer, std::chrono::milliseconds delay)
{
    timer.setSingleShot(true);
    timer.start(delay);
}

/// Why a note can't be written, as far as is known before the first save.
std::optional<FileError> obstacleOf(const QString &file)
{
    const int refusal = FileWriter::refusal(file);
    return refusal != 0 ? std::optional(FileError{refusal, file}) : std::nullopt;
}

/// One step, which the user can take back.
void replaceUndoably(NoteEditorHandle &editor, const QString &text)
{
    const QString old = editor.displayedText();
    const QList<TextDifference> differences = TextDifference::between(old, text);
    if (differences.isEmpty())
        return;
    const qsizetype start = differences.first().range.location;
    const qsizetype end = differences.last().range.end();
    editor.replaceCharacters(TextRange::between(start, end), text.sliced(start, text.size() - (old.size() - end) - start));
}

} // namespace

FileResult<std::unique_ptr<DocumentSession>> DocumentSession::open(const QString &file, bool showsFileNameTitle,
                                                                   const NoteEditorFactory &factory)
{
    const QString path = QDir::cleanPath(file);
    const auto version = FileVersion::of(path);
    const auto note = NoteFile::read(path);
    if (!note)
        return FileError{errno != 0 ? errno : FileError::NotText, path};
    return std::unique_ptr<DocumentSession>(new DocumentSession(path, showsFileNameTitle, *note, version, factory));
}

DocumentSession::DocumentSession(const QString &file, bool showsFileNameTitle, const NoteFile &note,
                                 const std::optional<FileVersion> &version, const NoteEditorFactory &factory)
    : m_file(file)
    , m_showsFileNameTitle(showsFileNameTitle)
    , m_factory(factory)
    , m_outline(showsFileNameTitle)
    , m_known{note.text, note.modified, version, note.encoding}
    , m_savedText(shownText(note.text, file, showsFileNameTitle))
    , m_reference(FileReference::to(file))
    , m_disk(FileVersion::diskOf(folderOf(file)))
    , m_obstacle(obstacleOf(file))
{
    makeEditor(m_savedText);
    adoptFollowing();

    connect(&m_saveTimer, &QTimer::timeout, this, [this] { saveNow(); });
    connect(&m_retryTimer, &QTimer::timeout, this, [this] { saveNow(); });
    connect(&m_liveTimer, &QTimer::timeout, this, &DocumentSession::liveChanged);
    connect(&m_silenceTimer, &QTimer::timeout, this, [this] {
        m_isHeldUp = true;
        keepUnsaved();
        emit savingChanged();
    });
    connect(&m_saver, &NoteSaver::ended, this, &DocumentSession::saveEnded);
    connect(&m_title, &NoteTitle::committed, this, &DocumentSession::titleCommitted);
}

DocumentSession::~DocumentSession()
{
    // What it still reports while it goes concerns nobody.
    const auto editor = std::move(m_editor);
}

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
    m_editedSinceOpen = true;
    setDirty(true);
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

// Saving.

void DocumentSession::saveNow()
{
    m_editor->flushPendingEdits();
    stopTimers();
    if (m_saver.isRunning()) {
        m_isAskedAgain = true;
        keepUnsaved();
        return;
    }
    const QString text = this->text();
    if (!m_saveFailed && text == m_savedText) // a save that broke off may have damaged the file
        nothingToSave();
    else
        startSaving(text, false, {});
}

void DocumentSession::overwrite(const std::optional<QByteArray> &theirs)
{
    if (m_saver.isRunning()) {
        afterSaving([this, theirs] {
            if (m_conflict)
                overwrite(theirs);
        });
        return;
    }
    m_editor->flushPendingEdits();
    stopTimers();
    startSaving(text(), true, theirs);
}

void DocumentSession::startSaving(const QString &text, bool overwrite, const std::optional<QByteArray> &replaced)
{
    m_editedSinceOpen = true;
    m_savingEdits = m_edits;
    m_saver.start({.file = m_file,
                   .hasTitleLine = m_showsFileNameTitle,
                   .text = text,
                   .knownText = m_known.text,
                   .encoding = m_known.encoding,
                   .overwrite = overwrite,
                   .replaced = replaced});
    start(m_silenceTimer, 3s);
    emit savingChanged();
}

void DocumentSession::saveEnded(const NoteSave &save, const NoteSave::Result &result)
{
    // What a save finds out counts for the file that it meant. If that was moved meanwhile, it is tried again there.
    const bool isElsewhere = save.file != m_file;
    m_silenceTimer.stop();
    m_isHeldUp = false;
    switch (result.outcome) {
    case NoteSave::Outcome::Written:
    case NoteSave::Outcome::AlreadyThere:
        if (!isElsewhere || !save.overwrite)
            written(save, result);
        break;
    case NoteSave::Outcome::ChangedElsewhere:
        if (!isElsewhere) {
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
    keepUnsaved();
    if (std::exchange(m_isAskedAgain, false) || isElsewhere)
        saveNow();
    if (m_saver.isRunning())
        return;
    emit savingChanged();
    const QPointer<DocumentSession> self(this);
    for (auto waiting = std::exchange(m_afterSaving, {}); !waiting.isEmpty();) {
        waiting.takeFirst()();
        if (!self)
            return; // it closed the note, which the others may still mean
        if (m_saver.isRunning()) {
            m_afterSaving = waiting + m_afterSaving; // it began the next save
            return;
        }
    }
}

void DocumentSession::written(const NoteSave &save, const NoteSave::Result &result)
{
    m_known.text = save.text;
    m_known.encoding = result.encoding;
    m_savedText = save.text;
    m_reference = result.reference;
    m_known.version.reset(); // somebody may have written it again already
    setLastModified(result.modified);
    setObstacle({}, false);
    setConflict({});
    if (m_edits == m_savingEdits) {
        m_unsaved.remove();
        setDirty(false);
    }
    if (result.outcome == NoteSave::Outcome::Written)
        emit saved();
    else if (!m_isDirty)
        emit broughtBack();
}

void DocumentSession::failed(const FileError &error)
{
    qWarning().noquote() << u"保存に失敗しました: "_s + m_file + u' ' + error.text();
    setObstacle(error, true);
    start(m_retryTimer, 5s);
}

void DocumentSession::fileMissing()
{
    const QString before = m_file;
    const bool wasKnown = m_conflict == Conflict::Missing;
    if (!wasKnown && onFileMissing && onFileMissing(*this) && m_file != before && QFileInfo::exists(m_file)) {
        m_isAskedAgain = true;
    } else {
        m_theirs.reset();
        setConflict(Conflict::Missing);
    }
}

void DocumentSession::nothingToSave()
{
    const bool wasDirty = m_isDirty;
    m_unsaved.remove();
    setDirty(false);
    setObstacle(m_saveFailed ? std::nullopt : m_obstacle, false);
    setConflict({});
    if (wasDirty) {
        m_liveTimer.stop();
        emit broughtBack();
    }
}

void DocumentSession::finishSaving()
{
    const QPointer<DocumentSession> self(this);
    while (self && m_saver.isRunning())
        m_saver.finish();
    if (self)
        m_unsaved.finish();
}

void DocumentSession::afterSaving(std::function<void()> then)
{
    if (m_saver.isRunning())
        m_afterSaving.append(std::move(then));
    else
        then();
}

void DocumentSession::cancelPendingSave()
{
    m_isAskedAgain = false;
    finishSaving();
    stopTimers();
    m_savedText = m_editor->markdownText();
    nothingToSave();
}

void DocumentSession::stopTimers()
{
    m_saveTimer.stop();
    m_retryTimer.stop();
}

void DocumentSession::keepUnsaved()
{
    if (m_conflict || m_saveFailed || m_isHeldUp)
        m_unsaved.keep(m_file, text());
}

bool DocumentSession::keepSafe()
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText())
        return true;
    m_unsaved.keep(m_file, text());
    return m_unsaved.finish();
}

bool DocumentSession::saveOrPreserve()
{
    saveNow();
    if (m_editor->awaitsFiles()) {
        m_editor->finishFiles();
        saveNow();
    }
    return preserveUnsaved();
}

bool DocumentSession::preserveUnsaved()
{
    finishSaving();
    if (!m_conflict && !m_saveFailed)
        return true;
    // Beside a note people find the text, and its links lead where they shall. But a folder that is gone, or whose disk is, isn't
    // made again for it, and where other files lie somebody may tidy up.
    const QString folder = folderOf(m_file);
    const bool mayLieThere = m_showsFileNameTitle && m_disk && FileVersion::diskOf(folder) == m_disk && QFileInfo(folder).isDir();
    if (mayLieThere && PreservedCopy::make(m_file, text().toUtf8(), folder)) {
        m_unsaved.remove();
        return true;
    }
    m_unsaved.keep(m_file, text());
    return m_unsaved.finish();
}

// Changes from outside.

bool DocumentSession::hasUnsavedText() const
{
    return m_isDirty || m_conflict || m_saveFailed || m_editor->isComposingText() || text() != m_savedText;
}

void DocumentSession::reloadIfChangedOnDisk()
{
    if (m_saver.isRunning()) {
        afterSaving([self = QPointer(this)] {
            if (self)
                self->reloadIfChangedOnDisk();
        });
        return;
    }
    const auto version = FileVersion::of(m_file);
    if (!version)
        return; // the next save's affair
    if (m_conflict) {
        // A drive or folder that was away for a while is no reason to ask anybody; and one version may follow another.
        if (m_conflict == Conflict::Missing)
            setConflict({});
        saveNow();
        return;
    }
    if (m_known.version && m_known.version->isStill(version))
        return;
    m_reference = FileReference::to(m_file);
    m_editor->flushPendingEdits();
    // The known version stays the old one: so the next save, or the next look, meets the change.
    if (hasUnsavedText())
        return;
    setObstacle(obstacleOf(m_file), false);
    if (const auto note = NoteFile::read(m_file))
        takeIn({note->text, note->modified, version, note->encoding});
}

void DocumentSession::syncWithDisk(const QString &diskText, std::optional<FileTime> modified)
{
    m_editor->flushPendingEdits();
    if (m_saver.isRunning() || hasUnsavedText())
        return;
    m_reference = FileReference::to(m_file);
    takeIn({diskText, modified ? modified : m_known.modified, {}, m_known.encoding});
}

QString DocumentSession::shown(const QString &diskText) const
{
    // What was saved here is no news: it stays as it was written, even where a note that is opened like that would get a title
    // line. Somebody may be in the middle of typing front matter.
    const bool isOwn = diskText == m_known.text && m_savedText == m_known.text;
    return isOwn ? diskText : shownText(diskText, m_file, m_showsFileNameTitle);
}

void DocumentSession::takeIn(const KnownFile &file)
{
    m_savedText = shown(file.text);
    m_known.text = file.text;
    m_known.version = file.version;
    m_known.encoding = file.encoding;
    setLastModified(file.modified);
    if (m_savedText == m_editor->markdownText())
        return;
    m_editor->replaceWholeText(m_savedText);
    m_outline.textReplaced();
    emit broughtBack();
}

void DocumentSession::resolveConflictUsingDisk()
{
    m_editor->flushPendingEdits(); // else it would turn up in the other text
    finishSaving();
    const auto version = FileVersion::of(m_file);
    const auto note = NoteFile::read(m_file);
    if (!note)
        return;
    m_reference = FileReference::to(m_file);
    replaceUndoably(*m_editor, shown(note->text));
    takeIn({note->text, note->modified, version, note->encoding});
    stopTimers();
    nothingToSave();
}

void DocumentSession::changeUnsaved(const Change &change, const Change &again)
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText())
        return;
    // The file was changed alike: when it is met again, it holds no news.
    m_known.text = change(m_known.text).value_or(m_known.text);
    m_savedText = change(m_savedText).value_or(m_savedText);
    changeText(change, again);
}

void DocumentSession::takeRewritten(const QString &diskText, FileTime modified, const Change &change)
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText()) {
        syncWithDisk(diskText, modified);
        return;
    }
    m_known.text = diskText;
    m_savedText = shownText(diskText, m_file, m_showsFileNameTitle);
    setLastModified(modified);
    changeText(change);
}

void DocumentSession::changeText(const Change &change, const Change &again)
{
    if (m_editor->isComposingText()) { // what is being composed would stay in the text, and come once more
        QTimer::singleShot(1s, this, [this, change, again] {
            changeText(change, again);
            saveNow(); // the text may have been saved without it
        });
        return;
    }
    if (const auto changed = change(m_editor->markdownText())) {
        ++m_edits;
        m_editor->replaceWholeText(*changed, again);
        m_outline.textReplaced();
        keepUnsaved();
    }
}

// Names and places.

void DocumentSession::titleFromFirstLineIfUntitled()
{
    if (m_showsFileNameTitle)
        m_title.takeFromFirstLine();
}

void DocumentSession::didMove(const QString &newFile)
{
    // The known version stays the old one: so the next look meets a text that came with the move.
    m_file = QDir::cleanPath(newFile);
    m_reference = FileReference::to(m_file);
    m_disk = FileVersion::diskOf(folderOf(m_file));
    keepUnsaved();
    const QString name = NotePaths::baseName(m_file);
    m_title.setNote(*m_editor, name);
    m_editor->setPlace(folderOf(m_file), m_showsFileNameTitle ? name : QString());
    emit fileChanged();
}

std::optional<QString> DocumentSession::movedFile(const QString &root) const
{
    if (!m_reference || QFileInfo::exists(m_file))
        return {};
    return m_reference->find(root);
}

void DocumentSession::follow(const QString &newFile)
{
    // A title that was just typed still gives the file its name, elsewhere too.
    const bool keepsFollowing = m_followsTitle && NotePaths::baseName(newFile) == NotePaths::baseName(m_file);
    didMove(newFile);
    if (m_conflict == Conflict::Missing)
        setConflict({});
    // Even the same text may be shown otherwise: a note without a title line gets one from its file's new name.
    if (!m_saver.isRunning() && !hasUnsavedText()) {
        const auto version = FileVersion::of(m_file);
        if (const auto note = NoteFile::read(m_file))
            takeIn({note->text, note->modified, version, note->encoding});
    }
    if (!keepsFollowing)
        adoptFollowing();
}

void DocumentSession::adoptFollowing()
{
    m_followsTitle = !FileNamer::desiredBaseName(text(), NotePaths::baseName(m_file));
}

// Published values.

void DocumentSession::setDirty(bool dirty)
{
    if (std::exchange(m_isDirty, dirty) != dirty)
        emit dirtyChanged();
}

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
