#pragma once

#include "base/DriveMemory.h"
#include "core/markdown/Mentions.h"
#include "core/notes/NoteSummary.h"
#include "core/workspace/Journey.h"
#include "core/workspace/NewTitle.h"
#include "core/workspace/NoteNames.h"

#include <QSet>

#include <memory>
#include <optional>

class FormerTexts;
struct TextReplacement;

/// Makes the links of notes lead where they led before something was renamed or moved, which has happened already.
///
/// What lies in the archive or the trash counts as if it were in its place: links to it stay as they are, and lead there again
/// once it is back. The drive is asked only once about each place, so nobody should keep this for long.
class MovedLinks {
public:
    /// `root`: the workspace, whose `notes` are listed where they lie now. `title`: for a note that was renamed. `formerTexts`: for
    /// what can be undone, or is being undone now.
    MovedLinks(const QString &root, const Journey &journey, const QList<NoteSummary> &notes, const NewTitle &title = {},
               std::shared_ptr<FormerTexts> formerTexts = {}, const DriveMemory &drive = {});

    const QString &root() const { return m_root; }
    /// Where the file lay before the moves.
    QString then(const QString &file) const { return m_journey.then(file); }
    QString now(const QString &file) const { return m_journey.now(file); }
    /// Whether links in notes that stayed may have to follow.
    bool concernOthers() const { return m_concernOthers; }
    /// Whether links of this note may have to follow.
    bool concern(const NoteSummary &note) const;

    enum class Follow {
        AllLinks,
        DeadLinks, ///< those that lead nowhere now, for texts that may have followed already
    };
    /// The text of a note, as it was before the move, for the place where the note lies now; nothing when it stays as it is.
    /// Asked again about its own answer it could be wrong, unless only `DeadLinks` follow.
    std::optional<QString> followed(const QString &text, const QString &note, Follow follow = Follow::AllLinks) const;
    /// The same for the main thread, which asks no drive: from what is known since other texts were looked at, if that is enough.
    /// Somebody has called `getReady` before.
    struct Remembered {
        bool isKnown = false;
        std::optional<QString> followed = {};
    };
    Remembered remembered(const QString &text, const QString &note, Follow follow) const;
    void getReady() const { names(); }
    /// Whether a drive couldn't say what lies on it.
    bool isUnsure() const { return m_drive.wasRefused(); }
    /// The same for a text that comes from another note.
    std::optional<QString> brought(const QString &text, const QString &fromNote, const QString &toNote, Follow follow = Follow::AllLinks) const;
    /// The same for the main thread, which waits for no slow drive: what the texts name by a path is taken to be there then.
    static QStringList broughtAtOnce(const QString &root, const QList<NoteSummary> &notes, const QStringList &texts, const QString &fromNote,
                                     const QString &toNote);

    /// Whether links there should follow, but stay: a link of the file system brings the note in from outside the workspace, where it
    /// may serve others. Only its title follows.
    bool leave(const QString &text, const QString &note) const;

    /// The files of the workspace that a note names, if they are there. Notes don't count.
    QStringList files(const QString &text, const QString &note) const;

private:
    enum class When { Then, Now };
    struct Names;
    struct Found;

    std::optional<QString> exactly(const QString &path, When when) const;
    std::optional<QString> at(const QString &path, When when) const;
    std::optional<QString> putAway(const QString &path, When when) const;
    std::optional<QString> fileAt(const QString &path, When when) const;
    std::optional<QString> fileNamed(QStringView name, const QString &note, When when) const;
    enum class Trash { LastUnlessMoved, Last, InPlace };
    std::optional<QString> noteNamed(QStringView name, const QString &note, When when, Trash trash = Trash::LastUnlessMoved) const;
    std::optional<QString> target(Mention::Form form, QStringView address, const QString &note, When when) const;

    bool leadsElsewhere(Mention::Form form, QStringView address, const QString &note) const;
    std::optional<TextReplacement> edit(const Mention &mention, QStringView text, const QString &fromNote, const QString &toNote, Follow follow) const;
    QList<TextReplacement> edits(const QString &text, const QString &fromNote, const QString &toNote, Follow follow) const;
    QList<TextReplacement> undoableEdits(const QString &text, const QString &fromNote, const QString &toNote) const;
    QString place(const QString &target, const QString &note) const;
    QString path(Mention::Form form, QStringView written, const QString &target, const QString &note, bool isUsual) const;
    std::optional<QString> fileName(Mention::Form form, QStringView written, const QString &target, const QString &note, bool isUsual) const;
    std::optional<QString> noteName(QStringView written, const QString &target, const QString &fromNote, const QString &note, bool mayBePath) const;
    const Names &names() const;
    void readNames() const;
    NoteNames::Distance distance(QStringView link, const QString &place, const QString &linkingNote) const;
    QString home(const QString &path) const;
    bool isForeign(const QString &note) const;

    QString m_root;
    QStringList m_mirrors;
    Journey m_journey;
    QList<NoteSummary> m_notes;
    NewTitle m_title;
    std::shared_ptr<FormerTexts> m_formerTexts;
    bool m_concernOthers;
    bool m_concernFolders = false;
    QSet<QString> m_keys; ///< of names that came or went
    std::shared_ptr<Names> m_names; ///< made when the first link by name is met
    DriveMemory m_drive;
    std::shared_ptr<Found> m_found;
};
