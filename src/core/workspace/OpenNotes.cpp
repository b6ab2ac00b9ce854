#include "core/workspace/OpenNotes.h"

#include "base/AppSettings.h"
#include "base/AskDrive.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "base/Presence.h"
#include "base/Spelling.h"
#include "base/TemporaryItem.h"
#include "base/Trim.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/AttachmentStore.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NearbyNote.h"
#include "core/workspace/NoteLibrary.h"
#include "core/workspace/NoteList.h"
#include "core/workspace/NoteNames.h"
#include "core/workspace/Pins.h"
#include "core/workspace/WorkspaceQuestions.h"

#include <QDir>
#include <QFileInfo>
#include <QTimer>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

constexpr std::size_t keptOpen = 10;

/// A drive may fail for a moment, and a full disk get room.
bool isForGood(const FileError &error)
{
    constexpr int reasons[] = {EACCES, EPERM, EROFS, ENOENT, ENOTDIR, ENAMETOOLONG};
    return std::ranges::find(reasons, error.code) != std::end(reasons);
}

/// Whether nobody has brought anything into a new note since it began with `firstText`.
bool isUntouched(const DocumentSession &session, const QString &firstText)
{
    const QString text = session.editor().displayedText();
    const QStringView written = Trim::blanksAndNewlines(text);
    return !session.editor().awaitsFiles() && (written.isEmpty() || written == u'#' || written == Trim::blanksAndNewlines(firstText));
}

} // namespace

OpenNotes::OpenNotes(const Surroundings &surroundings, QObject *parent)
    : QObject(parent)
    , m_around(surroundings)
    , m_links(surroundings.library, [this] { return all(); })
    , m_titles(surroundings.library, m_links)
{
    const auto tell = [this](const QString &message, const QString &detail) {
        m_around.questions.ask({.message = interfaceText(message), .detail = detail, .buttons = {interfaceText(u"OK")}}, [](int) {});
    };
    connect(&m_links, &LinkRewriter::follows, this, [this](const QList<FileMover::Moved> &moves) { m_written.follow(moves); });
    connect(&m_links, &LinkRewriter::waitsForOthers, this, [tell] {
        tell(u"ほかのプログラムがファイルを移動しています"_s, interfaceText(u"終わるのを待っています。しばらくしても終わらないときは、そのまま続けます。"));
    });
    connect(&m_links, &LinkRewriter::notesLeft, this, [this, tell](const QStringList &files) {
        constexpr qsizetype most = 10;
        QStringList names;
        for (const QString &file : files.first(std::min(files.size(), most)))
            names.append(u"「"_s + NotePaths::relative(file, m_around.library.root()) + u"」"_s);
        tell(u"リンクを更新できなかったメモがあります"_s, names.join(u"、"_s) + (files.size() > most ? u"…"_s : QString()));
    });
    connect(&m_links, &LinkRewriter::titleStayed, this, [this](DocumentSession &session) {
        session.setFollowsTitle(true); // the newer one names the file
        m_titles.follow(session, false);
    });
    connect(&m_titles, &TitleFollower::noteMoved, this, &OpenNotes::noteMoved);
    connect(&m_around.library, &NoteLibrary::notesChanged, this, &OpenNotes::pruneHistory);
    connect(&m_around.library, &NoteLibrary::notesChanged, this, &OpenNotes::followRespelt);
}

OpenNotes::~OpenNotes() = default;

QString OpenNotes::activeTitle() const { return m_title; }

QList<DocumentSession *> OpenNotes::all() const
{
    QList<DocumentSession *> sessions;
    for (const auto &session : m_sessions)
        sessions.append(session.get());
    return sessions;
}

QList<DocumentSession *> OpenNotes::within(const QStringList &places) const
{
    QList<DocumentSession *> sessions = all();
    sessions.removeIf([&places](const DocumentSession *session) { return std::ranges::none_of(places, [session](const QString &place) { return NotePaths::isWithin(session->file(), place); }); });
    return sessions;
}

OpenNotes::Sessions::iterator OpenNotes::find(const QString &path)
{
    return std::ranges::find_if(m_sessions, [&path](const auto &session) { return session->file() == path; });
}

// Opening and closing.

void OpenNotes::open(const QString &path, bool recordHistory)
{
    const QString file = QDir::cleanPath(path);
    if (m_around.list.isAboutFiles())
        m_around.list.setPlace(SidebarItem{}); // there nobody would see the note
    if (m_active && m_active->file() == file)
        return;
    std::unique_ptr<DocumentSession> session;
    if (const auto known = find(file); known != m_sessions.end()) {
        session = std::move(*known);
        m_sessions.erase(known);
        session->reloadIfChangedOnDisk();
    } else {
        if (!mayOpen || mayOpen(file))
            session = makeSession(file);
        if (!session) { // it may have been chosen in the list
            m_around.list.selectNote(m_active ? m_active->file() : QString());
            return;
        }
    }
    show(std::move(session), recordHistory);
}

void OpenNotes::show(std::unique_ptr<DocumentSession> session, bool recordHistory)
{
    DocumentSession *const opened = session.get();
    m_sessions.push_back(std::move(session));

    // The new note comes first: what is still to be done with the old one nobody waits for.
    DocumentSession *const previous = m_active;
    setActive(opened);
    if (previous)
        leave(*previous, recordHistory);
    pruneHistory();
    closeOldest();
}

std::unique_ptr<DocumentSession> OpenNotes::makeSession(const QString &path)
{
    auto session = DocumentSession::open(path, true, editorFactory);
    if (!session) {
        if (session.error().code == ENOENT)
            m_around.library.refresh(); // another computer may have moved it, which some drives don't tell
        m_around.questions.tell(u"ファイルを開けませんでした"_s, session.error());
        return nullptr;
    }
    prepare(**session);
    return *std::move(session);
}

void OpenNotes::prepare(DocumentSession &session)
{
    connectSession(session);
    fill(session.sources(), session);
    session.requests() = requests;
    session.setSearch({m_around.library.root(), [this, &session](const QString &file) { return follow(session, file); }});
    // Sync programs take a file away before they bring another version: what was known of it still holds.
    session.setCreation([this, &session, created = std::optional<FileTime>()]() mutable {
        if (const NoteSummary *const note = m_around.library.note(session.file()))
            created = std::min(created.value_or((*note)->created), (*note)->created);
        return created;
    });
    session.creationDate();
    session.setJoin([this, &session](const QString &here, const QString &theirs) { return m_written.joined(session.known().text, here, theirs); });
}

void OpenNotes::connectSession(DocumentSession &session)
{
    connect(&session, &DocumentSession::saved, this, [this, &session](const QString &replaced) {
        m_written.add(session.file(), session.known().text, replaced);
        saved(session);
    });
    connect(&session, &DocumentSession::liveChanged, this, [this, &session] {
        m_around.library.edited(session.file(), session.text());
        updateTitle();
    });
    connect(&session, &DocumentSession::broughtBack, this, [this, &session] {
        m_around.library.finishedEditing(session.file());
        m_around.library.reread({session.file()}, NoteIndexer::Reread::Always);
        updateTitle();
    });
    connect(&session, &DocumentSession::conflictChanged, this, &OpenNotes::unsavedProblemsChanged);
    connect(&session, &DocumentSession::saveFailedChanged, this, &OpenNotes::unsavedProblemsChanged);
    connect(&session, &DocumentSession::savingChanged, this, [this, &session, wasHeldUp = false]() mutable {
        if (std::exchange(wasHeldUp, session.isHeldUp()) != session.isHeldUp())
            emit unsavedProblemsChanged();
    });
    connect(&session, &DocumentSession::fileChanged, this, [this, &session] {
        if (session.hasUnsavedProblem())
            emit unsavedProblemsChanged();
    });
    connect(&session, &DocumentSession::titleCommitted, this, [this, &session] { saveAndName(session); });
    connect(&session, &DocumentSession::created, this, [this, &session](const QString &wanted) { created(session, wanted); });
    connect(&session, &DocumentSession::notCreated, &session, [this, &session](const FileError &error) { notCreated(session, error); }, Qt::QueuedConnection);
}

void OpenNotes::fill(EditorSources &sources, const DocumentSession &session)
{
    const NoteLibrary &library = m_around.library;
    sources.noteNames = [&library] { return NoteNames::forLinks(library.notes()); };
    sources.tagNames = [&library] { return NoteNames::tags(library.contents()); };
    sources.headings = [this, &session](const QString &link, QObject *context, const auto &then) {
        const NoteSummary *const note = NoteNames::target(link, m_around.library.notes(), session.file());
        if (!note)
            return then({});
        if (const auto open = find((*note)->path); open != m_sessions.end())
            return then(NoteNames::headings((*open)->text()));
        const auto read = [file = (*note)->path] {
            const auto note = NoteFile::read(file);
            return note ? NoteNames::headings(note->text) : QList<EditorSources::Heading>();
        };
        askDrive(read, context, then).isThere();
    };
    sources.attachments = [this, &session] { return EditorSources::Attachments{attachments(session.file()), session.file()}; };
    sources.brought = [&library, &session](const QStringList &texts, const QString &fromNote) {
        return MovedLinks::broughtAtOnce(library.root(), library.notes(), texts, fromNote, session.file());
    };
}

AttachmentStore OpenNotes::attachments(const QString &note) const
{
    const QString &root = m_around.library.root();
    return note.startsWith(root + u'/') ? AttachmentStore::of(root, note) : AttachmentStore(QFileInfo(note).path() + u"/_Attachments"_s);
}

void OpenNotes::setActive(DocumentSession *session)
{
    if (session == m_active)
        return;
    m_active = session;
    if (session) {
        AppSettings::lastNote.set(session->file());
        m_around.list.selectNote(session->file());
    }
    emit activeChanged();
    updateTitle();
}

void OpenNotes::updateTitle()
{
    const QString title = m_active ? FileNamer::displayTitle(m_active->text(), NotePaths::baseName(m_active->file())) : QString();
    if (std::exchange(m_title, title) != title)
        emit activeTitleChanged();
}

void OpenNotes::leave(DocumentSession &session, bool recordHistory)
{
    if (discardIfUntouched(session))
        return;
    if (recordHistory)
        m_history.left(session.file());
    if (session.editedSinceOpen()) // what somebody only reads stays as it is
        session.titleFromFirstLineIfUntitled();
    saveAndName(session);
}

void OpenNotes::closeOldest()
{
    if (m_isClosingOldest || m_sessions.size() <= keptOpen)
        return;
    // One that files are being copied into stays until it has their links, and any other until its text is in its file, and that has
    // its name: whoever opened it again would see the old one.
    const auto oldest = [this]() -> DocumentSession * {
        const auto canGo = [this](const auto &session) {
            return session.get() != m_active && !session->isNew() && !session->hasUnsavedProblem() && !m_titles.isPutOff(*session)
                && !session->editor().awaitsFiles();
        };
        const auto found = std::ranges::find_if(m_sessions, canGo);
        return found == m_sessions.end() ? nullptr : found->get();
    };
    DocumentSession *const closed = oldest();
    if (!closed)
        return;
    m_isClosingOldest = true;
    const auto saved = [this, oldest, closed = QPointer(closed)] {
        m_isClosingOldest = false;
        if (closed && m_sessions.size() > keptOpen && oldest() == closed && !closed->isDirty())
            close(*closed);
        closeOldest();
    };
    // Its file gets its name before it goes, also when something else is being moved just now.
    m_titles.follow(*closed, true);
    m_links.whenReady([this, known = QPointer(closed), saved](const auto &) { known ? save({known->file()}, saved) : saved(); });
}

void OpenNotes::close(DocumentSession &session)
{
    if (&session == m_active)
        setActive(nullptr);
    m_around.library.finishedEditing(session.file());
    if (session.isDirty() || session.hasUnsavedProblem())
        m_around.library.reread({session.file()}, NoteIndexer::Reread::Always); // the lists show what was typed
    if (m_around.library.isNoteComing(session.file()))
        m_around.library.noteIsNotComing(session.file());
    const bool hadProblem = session.hasUnsavedProblem();
    std::erase_if(m_sessions, [&session](const auto &open) { return open.get() == &session; });
    if (hadProblem)
        emit unsavedProblemsChanged();
}

DocumentSession &OpenNotes::create(const QString &path, const QString &text)
{
    if (m_around.list.isAboutFiles())
        m_around.list.setPlace(SidebarItem{}); // there nobody would see the note
    QString file = path;
    // Of others the drive tells when the file is made.
    for (int number = 2; m_around.library.note(file) || find(file) != m_sessions.end(); ++number)
        file = FileNames::numbered(path, number);
    if (m_active && m_active->isDirty())
        m_active->saveNow(FileTime::now()); // what was written before the new note is older, so that lists by date don't change again
    auto session = DocumentSession::create(file, text, editorFactory);
    prepare(*session);
    DocumentSession &created = *session;
    created.setNearby(noteNear(file, m_around.library.notes()));
    m_around.library.noteIsComing(file, text);
    show(std::move(session), true);
    return created;
}

void OpenNotes::createEmpty(const QString &path, const QString &text)
{
    DocumentSession &session = create(path, text);
    m_untouched = &session;
    m_untouchedText = text;
    session.editor().placeCaretAt(text.lastIndexOf("# "_L1) + 2); // in the title, which front matter may precede
}

/// `wanted` is another note when the file got another name.
void OpenNotes::created(DocumentSession &session, const QString &wanted)
{
    m_written.begin(session.file(), session.known().text);
    if (session.file() != wanted) {
        m_around.library.finishedEditing(wanted);
        m_around.library.noteIsNotComing(wanted, NoteIndexer::Reread::Always);
        m_around.library.noteIsComing(session.file(), session.text());
        if (&session == m_active) {
            AppSettings::lastNote.set(session.file());
            m_around.list.selectNote(session.file());
        }
    }
    m_around.library.reread({session.file()});
}

void OpenNotes::notCreated(DocumentSession &session, const FileError &error)
{
    // Its folder may just be made, or get another name or place.
    const QString folder = FileNames::folderOf(session.file());
    const bool isFolderUnsettled = m_links.isMoving() || m_around.library.isFolderComing(folder) || FileNames::folderOf(error.file) != folder;
    if (!isForGood(error) || (error.code == ENOENT && isFolderUnsettled))
        return; // the next attempt may make it; the status bar says so
    const NoteEditorHandle &editor = session.editor();
    // What was brought into it already is kept, and tried again.
    if (!session.isDirty() && !editor.isComposingText() && !editor.awaitsFiles()) {
        if (m_active == &session) {
            setActive(nullptr); // and no other note: people may be typing already, without looking
            m_around.list.selectNote({});
        }
        session.cancelPendingSave();
        close(session);
    }
    m_around.questions.tell(u"メモを作成できませんでした"_s, error);
}

bool OpenNotes::discardIfUntouched(DocumentSession &session)
{
    if (m_untouched != &session)
        return false;
    m_untouched = nullptr;
    if (!isUntouched(session, m_untouchedText))
        return false;

    if (m_active == &session)
        setActive(nullptr);
    if (m_around.list.selectedNote() == session.file())
        m_around.list.selectNote({});
    session.afterWork([this, &session, known = QPointer(&session), firstText = m_untouchedText] { // its file may still have to be made
        if (!known || !isUntouched(session, firstText))
            return; // somebody went back to it, and wrote
        if (&session == m_active) {
            m_untouched = &session;
            m_untouchedText = firstText;
            return;
        }
        const QString file = session.file();
        m_around.pins.move({{file, {}}}); // the next new note may get its name
        m_history.remove(file);
        // Should somebody else have written into it, it stays.
        m_around.files.async([file, text = session.known().text.toUtf8()] { TemporaryItem::removeOnly(file, text); }, this,
                             [this, file] { m_around.library.reread({file}); });
        session.cancelPendingSave();
        close(session);
    });
    return true;
}

// The way back and forward.

void OpenNotes::pruneHistory()
{
    m_history.prune([this](const QString &note) { return isThere(note); });
}

/// The library knows nearly all notes. For others a slow drive takes its time: then they go later.
bool OpenNotes::isThere(const QString &note)
{
    const auto open = find(note);
    if (m_around.library.note(note) || (open != m_sessions.end() && (*open)->isNew()))
        return true;
    struct Look {
        bool isThere = true, isLate = false;
    };
    const auto look = std::make_shared<Look>();
    look->isLate = !askDrive([note] { return presenceOf(note) != Presence::Missing; }, this, [this, look, note](bool exists) {
        look->isThere = exists;
        if (!exists && look->isLate) {
            m_history.remove(note);
            pruneHistory();
        }
    }).isThere();
    return look->isThere;
}

void OpenNotes::step(QString (NoteHistory::*step)(const QString &))
{
    pruneHistory(); // others may have deleted it since
    const QString note = (m_history.*step)(m_active ? m_active->file() : QString());
    pruneHistory();
    if (!note.isEmpty())
        open(note, false);
}

void OpenNotes::goBack() { step(&NoteHistory::back); }
void OpenNotes::goForward() { step(&NoteHistory::forward); }

void OpenNotes::openFromQuickOpen(const QString &path)
{
    NoteList &list = m_around.list;
    if (!list.displayed().rows.contains(path)) {
        list.clearSearch();
        list.setPlace(SidebarItem{});
    }
    list.selectNote(path);
    open(path);
    if (!m_active || m_active->file() != path)
        return; // what people type next isn't meant for the one that was open before
    const auto focus = [this] {
        if (m_active)
            m_active->editor().focusEditor();
    };
    focus(); // the next keys may wait already
    QTimer::singleShot(0, this, focus); // the panel gives it back to other things when it closes
}

// Changes of places.

void OpenNotes::moved(const QString &from, const QString &to, const QStringList &stayed)
{
    for (DocumentSession *session : within({from})) {
        if (stayed.contains(session->file()))
            continue;
        const QString before = session->file();
        session->follow(NotePaths::moved(before, from, to));
        closeSecond(session->file());
        if (session->followsTitle() && NotePaths::baseName(session->file()) == NotePaths::baseName(before))
            saveAndName(*session); // nobody types its title any more
    }
    m_history.move(from, to);
    if (m_active)
        AppSettings::lastNote.set(m_active->file());
    updateTitle();
}

void OpenNotes::left(const QString &from, const QString &to)
{
    m_history.remove(from);
    for (DocumentSession *session : within({from})) {
        if (!session->editor().awaitsFiles())
            continue;
        if (to.isEmpty())
            close(*session);
        else
            session->follow(NotePaths::moved(session->file(), from, to));
    }
    close(from);
}

void OpenNotes::hide(const DocumentSession &session)
{
    if (&session != m_active)
        return;
    setActive(nullptr);
    m_around.list.selectNote({});
}

// Changes by other programs.

void OpenNotes::followMovedFiles()
{
    // What is just being saved counts as unsaved until that has ended.
    for (DocumentSession *session : all())
        session->afterWork([this, session] { followMovedFile(*session); });
}

/// Another computer can give a note or its folder a name that differs in capitals only. Many drives find it by the old one still, but
/// lists have the new one: there, it would be opened as a second note.
void OpenNotes::followRespelt()
{
    QSet<QString> unlisted;
    for (DocumentSession *session : all()) {
        if (session->isNew() || m_around.library.isLoading() || m_around.library.note(session->file()))
            continue;
        unlisted.insert(session->file());
        if (!m_unlisted.contains(session->file()))
            session->afterWork([this, session] { followMovedFile(*session); });
    }
    m_unlisted = unlisted;
}

/// A new file may be the one that an open note has been missing for a while.
void OpenNotes::followMovedFiles(const QSet<QString> &files)
{
    if (std::ranges::any_of(files, [this](const QString &file) { return find(file) == m_sessions.end() && !m_around.library.note(file); }))
        return followMovedFiles();
    for (DocumentSession *session : all()) {
        if (files.contains(session->file()) || files.contains(CloudConflicts::noteOf(session->file()).value_or(QString())))
            session->afterWork([this, session] { followMovedFile(*session); });
    }
}

void OpenNotes::othersMoved(const QList<FileMover::Moved> &items)
{
    const MovedPaths paths(items);
    for (DocumentSession *session : all()) {
        const QString file = session->file(), place = paths.now(file);
        if (place == file)
            continue;
        session->afterWork([this, session, file, place] { // by then, what this program moves itself has gone there
            if (session->file() == file)
                followMovedFile(*session, place);
        });
    }
}

void OpenNotes::followMovedFile(DocumentSession &session, const QString &place)
{
    if (session.isNew())
        return;
    // Of a note that is listed, the folders surely have this spelling.
    const bool isListed = m_around.library.note(session.file());
    const auto search = [lost = session.lost(), isListed, root = m_around.library.root(), place] {
        const QString &file = lost.file;
        if (presenceOf(file) != Presence::Missing) {
            const QString listed = isListed ? file : Spelling::listed(file, root);
            return listed == file ? std::nullopt : std::optional(listed);
        }
        auto found = lost.find(root);
        if (!found && presenceOf(place) == Presence::There)
            found = place;
        return presenceOf(file) != Presence::Missing ? std::nullopt : found; // it may have been about to be written anew
    };
    m_around.files.async(search, &session, [this, &session, before = session.file()](const std::optional<QString> &file) {
        if (file && session.file() == before && follow(session, *file) && session.isDirty())
            session.saveNow();
    });
}

/// Goes on with a file that somebody else moved, unless it is none that a workspace shows.
bool OpenNotes::follow(DocumentSession &session, const QString &newFile)
{
    const QString relative = u'/' + NotePaths::relative(newFile, m_around.library.root());
    const bool isHidden = relative.contains("/."_L1) && !SystemFolders::contains(SystemFolders::trash, QStringView(relative).sliced(1));
    if (!NotePaths::isNote(newFile) || isHidden)
        return false;
    const QString before = session.file();
    session.follow(newFile);
    closeSecond(newFile);
    emit noteMoved(before, newFile);
    return true;
}

void OpenNotes::reloadChanged()
{
    // Most files haven't changed, and nobody should wait for a slow disk to say so.
    for (const auto &session : m_sessions) {
        const auto isUnchanged = [file = session->file(), known = session->known().version] {
            return known && !FileVersion::mayBeOld(file) && known->isStill(FileVersion::of(file));
        };
        m_around.files.async(isUnchanged, session.get(), [session = session.get()](bool isUnchanged) {
            if (session->conflict() || !isUnchanged)
                session->reloadIfChangedOnDisk();
        });
    }
}

void OpenNotes::reloadChanged(const QSet<QString> &files)
{
    for (const auto &session : m_sessions) {
        if (files.contains(session->file()))
            session->reloadIfChangedOnDisk();
    }
}
