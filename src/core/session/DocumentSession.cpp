#include "core/session/DocumentSession.h"

#include "base/FileContents.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/session/TitleInText.h"

#include <QDir>
#include <QFileInfo>
#include <QPointer>

#include <cerrno>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

QString folderOf(const QString &file) { return QFileInfo(file).path(); }

void start(QTimer &timer, std::chrono::milliseconds delay)
{
    timer.setSingleShot(true);
    timer.start(delay);
}

/// Why a note can't be opened.
FileError readingError(const QString &path)
{
    const FileDescriptor file = FileContents::open(path);
    return {file ? FileError::NotText : errno, path};
}

} // namespace

FileResult<std::unique_ptr<DocumentSession>> DocumentSession::open(const QString &file, bool showsFileNameTitle,
                                                                   const NoteEditorFactory &factory)
{
    const QString path = QDir::cleanPath(file);
    const auto version = FileVersion::of(path);
    const auto note = NoteFile::read(path);
    if (!note)
        return readingError(path);
    return std::unique_ptr<DocumentSession>(new DocumentSession(path, showsFileNameTitle, *note, version, factory));
}

DocumentSession::DocumentSession(const QString &file, bool showsFileNameTitle, const NoteFile &note,
                                 const std::optional<FileVersion> &version, const NoteEditorFactory &factory)
    : m_file(file)
    , m_showsFileNameTitle(showsFileNameTitle)
    , m_factory(factory)
    , m_outline(showsFileNameTitle)
    , m_known{note.text, note.modified, version}
    , m_savedText(shownText(note.text, file, showsFileNameTitle))
    , m_reference(FileReference::to(file))
{
    makeEditor(m_savedText);
    adoptFollowing();

    connect(&m_saveTimer, &QTimer::timeout, this, [this] { saveNow(); });
    connect(&m_retryTimer, &QTimer::timeout, this, [this] { saveNow(); });
    connect(&m_liveTimer, &QTimer::timeout, this, &DocumentSession::liveChanged);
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
    if (!m_liveTimer.isActive())
        start(m_liveTimer, 100ms);
    // Who types without a pause is saved too.
    if (!m_saveTimer.isActive())
        m_latestSave = QDeadlineTimer(5s);
    start(m_saveTimer, std::min<std::chrono::milliseconds>(1s, std::chrono::milliseconds(m_latestSave.remainingTime())));
    m_outline.textChanged();
}

// Saving.

void DocumentSession::saveNow(bool overwrite)
{
    m_editor->flushPendingEdits();
    stopTimers();
    if (m_saver.isRunning()) {
        m_isAskedAgain = true;
        // What that save meets, nobody has seen yet: it can't be meant by `overwrite`. But a file that is gone can be.
        m_bringsBack |= overwrite && m_conflict == Conflict::Missing;
        return;
    }
    const QString text = this->text();
    // Somebody who overwrites means the file, whatever was saved here before; and a save that broke off may have damaged it.
    if (!overwrite && !m_saveFailed && text == m_savedText) {
        nothingToSave();
        return;
    }
    m_editedSinceOpen = true;
    m_savingEdits = m_edits;
    m_saver.start({.file = m_file,
                   .hasTitleLine = m_showsFileNameTitle,
                   .text = text,
                   .knownText = m_known.text,
                   .overwrite = overwrite,
                   .replaced = overwrite && m_conflict != Conflict::Missing ? FileContents::read(m_file) : std::nullopt,
                   .copy = m_copy,
                   .isKnownMissing = m_conflict == Conflict::Missing,
                   .hasFailed = m_saveFailed});
    emit savingChanged();
}

void DocumentSession::saveEnded(const NoteSave &save, const NoteSave::Result &result)
{
    // What a save finds out counts for the file that it meant. If that was moved meanwhile, it is tried again there.
    const bool isElsewhere = save.file != m_file;
    m_copy = result.copy;
    m_copy.follow(m_file);
    switch (result.outcome) {
    case NoteSave::Outcome::Written:
    case NoteSave::Outcome::AlreadyThere:
        if (!isElsewhere || !save.overwrite)
            written(save, result);
        break;
    case NoteSave::Outcome::ChangedElsewhere:
        if (!isElsewhere)
            setConflict(Conflict::ChangedElsewhere);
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
    const bool bringsBack = std::exchange(m_bringsBack, false) && m_conflict == Conflict::Missing;
    if (std::exchange(m_isAskedAgain, false) || isElsewhere)
        saveNow(bringsBack);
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
    m_savedText = save.text;
    m_reference = FileReference::to(m_file);
    m_known.version.reset(); // somebody may have written it again already
    setLastModified(result.modified);
    setSaveFailed(false);
    setConflict({});
    if (m_edits == m_savingEdits)
        setDirty(false);
    if (result.outcome == NoteSave::Outcome::Written)
        emit saved();
    else if (!m_isDirty)
        emit broughtBack();
}

void DocumentSession::failed(const FileError &error)
{
    qWarning().noquote() << u"保存に失敗しました: "_s + m_file + u' ' + error.text();
    setSaveFailed(true);
    start(m_retryTimer, 5s);
}

void DocumentSession::fileMissing()
{
    const QString before = m_file;
    const bool wasKnown = m_conflict == Conflict::Missing;
    if (!wasKnown && onFileMissing && onFileMissing(*this) && m_file != before && QFileInfo::exists(m_file)) {
        m_isAskedAgain = true;
    } else {
        setConflict(Conflict::Missing);
        m_isAskedAgain |= !wasKnown; // for the copy
    }
}

void DocumentSession::nothingToSave()
{
    const bool wasDirty = m_isDirty;
    m_copy.remove();
    setDirty(false);
    setSaveFailed(false);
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
    m_copy = {}; // nobody has decided that what another program's version lacks may go
    nothingToSave();
}

void DocumentSession::stopTimers()
{
    m_saveTimer.stop();
    m_retryTimer.stop();
}

bool DocumentSession::saveOrPreserve()
{
    saveNow();
    return preserveUnsaved();
}

bool DocumentSession::preserveUnsaved(PreservedCopy::Place place)
{
    finishSaving();
    return (!m_conflict && !m_saveFailed) || m_copy.keep(m_file, text(), place);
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
    if (m_conflict == Conflict::Missing) {
        // A drive or folder that was away for a while is no reason to ask anybody.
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
    if (const auto note = NoteFile::read(m_file))
        takeIn({note->text, note->modified, version});
}

void DocumentSession::syncWithDisk(const QString &diskText, std::optional<FileTime> modified)
{
    m_editor->flushPendingEdits();
    if (m_saver.isRunning() || hasUnsavedText())
        return;
    m_reference = FileReference::to(m_file);
    takeIn({diskText, modified ? modified : m_known.modified, {}});
}

void DocumentSession::takeIn(const KnownFile &file)
{
    m_known.text = file.text;
    m_known.version = file.version;
    m_savedText = shownText(file.text, m_file, m_showsFileNameTitle);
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
    stopTimers();
    m_reference = FileReference::to(m_file);
    takeIn({note->text, note->modified, version});
    nothingToSave();
}

void DocumentSession::changeUnsaved(const Change &change)
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText())
        return;
    // The file was changed alike: when it is met again, it holds no news.
    m_known.text = change(m_known.text).value_or(m_known.text);
    m_savedText = change(m_savedText).value_or(m_savedText);
    changeText(change);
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

void DocumentSession::changeText(const Change &change)
{
    if (m_editor->isComposingText()) { // what is being composed would stay in the text, and come once more
        QTimer::singleShot(1s, this, [this, change] {
            changeText(change);
            saveNow(); // the text may have been saved without it
        });
        return;
    }
    if (const auto changed = change(m_editor->markdownText())) {
        ++m_edits;
        m_editor->replaceWholeText(*changed);
        m_outline.textReplaced();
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
    m_copy.follow(m_file);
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
    didMove(newFile);
    if (m_conflict == Conflict::Missing)
        setConflict({});
    // Even the same text may be shown otherwise: a note without a title line gets one from its file's new name.
    if (!m_saver.isRunning() && !hasUnsavedText()) {
        const auto version = FileVersion::of(m_file);
        if (const auto note = NoteFile::read(m_file))
            takeIn({note->text, note->modified, version});
    }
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

void DocumentSession::setSaveFailed(bool failed)
{
    if (std::exchange(m_saveFailed, failed) != failed)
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
