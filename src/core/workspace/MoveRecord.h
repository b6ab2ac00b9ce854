#pragma once

#include "base/FileDescriptor.h"
#include "base/FileMover.h"
#include "base/FileTime.h"
#include "core/workspace/NewTitle.h"

#include <QHash>
#include <QList>
#include <QString>
#include <QStringList>

#include <atomic>
#include <memory>
#include <optional>

class FormerTexts;
class QJsonObject;
struct NearbyFile;

/// What is being moved, written down before it happens. When the program ends before all links have followed, whoever opens
/// the folder next on this computer finds the record and finishes the work. Where nothing can be written down it lasts as long
/// as the program: nobody is kept from moving a note by a full disk.
class MoveRecord {
public:
    static std::shared_ptr<MoveRecord> begin(const QString &root);
    /// All records of this workspace, the oldest first. Whoever has the folder to himself knows that nobody works on them any more.
    /// Nothing when they can't be read now.
    static std::optional<QList<std::shared_ptr<MoveRecord>>> leftBehind(const QString &root);
    using Moves = QList<QList<FileMover::Moved>>;
    /// What each of them tells of that has really happened, with the places where things lie now: they may have gone on. Nothing when
    /// the drive can't tell.
    static std::optional<Moves> moves(const QList<std::shared_ptr<MoveRecord>> &records);
    /// Where something lies that has moved since, as far as such records tell. They stay; for any thread.
    static QStringList placesNow(const QStringList &paths, const QString &root);
    /// Whether there are any that don't wait for a disk; for any thread.
    static bool isAnyLeft(const QString &root);
    /// Those of a folder whose disk was mounted elsewhere until now are of this one.
    static void findFormer(const QString &root);
    /// The work is done, unless it is to be kept.
    ~MoveRecord();

    /// Before they move: the disk has it when this returns, so that a power cut leaves no dead links. Whoever tells of all at once waits
    /// once.
    void add(const QList<FileMover::Moved> &moves);
    void add(const FileMover::Moved &move) { add(QList{move}); }
    /// For the note that is being renamed.
    void setTitle(const NewTitle &title);
    const NewTitle &title() const { return m_title; }
    /// For what can be undone.
    void setFormerTexts(const std::shared_ptr<FormerTexts> &texts) { m_formerTexts = texts; }
    const std::shared_ptr<FormerTexts> &formerTexts() const { return m_formerTexts; }
    /// By the clock of the file system.
    FileTime begun() const { return m_begun; }
    /// Something can't be written now: it stays for the next chance.
    void keep() { m_isKept = true; }
    /// All that is left to do lies on these disks, which are away. Until one of them is back, it is only remembered.
    void await(const QStringList &disks);
    bool isWaiting() const;
    /// What was moved before, and is still to be followed on such disks, has moved on.
    void tellEarlier(const QList<FileMover::Moved> &moves) const;
    /// A note of the workspace, whose disk comes and goes.
    void setNearby(const NearbyFile &note);
    /// Whether nobody can tell now what has really happened.
    bool isAway() const;
    /// It stays as it was found.
    void leave() { m_isLeft = true; }

private:
    MoveRecord(const QString &root, const QString &path, FileDescriptor file);
    void write(const QList<QJsonObject> &lines);
    void synchronise();
    void removeFile();
    /// What has really happened, step by step.
    static std::optional<Moves> steps(const QList<std::shared_ptr<MoveRecord>> &records);
    std::optional<QList<FileMover::Moved>> steps(const Moves &later) const;

    const QString m_root;
    const QString m_path; ///< empty, as the file, for what is only remembered
    FileDescriptor m_file;
    FileTime m_begun;
    QList<FileMover::Moved> m_moves;
    QHash<QString, QString> m_places; ///< what was told of each item last
    bool m_isNameSafe = false; ///< from power cuts
    NewTitle m_title;
    std::shared_ptr<FormerTexts> m_formerTexts;
    std::atomic_bool m_isKept = false;
    bool m_isLeft = false;
    QStringList m_awaited;
};
