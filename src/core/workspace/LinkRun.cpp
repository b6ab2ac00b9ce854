#include "core/workspace/LinkRun.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/MountedDisks.h"
#include "base/PathCheck.h"
#include "base/RightOfWay.h"
#include "base/Threads.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/PreservedCopy.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/NearbyNote.h"
#include "core/workspace/NoteLibrary.h"

#include <QFile>
#include <QFileInfo>
#include <QtConcurrent>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

bool isAway(const FileError &error) { return error.code == ENOMEDIUM; }

bool mayPass(const FileError &error) { return error.code == ENOSPC || error.code == EDQUOT || mayAnswerSoon(error.code); }

/// What a moved note says may have followed already, when the work was begun by somebody who didn't finish it, or the note was saved
/// since: then its file is younger than the move.
MovedLinks::Follow linksLeft(const QString &note, const MoveRecord &record)
{
    QFile file(note);
    return file.open(QIODevice::ReadOnly) && FileDates::born(file.handle()) < record.begun() ? MovedLinks::Follow::AllLinks : MovedLinks::Follow::DeadLinks;
}

/// A new note gets its name. Nobody else has heard of the first one yet, so there are no links to look for that nobody here knows.
bool isFirstName(const FileMover::Moved &move)
{
    constexpr qint64 young = 600'000'000'000;
    const auto created = FileNamer::isUntitled(NotePaths::baseName(move.from)) ? FileDates::created(move.to) : std::nullopt;
    return created && created->nanoseconds > FileTime::now().nanoseconds - young;
}

/// The moves, and with them those of copies that hold what couldn't be saved when the program ended. Such a copy was made where
/// the note lay by then, perhaps of a text that hadn't followed yet.
QList<FileMover::Moved> withCopies(QList<FileMover::Moved> moves, const MoveRecord &record)
{
    for (const auto &[from, to] : QList(moves)) {
        const QString folder = QFileInfo(from).path();
        if (!NotePaths::isNote(to) || folder == QFileInfo(to).path())
            continue;
        for (const QString &copy : PreservedCopy::allOf(to)) {
            const FileDescriptor file = FileContents::open(copy);
            if (file && FileDates::born(*file) >= record.begun())
                moves.append({folder + u'/' + QFileInfo(copy).fileName(), copy});
        }
    }
    return moves;
}

} // namespace

std::optional<QList<LinkRun>> LinkRun::leftBehind(const QString &root, const QList<NoteSummary> &notes)
{
    const auto all = MoveRecord::leftBehind(root);
    if (!all)
        return {};
    auto records = *all;
    const QStringList missing = MountedDisks::missing(root);
    records.removeIf([&missing](const std::shared_ptr<MoveRecord> &record) {
        if (record->isWaiting()) {
            record->leave();
            return true;
        }
        record->await(record->isAway() ? missing : QStringList());
        return record->isWaiting();
    });
    const auto moves = MoveRecord::moves(records);
    if (!moves) {
        std::ranges::for_each(records, &MoveRecord::keep);
        return {};
    }
    QList<LinkRun> left;
    for (qsizetype i = 0; i < records.size(); ++i) {
        const auto known = withCopies((*moves)[i], *records[i]);
        if (!known.isEmpty())
            left.append({MovedLinks(root, Journey(known), notes, records[i]->title()), known, records[i], true});
    }
    return left;
}

OpenTexts LinkRun::lookedUp(OpenTexts texts) const
{
    links.getReady();
    QList<OpenTexts::iterator> all;
    for (auto text = texts.begin(); text != texts.end(); ++text)
        all.append(text);
    QtConcurrent::blockingMap(&NoteFolderWalk::manyLooks(), all, [this](const OpenTexts::iterator &text) {
        if (isResumed && text->left == MovedLinks::Follow::AllLinks)
            text->left = linksLeft(text.key(), *record);
        text->followed = links.followed(text->text, text.key(), text->left);
        text->isLeft = links.leave(text->text, text.key());
        links.followed(text->known, text.key(), text->left);
    });
    return texts;
}

LinkRun::Rewritten LinkRun::rewrite(const QString &file, MoveRecord *begun, MovedLinks::Follow follow) const
{
    giveWay();
    if (QFileInfo(file).isSymLink() && PathCheck::isInside(file, links.root()))
        return {}; // it is met where it lies
    bool isLeft = false;
    const auto change = [&](const QString &text, bool isRepeated) {
        isLeft = links.leave(text, file);
        return links.followed(text, file, isRepeated ? MovedLinks::Follow::DeadLinks : follow);
    };
    auto position = library.positions.constFind(file);
    if (position == library.positions.cend())
        position = library.positions.constFind(links.then(file)); // the library doesn't know yet that it moved
    const auto created = position == library.positions.cend() ? std::nullopt : std::optional(library.notes[*position]->created);
    const auto written = NoteRewrite::closedNote(file, change, created);
    if (written)
        return {*written, isLeft};
    qWarning().noquote() << u"メモのリンクを更新できません: "_s + file + u' ' + written.error().text();
    const QStringList missing = isAway(written.error()) ? MountedDisks::missing(links.root()) : QStringList();
    if (begun && !missing.isEmpty())
        begun->await(missing);
    const bool isBack = isAway(written.error()) && missing.isEmpty();
    // The drive has just taken the move: after an error, many are write-protected until they are mounted anew.
    const bool isProtectedSince = written.error().code == EROFS && MountedDisks::holding(file) == MountedDisks::holding(moves.first().to);
    const bool isPutOff = mayPass(written.error()) || isBack || isProtectedSince;
    if (begun && isPutOff)
        begun->keep();
    return {{}, !isPutOff && missing.isEmpty(), isPutOff};
}

LinkRun::Rewritten LinkRun::rewriteAgain(const QString &file, MoveRecord *begun) const
{
    return rewrite(file, begun, begun ? linksLeft(file, *begun) : MovedLinks::Follow::AllLinks);
}

void LinkRun::add(const QString &file, const Rewritten &done)
{
    if (done.isLeft)
        left.append(file);
    isUnfinished |= done.isPutOff;
    if (done.written)
        rewritten.insert(file, *done.written);
}

void LinkRun::rewriteClosedNotes(const QString &root, const QSet<QString> &changed)
{
    if (record)
        record->tellEarlier(moves);
    if (auto near = noteNear(root + u'/', library.notes); near && record && !isResumed) {
        for (const auto &[from, to] : std::as_const(moves))
            near->path = NotePaths::moved(near->path, from, to); // the library may not know it yet
        record->setNearby(*near);
    }
    // Most of the time goes by while the disk takes in each file.
    const auto begin = [this](const QStringList &files) {
        return QtConcurrent::mapped(&Threads::background(), files, [this](const QString &file) {
            return isResumed ? rewriteAgain(file, record.get()) : rewrite(file, record.get(), MovedLinks::Follow::AllLinks);
        });
    };
    // Most of them are known: they needn't wait until the whole folder has been looked through.
    const QStringList known = concerned(library, changed);
    const QFuture<Rewritten> first = begin(known);
    NoteFolderWalk::Unlisted unlisted;
    const QStringList news = this->news(root, library, {known.begin(), known.end()}, unlisted);
    const QFuture<Rewritten> second = begin(news);
    if (std::ranges::any_of(unlisted, mayPass)) {
        isUnfinished = true;
        if (record)
            record->keep();
    }
    for (qsizetype i = 0; i < known.size(); ++i)
        add(known[i], first.resultAt(i));
    for (qsizetype i = 0; i < news.size(); ++i)
        add(news[i], second.resultAt(i));
    if (const QStringList missing = MountedDisks::missing(root); record && !missing.isEmpty() && (std::ranges::any_of(unlisted, isAway) || links.isUnsure()))
        record->await(missing);
}

/// The notes that have a link to follow, as far as their summaries tell.
QStringList LinkRun::concerned(const LibraryContents &library, const QSet<QString> &changed) const
{
    QStringList files;
    for (const NoteSummary &note : library.notes) {
        // Many drives find one by its old name still when only capitals have changed, but its links lead from the new one.
        const QString now = links.now(note->path);
        const QString &file = now != note->path && FileNames::key(now) == FileNames::key(note->path) ? now : note->path;
        if (seenTo.contains(file) || !(links.concern(note) || (links.concernOthers() && changed.contains(file))))
            continue;
        if (file == moves.first().to) // the list shows what a renamed note says
            files.prepend(file);
        else
            files.append(file);
    }
    return files;
}

/// The notes that may have a link to follow because nobody here has read them yet as they are now. `unlisted`: folders that may have
/// more of them.
QStringList LinkRun::news(const QString &root, const LibraryContents &library, const QSet<QString> &known, NoteFolderWalk::Unlisted &unlisted) const
{
    QSet<QString> found;
    QStringList folders;
    if (links.concernOthers() && !std::ranges::all_of(moves, isFirstName))
        folders = {root, SystemFolders::path(root, SystemFolders::trash)};
    for (const FileMover::Moved &move : moves) {
        if (QFileInfo(move.to).isDir())
            folders.append(move.to);
        else if (NotePaths::isNote(move.to))
            found.insert(move.to);
    }
    const QStringList attachments = AttachmentFolders::all(root);
    const auto walk = [&](const QString &folder) {
        std::pair<QStringList, NoteFolderWalk::Unlisted> notes;
        notes.second = NoteFolderWalk::forEachNote(folder, {attachments.begin(), attachments.end()}, [&notes](const QString &file) { notes.first.append(file); });
        return notes;
    };
    for (const auto &[notes, missed] : QtConcurrent::blockingMapped(&NoteFolderWalk::manyLooks(), folders, walk)) {
        found.unite({notes.begin(), notes.end()});
        unlisted += missed;
    }
    const auto isNews = [&](const QString &file) {
        if (seenTo.contains(file) || known.contains(file))
            return false;
        giveWay();
        const auto position = library.positions.constFind(file); // its summary holds unless the file has changed since
        return position == library.positions.cend() || FileDates::modified(file) != library.notes[*position]->modified;
    };
    return QtConcurrent::blockingFiltered(&NoteFolderWalk::manyLooks(), found.values(), isNews);
}
