#include "core/workspace/RescuedTexts.h"

#include "base/AppFolders.h"
#include "base/AppSettings.h"
#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/FolderMaking.h"
#include "base/InterfaceText.h"
#include "base/MountedDisks.h"
#include "base/PortableName.h"
#include "base/RescueCopy.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/session/PreservedCopy.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/NearbyNote.h"
#include "core/workspace/SecondVersion.h"
#include "core/workspace/Workspace.h"

#include <QDir>
#include <QFileInfo>
#include <QSocketNotifier>
#include <QStandardPaths>

#include <algorithm>
#include <cerrno>
#include <fcntl.h>

using namespace Qt::StringLiterals;

namespace {

/// A new note that never got its file gets it now, with the name that its title asks for. Its folder may be as new.
FileResult<QString> makeNote(const RescueCopy::Left &left, const QString &text)
{
    const QString untitled = NotePaths::baseName(left.file);
    const QString name = FileNamer::desiredBaseName(text, untitled).value_or(untitled);
    if (const int error = makeFolders(FileNames::folderOf(left.file)))
        return FileError{error, left.file};
    const auto created = withPortableName(FileNames::folderOf(left.file) + u'/' + name + u".md"_s,
                                          [&left](const QString &file) { return FileWriter::create(file, left.text, NameTaken::Number); });
    return created ? FileResult<QString>(created->file) : created.error();
}

/// What the note shall say now, if this is what somebody else has made of it since. Nothing when he has worded the same otherwise, or nobody
/// may write over the file.
std::optional<QString> withOthers(const RescueCopy::Left &left, const QString &text, const QString &theirs)
{
    if (left.mayReplace(theirs))
        return text;
    const bool isSameNote = !left.replaced.isEmpty() && !left.mayReplace({}) && NotePaths::isNote(left.file); // a new one may have the name of another
    return isSameNote ? SecondVersion::guessed(left.file, theirs, text) : std::nullopt;
}

/// Into the file itself, unless somebody else has changed it since so that both can't be joined: then the error is `ChangedSince`. Answers
/// where that lies.
FileResult<QString> putBack(const RescueCopy::Left &left, const QString &root)
{
    const auto contents = FileContents::read(left.file);
    const int error = contents ? 0 : errno;
    if (contents == left.text)
        return left.file; // a save may have ended just before the program did
    if (contents && left.isTorn(*contents)) { // and another one in the middle
        const auto written = FileWriter::write(left.file, left.text, {}, contents);
        return written ? FileResult<QString>(left.file) : written.error();
    }
    const auto text = NoteEncoding::decode(left.text);
    if (text && error == ENOENT && left.mayReplace({}) && !root.isEmpty() && NotePaths::isWithin(left.file, root)) // of others, the disk may be away
        return makeNote(left, *text);
    const auto there = contents ? NoteEncoding::read(*contents) : std::nullopt;
    if (there && there->text == text)
        return left.file;
    const auto all = text && there && !there->encoding.isGuess ? withOthers(left, *text, there->text) : std::nullopt;
    if (!all)
        return FileError{isDriveFailing(error) ? error : FileError::ChangedSince, left.file};
    const auto written = FileWriter::write(left.file, there->encoding.encode(*all, *contents), {}, contents);
    return written ? FileResult<QString>(left.file) : written.error();
}

/// Once its folder is open, the text can go where it belongs: the disk isn't there yet, or a note of another folder has yet to be made.
bool isAwaited(const RescueCopy::Left &left, const Workspace &workspace)
{
    const auto isIn = [&left](const QString &folder) { return !folder.isEmpty() && NotePaths::isWithin(left.file, folder); };
    const bool isNewElsewhere = left.mayReplace({}) && !isIn(workspace.root());
    return isIn(workspace.missingRoot()) || (isNewElsewhere && std::ranges::any_of(AppSettings::recentFolders.value(), isIn));
}

/// A new note that was begun since, and has yet to get its file, may have the name that the text's own one had until then.
bool isNameOfNewNote(const OpenNotes &notes, const QString &file)
{
    return std::ranges::any_of(notes.all(), [&file](const DocumentSession *session) { return session->isNew() && session->file() == file; });
}

/// The open note goes on where it ended. False when it isn't open, or somebody has written since.
bool resume(const OpenNotes &notes, RescueCopy::Left &left)
{
    const QList<DocumentSession *> open = notes.all();
    const auto found = std::ranges::find(open, left.file, &DocumentSession::file);
    if (found == open.end() || (*found)->isNew())
        return false;
    DocumentSession &session = **found;
    const auto text = NoteEncoding::decode(left.text);
    const KnownFile &known = session.known();
    const auto all = text && !known.encoding.isGuess ? withOthers(left, *text, known.text) : std::nullopt;
    if (!all || session.editedSinceOpen() || session.conflict() || session.editor().isComposingText()) {
        left.replaced.clear(); // its file belongs to the session
        if (session.editedSinceOpen())
            left.overwritten.reset();
        return false;
    }
    session.resume(*all);
    if (session.keepSafe())
        left.copy.remove(); // it has its own now
    session.saveNow();
    return true;
}

/// Where the note was or should have been, if its folder is still there, or else in a place that nobody tidies up. Words of an
/// encrypted disk stay on it.
QStringList foldersFor(const RescueCopy::Left &left, const QString &root)
{
    const QFileInfo folder(FileNames::folderOf(left.file));
    QStringList folders{left.disk};
    if (left.disk.isEmpty()) {
        const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
        makeFolders(documents);
        folders = {documents, QDir::homePath()};
    }
    if ((!left.disk.isEmpty() || (!root.isEmpty() && NotePaths::isWithin(left.file, root))) && folder.isDir())
        folders.prepend(folder.filePath());
    return folders;
}

struct Found {
    std::vector<RescueCopy::Left> texts = {};
    QHash<QString, QString> former = {}; ///< the files that they were kept for, by the places where these lie now
    QStringList waiting = {}; ///< for each text whose disk is away: whose it is, and where that disk was
};

/// From now on by the name that its title asks for.
void rename(RescueCopy::Left &left, QHash<QString, QString> &former)
{
    const QString old = left.file, untitled = NotePaths::baseName(old);
    const QString title = FileNamer::desiredBaseName(NoteEncoding::decode(left.text).value_or(QString()), untitled).value_or(untitled);
    left.file = FileNames::folderOf(old) + u'/' + title + u".md"_s;
    former.insert(left.file, former.value(old));
    left.copy.keep(left.file, left.text, {QString()}); // a failing drive may take it only later
}

/// Whether nothing is where a text belongs, be it because the disk is away.
bool isMissing(const QString &file) { return !FileNames::isTaken(file) && (isNothingThere(errno) || errno == ENOMEDIUM); }

/// Disks may be mounted elsewhere the next time. The note is known by its place in the open folder and by what it says, and a new one
/// by what lies near it.
QString placeIn(const QString &root, const RescueCopy::Left &left)
{
    if (root.isEmpty() || NotePaths::isWithin(left.file, root) || !isMissing(left.file))
        return left.file;
    const auto isNear = [&root, &left](qsizetype rest) {
        const QString &nearby = left.nearby ? left.nearby->path : QString();
        return nearby.startsWith(QStringView(left.file).first(rest + 1)) && isAt(root + nearby.sliced(rest), *left.nearby);
    };
    for (qsizetype rest = left.file.indexOf(u'/', 1); rest > 0; rest = left.file.indexOf(u'/', rest + 1)) {
        const QString place = root + left.file.sliced(rest);
        const auto note = NoteFile::read(place);
        if (isNear(rest) || (note && !note->text.isEmpty() && left.mayReplace(note->text)))
            return place;
    }
    return left.file;
}

/// Some disks never come back, but the words are private. Where the note lies in place of its disk, people have it there now.
bool waitsForDisk(const RescueCopy::Left &left)
{
    return !left.disk.isEmpty() && !MountedDisks::isMounted(left.disk) && isMissing(left.file);
}

/// A new note may have the name that a former one had until it got its title.
bool isOfAnother(const RescueCopy::Left &left, const QString &place)
{
    if (place == left.file || !left.mayReplace(QString()))
        return false;
    const auto note = NoteFile::read(place);
    return note && !left.mayReplace(note->text);
}

Found findTexts(const QString &root)
{
    Found found{RescueCopy::left()};
    QStringList files;
    for (const RescueCopy::Left &left : found.texts)
        files.append(left.file);
    // What was being moved when the program ended may have gone on.
    const QStringList places = files.isEmpty() ? files : MoveRecord::placesNow(files, root);
    for (qsizetype i = 0; i < files.size(); ++i) {
        RescueCopy::Left &left = found.texts[size_t(i)];
        if (!files.contains(places[i]) && !isOfAnother(left, places[i]))
            left.file = places[i];
        if (const QString place = placeIn(root, left); place != left.file) {
            left.file = place;
            left.disk = MountedDisks::holding(place);
        }
        found.former.insert(left.file, files[i]);
    }
    std::erase_if(found.texts, [&found](const RescueCopy::Left &left) {
        const bool waits = waitsForDisk(left);
        if (waits)
            found.waiting.append(u"「"_s + FileNamer::displayTitle(NoteEncoding::decode(left.text).value_or(QString()), NotePaths::baseName(left.file))
                                 + u"」: "_s + FileNames::display(left.disk));
        return waits;
    });
    return found;
}

struct BroughtBack {
    QHash<QString, QString> written = {}; ///< in the open folder, by file
    QList<FileMover::Moved> moved = {}; ///< notes that lie elsewhere than they should when the program ended
    QStringList lines = {}; ///< for each text in another file: whose it is, and where it lies now
    bool isPutOff = false; ///< a drive fails that may take a text later
    bool isFolderPutOff = false; ///< and it is that of the open folder
};

BroughtBack bringBackAll(Found &found, const QString &root)
{
    BroughtBack result;
    const auto isInFolder = [&root](const QString &file) { return !root.isEmpty() && NotePaths::isWithin(file, root); };
    // Other drives may be silent for long.
    std::ranges::stable_partition(found.texts, isInFolder, &RescueCopy::Left::file);
    for (RescueCopy::Left &left : found.texts) {
        const QString &file = left.file;
        const QByteArray &text = left.text;
        const auto inFile = putBack(left, root);
        if (!inFile && isDriveFailing(inFile.error().code)) {
            result.isPutOff = true;
            result.isFolderPutOff |= isInFolder(file);
            continue;
        }
        std::optional<QString> place = inFile ? std::optional(*inFile) : std::nullopt;
        if (place) {
            result.moved.append({found.former.value(file), *place});
        } else {
            for (const QString &folder : foldersFor(left, root)) {
                if ((place = PreservedCopy::make(file, text, folder)))
                    break;
            }
            if (!place)
                continue; // the next start tries again
            result.lines.append(u"「"_s + NotePaths::baseName(file) + u"」: "_s + FileNames::display(*place));
        }
        if (isInFolder(*place))
            result.written.insert(*place, text);
        left.copy.remove();
    }
    return result;
}

} // namespace

void RescuedTexts::bringBack(Workspace &workspace)
{
    const auto tell = [this, &workspace, heldBack = workspace.files().holdBack()](const BroughtBack &texts) {
        const bool isWaiting = m_nextTry.isActive(); // for texts that an earlier call had in hand
        m_heldBack = texts.isFolderPutOff || (isWaiting && m_heldBack) ? heldBack : nullptr;
        if (texts.isPutOff && !isWaiting) {
            connect(&m_nextTry, &QTimer::timeout, this, [this, &workspace] { bringBack(workspace); }, Qt::SingleShotConnection);
            m_nextTry.refused();
        } else if (!isWaiting) {
            m_nextTry.settled();
        }
        // A slow drive is still being looked through, and nobody may watch the files yet.
        for (const auto &[file, text] : texts.written.asKeyValueRange()) {
            if (!workspace.library().note(file))
                workspace.library().noteIsComing(file, text);
        }
        workspace.library().reread({texts.written.keyBegin(), texts.written.keyEnd()});
        workspace.openNotes().reloadChanged({texts.written.keyBegin(), texts.written.keyEnd()});
        workspace.files().moved(texts.moved); // more may have been asked for them
        const auto last = std::ranges::find(texts.moved, AppSettings::lastNote.value(), &FileMover::Moved::from);
        if (last != texts.moved.end() && NotePaths::isWithin(last->to, workspace.root()) && !workspace.openNotes().active())
            workspace.openNotes().open(last->to); // it had no file when the program began
        if (texts.lines.isEmpty())
            return;
        m_questions.ask({.message = interfaceText(u"保存できていなかった内容があります"),
                         .detail = interfaceText(u"元のファイルに保存できなかったので、別のファイルに残しました。\n\n") + texts.lines.join(u'\n'),
                         .buttons = {interfaceText(u"OK")}},
                        [](int) {});
    };
    const auto find = [root = workspace.root()] { return findTexts(root); };
    m_queue.async(find, this, [this, &workspace, tell](Found found) {
        std::erase_if(found.texts, [&workspace, &former = found.former](RescueCopy::Left &one) {
            if (one.mayReplace({}) && isNameOfNewNote(workspace.openNotes(), one.file))
                rename(one, former);
            return isAwaited(one, workspace) || resume(workspace.openNotes(), one);
        });
        const auto others = std::make_shared<Found>(std::move(found));
        m_queue.async([others, root = workspace.root()] { return bringBackAll(*others, root); }, this, tell);
        tellOfWaiting(others->waiting);
    });
    if (m_diskSignal)
        return;
    m_diskSignal = FileDescriptor(::open(MountedDisks::changesFile, O_RDONLY | O_CLOEXEC));
    auto *signal = new QSocketNotifier(*m_diskSignal, QSocketNotifier::Exception, this);
    connect(signal, &QSocketNotifier::activated, this, [this, &workspace] { bringBack(workspace); });
}

/// Once, since they may wait for long.
void RescuedTexts::tellOfWaiting(QStringList texts)
{
    texts.removeIf([this](const QString &text) { return m_toldOf.contains(text); });
    if (texts.isEmpty())
        return;
    m_toldOf.append(texts);
    m_questions.ask({.message = interfaceText(u"保存できていない内容が、ディスクを待っています"),
                     .detail = interfaceText(u"ディスクが見つかると、元のメモに書き込みます。それまでは次のフォルダに残っています: ")
                         + FileNames::display(AppFolders::state()) + u"\n\n"_s + texts.join(u'\n'),
                     .buttons = {interfaceText(u"OK")}},
                    [](int) {});
}
