#include "core/workspace/Workspace.h"

#include "base/AskDrive.h"
#include "base/FileNames.h"
#include "base/FolderBounds.h"
#include "base/FolderMaking.h"
#include "base/InterfaceText.h"
#include "base/MountedDisks.h"
#include "base/PathCheck.h"
#include "base/Presence.h"
#include "base/AppSettings.h"
#include "base/Spelling.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/CloudConflicts.h"
#include "core/interchange/WelcomeNotes.h"
#include "core/notes/FoundMoves.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NotePaths.h"
#include "core/notes/OCRStore.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/FolderChanges.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/RecentFolders.h"
#include "core/workspace/SearchHit.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QTimer>

#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// An opened note is laid out and shown first.
constexpr std::chrono::milliseconds revealDelay{150};
/// With a drive that people wait for, before the program goes on without what it knows.
constexpr std::chrono::milliseconds patience{200};

/// The names of the note's pictures and PDFs in which some of the words can be read.
QSet<QString> picturesWith(const QStringList &terms, const NoteEditorHandle &note)
{
    return terms.isEmpty() ? QSet<QString>() : OCRStore::shared().texts().matchingNames(terms, AttachmentRef::names(note.displayedText()));
}

/// Where its disk was mounted, an empty folder may stand for it.
bool isWithoutItsDisk(const QString &folder)
{
    MountedDisks::enter(folder);
    return MountedDisks::isAway(folder);
}

/// Where all links of the path lead. Asks its drive.
QString truePath(const QString &path) { return PathCheck::resolved(path).value_or(path); }

/// The path by which the lists know a file of the folder, or the folder itself. A note may be a link that leads out of the folder.
std::optional<QString> listedIn(const QString &folder, const QString &trueFolder, const QString &file)
{
    if (folder.isEmpty())
        return {};
    const QFileInfo info(file);
    for (const QString &place : {truePath(info.path()) + u'/' + info.fileName(), truePath(file)}) {
        if (NotePaths::isWithin(place, trueFolder))
            return folder + place.sliced(trueFolder.size());
    }
    return {};
}

/// The folders with a role of their own that are links to somebody's other files and aren't used: what lies there isn't listed.
QStringList foreignFolders(const QString &root)
{
    QStringList folders;
    for (const QString &name : {u".vantu"_s, QString(SystemFolders::trash), QString(SystemFolders::archive), QString(SystemFolders::templates), AppSettings::attachmentsFolder.value()})
        folders.append(QDir::cleanPath(root + u'/' + name));
    folders += AttachmentFolders::all(root);
    folders.removeDuplicates();
    folders.removeIf([](const QString &folder) { return !FolderBounds::leadsOut(folder); });
    for (QString &folder : folders)
        folder = NotePaths::relative(folder, root);
    return folders;
}

/// Does the work after the delay, or as soon as nothing is in its way then.
void later(QObject *context, std::chrono::milliseconds delay, const std::function<bool()> &isInTheWay, const std::function<void()> &work)
{
    QTimer::singleShot(delay, context, [context, isInTheWay, work] { isInTheWay() ? later(context, 1s, isInTheWay, work) : work(); });
}

/// Where another program moved a folder that is gone, or one around it. `to` is empty when no list can show it any more.
FileMover::Moved findGone(const QString &folder, const std::optional<FileReference> &reference, const QString &root)
{
    const QString now = reference ? reference->find(root).value_or(QString()) : QString();
    if (now.isEmpty() || (u'/' + NotePaths::relative(now, root)).contains("/."_L1) || SystemFolders::isPutAway(now, root))
        return {folder, {}};
    return FoundMoves::widest({folder, now});
}

/// For the next start.
void storeDisks()
{
    const auto store = [](const Setting<QStringList> &setting, const QStringList &disks) {
        if (disks != setting.value())
            setting.set(disks);
    };
    store(AppSettings::disks, MountedDisks::remembered());
    store(AppSettings::vaults, MountedDisks::vaults(MountedDisks::Vaults::All));
}

} // namespace

Workspace::Workspace(WorkspaceQuestions &questions, QObject *parent)
    : QObject(parent)
    , m_questions(questions)
{
    MountedDisks::remember(AppSettings::disks.value(), AppSettings::vaults.value());
    connect(&m_pins, &Pins::changed, this, &Workspace::pinsChanged);
    m_latePins.setSingleShot(true);
    connect(&m_pins, &Pins::changed, this, [this] { m_latePins.start(LateVersions::patience); });
    connect(&m_latePins, &QTimer::timeout, this, &Workspace::followLatePins);
    connect(&m_list, &NoteList::searchApplied, this, &Workspace::markSearchHits);
    connect(&m_openNotes, &OpenNotes::activeChanged, this, &Workspace::markSearchHits);
    connect(&OCRStore::shared(), &OCRStore::progressed, this, &Workspace::markSearchHits);
    connect(&m_openNotes, &OpenNotes::noteMoved, this, [this](const QString &from, const QString &to) { follow({{from, to}}); });
    connect(&m_library, &NoteLibrary::foldersChanged, this, &Workspace::checkPlace);
    connect(&m_library, &NoteLibrary::movedElsewhere, this, [this](QList<FileMover::Moved> items, bool isByAnother) {
        m_openNotes.othersMoved(items);
        items.removeIf([this](const FileMover::Moved &item) { return SystemFolders::isPutAway(item.to, m_root); });
        if (!items.isEmpty() && isByAnother && !m_openNotes.links().isMoving())
            followOthers(items, Library::KnowsIt);
    });
    connect(&m_list, &NoteList::placeChanged, this, &Workspace::rememberPlace);
    connect(&m_openNotes, &OpenNotes::activeChanged, this, [this] { m_goneFolder.clear(); });
    connect(&m_library, &NoteLibrary::loadingChanged, this, [this] {
        if (m_library.isLoading())
            return;
        resumeLinks();
        m_fileOperations.resume();
        m_attachments.refresh(); // the notes come first
    });
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::attachmentsFolder.key)
            refresh(); // other folders hold notes now
    });
    m_openNotes.requests.openNote = [this](const QString &file, const QString &heading) { openAt(file, heading); };
    m_openNotes.requests.openWikiLink = [this](const QString &link) { openWikiLink(link); };
    m_openNotes.requests.showTag = [this](const QString &tag) { m_list.showTag(tag); };
}

Workspace::~Workspace() = default;

/// What was open when the program ended, as it is now.
struct Workspace::LastTime {
    bool isThere = false;
    std::optional<QString> note = {};

    static LastTime look(const QString &root, const QString &note)
    {
        for (bool isKnown = false; !isKnown;) {
            if (isWithoutItsDisk(root))
                return {};
            isKnown = isDriveAnswering(root) && presenceOf(root) != Presence::Unknown; // the system may remember it for a while
            if (!isKnown)
                std::this_thread::sleep_for(1s); // a failing drive is as good as a silent one
        }
        if (!QFileInfo::exists(root))
            return {};
        // It may have been about to get another name or place.
        const bool isElsewhere = !note.isEmpty() && !QFileInfo::exists(note);
        const QString place = isElsewhere ? MoveRecord::placesNow({note}, root).first() : note;
        const auto listed = place.isEmpty() ? std::nullopt : listedIn(root, truePath(root), place);
        const bool isNoteThere = listed && QFileInfo::exists(*listed);
        AttachmentFolders::chosen(root); // the main thread asks for it first of all: by then, the system knows the answer
        return {true, isNoteThere ? listed : std::nullopt};
    }
};

void Workspace::restore()
{
    const QString root = AppSettings::workspaceFolder.value();
    if (root.isEmpty())
        return;
    m_isRestoring = true;
    QString note = AppSettings::lastNote.value();
    if (!NotePaths::isWithin(note, root))
        note.clear(); // the drive of a folder that was left may be silent
    const auto look = [root, note] { return LastTime::look(root, note); };
    const auto settings = std::make_shared<std::optional<QJsonValue>>();
    const Answer read = askDrive([root] { return SharedSettings::read(root); }, this, [settings](const auto &file) { *settings = file; });
    const auto lookAgain = [this, root, look] {
        askDrive(look, this, [this, root](const LastTime &lastTime) {
            if (lastTime.isThere)
                takeUp(root, lastTime, {});
        });
    };
    const Answer found = askDrive(look, this, [this, root, read, settings, lookAgain](const LastTime &lastTime) {
        read.isThere(patience); // else those of last time hold for now: they hardly ever change, and people wait for their notes
        takeUp(root, lastTime, *settings);
        if (m_root.isEmpty()) { // its stick may be plugged in yet
            m_events = std::make_unique<FolderEvents>(root, QStringList());
            connect(m_events.get(), &FolderEvents::changed, this, lookAgain);
        }
    });
    if (!found.isThere(1s)) {
        QTimer::singleShot(5s, this, [this, root] {
            if (!m_isRestoring)
                return;
            m_missingRoot = root;
            m_isRootSilent = true;
            endRestoring();
        });
    }
}

void Workspace::takeUp(const QString &root, const LastTime &lastTime, const std::optional<QJsonValue> &settings)
{
    m_isRootSilent = false;
    if (!m_root.isEmpty())
        return; // the user has chosen another one meanwhile
    if (!lastTime.isThere)
        m_missingRoot = root;
    else
        enter(root, settings);
    if (lastTime.note)
        m_openNotes.open(*lastTime.note);
    endRestoring();
}

void Workspace::endRestoring()
{
    if (std::exchange(m_isRestoring, false))
        emit restored();
}

/// Whoever wants to write something down doesn't wait until the drive says whether the folder of last time is there: its notes are
/// known, and the new one is kept safe until it can be saved. False when no drive is waited for.
bool Workspace::enterUnseen()
{
    if (!m_isRestoring && !m_isRootSilent)
        return false;
    enter(AppSettings::workspaceFolder.value(), {});
    endRestoring();
    return true;
}

bool Workspace::openFolder(const QString &folder, bool force)
{
    const QString root = QDir::cleanPath(QFileInfo(folder).absoluteFilePath());
    bool isAway = false;
    if (QObject here; askDrive([root] { return isWithoutItsDisk(root); }, &here, [&isAway](bool answer) { isAway = answer; }).isThere(patience) && isAway) {
        m_questions.ask({.message = interfaceText(u"「%1」のディスクが見つかりません").arg(FileNames::fileName(root)),
                         .detail = interfaceText(u"ディスクを接続するか、暗号化されたフォルダのロックを解除してから、もう一度開いてください。"),
                         .buttons = {interfaceText(u"OK")}}, [](int) {});
        return false;
    }
    std::shared_ptr<void> silence = beforeLeaving && !m_root.isEmpty() ? beforeLeaving(root) : nullptr;
    const QStringList lost = saveOrPreserveAll();
    if (!lost.isEmpty() && !force) {
        silence.reset();
        m_openNotes.open(lost.first(), false);
        const QString consequence = u"このままフォルダを切り替えると、まだ保存していない内容が失われます。本文をコピーしてから切り替えてください。"_s;
        if (!m_questions.mayLose(lost, consequence, {u"切り替えずに残す"_s, u"保存せずに切り替える"_s}))
            return false;
    }
    const auto settings = std::make_shared<std::optional<QJsonValue>>();
    askDrive([root] { return SharedSettings::read(root); }, this, [settings](const auto &file) { *settings = file; }).isThere(patience);
    enter(root, *settings);
    endRestoring();
    return true;
}

/// The folder's own settings hold before anything of it is read, unless its drive is slow.
void Workspace::enter(const QString &root, const std::optional<QJsonValue> &settings)
{
    m_undoManager.removeAll(this);
    m_openNotes.closeAll();

    m_root.clear();
    m_goneFolder.clear();
    m_sharedSettings.load(root, settings);
    if (!settings)
        m_sharedSettings.reload();
    m_root = m_trueRoot = root;
    FolderBounds::enter(root);
    m_missingRoot.clear();
    m_isRootSilent = false;
    AppSettings::workspaceFolder.set(m_root);
    RecentFolders::remember(m_root);
    watch(); // before anything is read, so that no change is missed
    askDrive([root] { return truePath(root); }, m_events.get(), [this](const QString &path) { m_trueRoot = path; }).isThere();
    m_files.async([root = m_root] { CloudConflicts::settle(root); });
    m_pins.open(m_root);
    m_library.open(m_root);
    m_fileOperations.open(m_root);
    m_attachments.open(m_root);
    m_list.open(m_root);
    lookAround();
    emit rootChanged();
    emit recentFoldersChanged();
}

/// While they are away in another start, nobody takes the empty folders there for them.
void Workspace::rememberDisks()
{
    m_files.async([root = m_root] { return MountedDisks::update(root); }, m_events.get(), storeDisks);
}

/// For what nobody waits for when the folder is opened.
void Workspace::lookAround()
{
    rememberDisks();
    m_files.async([root = m_root] { return foreignFolders(root); }, m_events.get(), [this](const QStringList &names) {
        if (!names.isEmpty())
            m_questions.ask({.message = interfaceText(u"メモのフォルダの一部を使いません"),
                             .detail = u"「"_s + names.join(u"」と「"_s) + interfaceText(u"」がメモのフォルダの外へのリンクになっています。ほかのファイルを守るため、読み書きしません。"),
                             .buttons = {interfaceText(u"OK")}}, [](int) {});
    });
}

void Workspace::show(const QString &path, const QString &heading, const std::function<void(bool isHere)> &then)
{
    if ((m_isRestoring || m_isRootSilent) && NotePaths::isWithin(path, AppSettings::workspaceFolder.value())) {
        const auto showHere = [this, path, heading, then] { show(path, heading, then); };
        connect(this, &Workspace::rootChanged, this, showHere, Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection)); // after the note of last time
        return;
    }
    struct Place {
        bool isFolder = false;
        std::optional<QString> listed = {};
    };
    const auto look = [path, root = m_root, trueRoot = m_trueRoot] { return Place{QFileInfo(path).isDir(), listedIn(root, trueRoot, path)}; };
    askDrive(look, this, [this, path, heading, then, request = ++m_requests, root = m_root](const Place &place) {
        if (!place.isFolder && root != m_root)
            return show(path, heading, then); // it may belong to the folder that was opened meanwhile
        if (!place.listed && !m_next.folder.isEmpty() && NotePaths::isBelow(path, m_next.folder)) { // named with its folder
            m_next.then.append([this, path, heading, then] { show(path, heading, then); });
            return;
        }
        if (place.isFolder && place.listed && request > m_next.request)
            m_next = Next{.request = request}; // whoever wanted to leave stays after all
        if (place.isFolder && !place.listed)
            openWhenSaved(path, request);
        else if (place.isFolder && place.listed != m_root)
            m_list.setPlace(SidebarItem::folder(*place.listed));
        else if (!place.isFolder && place.listed)
            openToWrite(*place.listed, heading);
        then(place.isFolder || place.listed);
    }).isThere();
}

/// A slow drive saves the open notes, names them and lets their links follow while the window goes on; from a silent one, the program
/// starts anew in the other folder. Of several folders, the one that was asked for last is opened, however late its drive answers.
void Workspace::openWhenSaved(const QString &folder, int request, const std::function<void()> &then)
{
    if (request < m_next.request)
        return;
    m_next = {folder, request, {then}};
    const auto isNext = [this, request] { return request == m_next.request && !m_next.folder.isEmpty(); };
    m_openNotes.titleFromFirstLines();
    m_openNotes.saveAll();
    m_openNotes.settle([this, request] { openNext(request); });
    QTimer::singleShot(500ms, this, [this, isNext] {
        if (isNext() && showLeaving)
            m_next.sign = showLeaving();
    });
    // To be ready for the end of the program ends a word that is being composed.
    const auto isComposed = [this, isNext] { return isNext() && m_openNotes.active() && m_openNotes.active()->editor().isComposingText(); };
    later(this, 6s, isComposed, [this, isNext] {
        if (isNext() && beforeLeaving && !m_root.isEmpty())
            m_next.silence = beforeLeaving(m_next.folder);
    });
    // Links may take longer than anybody waits. But whoever writes on would lose what he types while the window stands still.
    later(this, 1min, [this, isNext] { return isNext() && m_openNotes.isBeingWritten(); }, [this, request] { openNext(request); });
}

void Workspace::openNext(int request)
{
    if (request != m_next.request || m_next.folder.isEmpty())
        return;
    Next next = std::exchange(m_next, Next{.request = request});
    next.sign.reset(); // there may be a question
    next.silence.reset(); // which nobody could answer if the program ended
    if (openFolder(next.folder))
        std::ranges::for_each(next.then, [](const auto &then) { then(); });
}

void Workspace::chooseFolder(bool seedWelcomeIfEmpty)
{
    if (const auto folder = m_questions.chooseFolder(interfaceText(u"メモを保存するフォルダを選んでください"), interfaceText(u"開く")))
        openChosenFolder(*folder, seedWelcomeIfEmpty);
}

void Workspace::openChosenFolder(const QString &folder, bool seedWelcomeIfEmpty)
{
    if (!seedWelcomeIfEmpty)
        return openWhenSaved(folder, ++m_requests);
    const auto seed = [folder, documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)] {
        return isWithoutItsDisk(folder) ? std::nullopt : WelcomeNotes::seed(folder, documents);
    };
    askDrive(seed, this, [this, folder, request = ++m_requests](const std::optional<QString> &welcome) {
        openWhenSaved(folder, request, [this, welcome] {
            if (welcome)
                m_openNotes.open(*welcome);
        });
    }).isThere(patience);
}

void Workspace::openDefaultFolder()
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + u"/Vantu"_s;
    askDrive([folder] { return makeFolders(folder) == 0; }, this, [this, folder](bool isMade) {
        if (isMade)
            openChosenFolder(folder, true);
        else
            m_questions.ask({.message = interfaceText(u"ワークスペースを作成できませんでした"), .detail = folder, .buttons = {interfaceText(u"OK")}}, [](int) {});
    }).isThere(patience);
}

QStringList Workspace::recentFolders() const { return RecentFolders::offered(m_root); }

void Workspace::clearRecentFolders()
{
    RecentFolders::clear();
    MountedDisks::forgetOthers(m_root);
    storeDisks();
    emit recentFoldersChanged();
}

void Workspace::watch()
{
    m_events = std::make_unique<FolderEvents>(m_root, QStringList{u".vantu"_s, u".pennet"_s, u".trash"_s});
    connect(m_events.get(), &FolderEvents::changed, this, &Workspace::handle);
}

void Workspace::handle(const QList<FolderEvents::Event> &events)
{
    const QStringList attachments = AttachmentFolders::withTrashed(m_root);
    m_files.async([events, attachments, root = m_root] { return FolderChanges::of(events, root, attachments); }, m_events.get(),
                  [this](const FolderChanges &changes) {
                      if (changes.rescan) {
                          rememberDisks(); // one may have come
                          becameActive(); // anything may have changed, settings too
                          return;
                      }
                      if (changes.pins)
                          reloadShared();
                      if (changes.settings)
                          m_sharedSettings.reload();
                      if (changes.attachments)
                          m_attachments.refresh();
                      m_lateVersions.look(changes.notes);
                      m_openNotes.followMovedFiles(changes.notes);
                      m_library.reread(changes.notes);
                      m_openNotes.reloadChanged(changes.notes);
                  });
}

void Workspace::keepSafe()
{
    m_fileOperations.keepSafe();
    keepSharedSafe();
}

void Workspace::keepSharedSafe()
{
    if (m_root.isEmpty())
        return;
    m_pins.keepSafe();
    m_list.keepOrdersSafe();
    m_sharedSettings.keepSafe();
}

QStringList Workspace::saveOrPreserveAll()
{
    m_imports.finish();
    m_fileOperations.finish();
    const QStringList lost = m_openNotes.saveOrPreserveAll();
    m_fileOperations.keepSafe(); // hardly ever is anything left
    m_sharedSettings.finish();
    m_files.wait(); // pins and the like
    keepSharedSafe();
    return lost;
}

void Workspace::moved(const QList<FileMover::Moved> &items, std::shared_ptr<MoveRecord> record, const QStringList &stayed)
{
    follow(items, stayed);
    m_openNotes.links().follow(items, std::move(record));
}

/// Another program has moved something. Open notes go there by themselves, once nothing is being saved.
void Workspace::followOthers(const QList<FileMover::Moved> &items, Library library)
{
    QStringList open;
    for (const DocumentSession *session : m_openNotes.all())
        open.append(session->file());
    follow(items, open, library);
    m_lateVersions.othersMoved(items);
}

void Workspace::follow(const QList<FileMover::Moved> &items, const QStringList &stayed, Library library)
{
    for (const auto &[from, to] : items) {
        m_openNotes.moved(from, to, stayed);
        m_goneFolder = NotePaths::moved(m_goneFolder, from, to); // the drive may have told of it first
    }
    m_list.moved(items);
    if (library == Library::IsTold)
        m_library.moved(items);
    m_pins.move(items); // after the notes, or they would be listed without their pins for a moment
    m_attachments.moved(items);
    m_fileOperations.moved(items);
    m_naming.moved(items);
    emit itemsMoved(items);
}

/// Pins may arrive before their notes. Mostly the other computer lets them follow itself, unless the program has ended there.
void Workspace::followLatePins()
{
    QList<FileMover::Moved> late;
    for (const QString &pin : m_pins.all()) {
        const QString note = m_root + u'/' + pin, place = m_library.note(note) ? QString() : m_lateVersions.place(note);
        if (!place.isEmpty() && !SystemFolders::isPutAway(place, m_root))
            late.append({note, place});
    }
    if (late.isEmpty())
        return;
    const auto look = [late]() mutable {
        late.removeIf([](const FileMover::Moved &pin) { return !FoundMoves::isGone(pin.from) || !FileNames::isTaken(pin.to); });
        return late;
    };
    m_files.async(look, m_events.get(), [this](QList<FileMover::Moved> late) {
        late.removeIf([this](const FileMover::Moved &pin) { return m_lateVersions.place(pin.from) != pin.to; }); // it has moved on meanwhile
        if (!late.isEmpty())
            m_pins.move(late);
    });
}

void Workspace::left(const QList<FileMover::Moved> &items, std::shared_ptr<MoveRecord> record)
{
    QStringList pinned = m_pins.within(items);
    m_list.left(items);
    for (const FileMover::Moved &item : items)
        m_openNotes.left(item.from, item.to);
    checkPlace();
    m_library.moved(items);
    const MovedPaths paths(items);
    for (const QString &note : QStringList(pinned))
        pinned.append(paths.now(note)); // an open one may have taken its pin along
    m_pins.set(pinned, false);
    m_attachments.moved(items);
    m_fileOperations.moved(items);
    m_openNotes.links().follow(items, std::move(record));
}

void Workspace::rememberPlace()
{
    m_goneFolder.clear();
    m_listedFolder.reset();
    const auto &place = m_list.place();
    if (!place || place->kind != SidebarItem::Kind::Folder)
        return;
    m_files.async([folder = place->value] { return FileReference::to(folder); }, this,
                  [this, place = *place](const std::optional<FileReference> &reference) {
        if (m_list.place() == place)
            m_listedFolder = reference;
    });
}

/// The listed folder can be gone without anybody here having moved it. Where another program did, the list goes with it. Of one
/// that was merged into another one or taken away, all notes are listed until it is back, and longer when somebody goes on to
/// another place or note meanwhile.
void Workspace::checkPlace()
{
    const auto &place = m_list.place();
    const QString folder = place && place->kind == SidebarItem::Kind::Folder ? place->value : m_goneFolder;
    if (folder.isEmpty())
        return;
    using Gone = std::optional<FileMover::Moved>;
    const auto look = [folder, reference = m_listedFolder, root = m_root, isInTree = FileNode::contains(m_library.folders(), folder)] {
        if (FoundMoves::isGone(folder))
            return Gone(findGone(folder, reference, root));
        // Many drives find one still whose name has got other capitals.
        const QString listed = isInTree ? folder : Spelling::listed(folder, root);
        return listed == folder ? Gone() : Gone({folder, listed});
    };
    m_files.async(look, m_events.get(), [this, folder](const Gone &gone) {
        if (!m_fileOperations.nameToCome(folder).isEmpty())
            return; // it is being renamed here
        const bool isListed = m_list.place() == SidebarItem::folder(folder);
        if (gone && isListed && !gone->to.isEmpty()) {
            followOthers({*gone});
        } else if (gone && isListed) {
            m_list.left({*gone});
            m_goneFolder = folder;
            if (const DocumentSession *const open = m_openNotes.active())
                m_list.selectNote(open->file()); // it may have been in there, and be saved again
        } else if (!gone && m_goneFolder == folder) {
            m_list.setPlace(SidebarItem::folder(folder));
        }
    });
}

void Workspace::reloadShared()
{
    m_files.async([root = m_root] { CloudConflicts::settle(root); });
    m_pins.reload();
    m_list.reloadOrders();
}

void Workspace::refresh()
{
    if (m_root.isEmpty())
        return;
    reloadShared();
    checkPlace(); // before open notes leave the list one by one
    m_lateVersions.lookAround();
    m_openNotes.followMovedFiles();
    m_openNotes.reloadChanged();
    m_library.refresh();
    if (m_library.isLoading())
        return;
    resumeLinks();
    m_attachments.refresh();
}

/// Hardly ever is anything left to do, and whoever looks after links has to lock the folder, which a slow drive takes its time for.
void Workspace::resumeLinks()
{
    const auto look = [root = m_root] {
        MoveRecord::findFormer(root);
        return MoveRecord::isAnyLeft(root);
    };
    m_files.async(look, m_events.get(), [this](bool isAny) {
        if (isAny)
            m_openNotes.links().resume();
    });
}

void Workspace::becameActive()
{
    if (m_root.isEmpty())
        return;
    m_sharedSettings.reload();
    refresh();
}

void Workspace::markSearchHits()
{
    const DocumentSession *session = m_openNotes.active();
    if (!session)
        return;
    const QStringList terms = SearchText::parse(m_list.searchText()).include;
    session->editor().setSearchTerms(terms, picturesWith(terms, session->editor()));
}

void Workspace::revealSearchHit()
{
    DocumentSession *const session = m_openNotes.active();
    const QStringList terms = SearchText::parse(m_list.searchText()).include;
    if (!session || terms.isEmpty())
        return;
    QTimer::singleShot(revealDelay, session, [session, terms, pictures = picturesWith(terms, session->editor())] {
        if (const auto hit = SearchHit::first(terms, session->editor().displayedText()))
            session->editor().flash(*hit);
        else
            session->editor().revealAttachment(pictures);
    });
}

void Workspace::togglePin(const QString &note) { setPinned({note}, !isPinned(note)); }

void Workspace::setPinned(const QStringList &notes, bool pinned)
{
    m_pins.set(notes, pinned);
    forgetFileCommands();
}

void Workspace::forgetFileCommands()
{
    if (!m_undoManager.isUndoing() && !m_undoManager.isRedoing())
        m_undoManager.removeAll(this);
}
