#pragma once

#include "base/FileDates.h"
#include "base/SerialQueue.h"
#include "core/workspace/RecentMoves.h"
#include "core/workspace/ReturnedNote.h"

#include <QObject>
#include <QSet>

#include <chrono>
#include <functional>
#include <optional>

class DocumentSession;
class NoteLibrary;
class OpenNotes;

/// What other computers wrote before they heard that something was moved or renamed here. When it arrives, notes are back in their old
/// places, beside themselves, and links lead to where nothing is any more: both is mended here, where it is known what moved. So are second
/// versions that sync programs put beside a note.
class LateVersions : public QObject {
public:
    /// Both live longer.
    LateVersions(NoteLibrary &library, OpenNotes &openNotes);

    /// Of what belongs together: sync programs make new files first, and put other versions aside before they bring a note.
    static inline std::chrono::milliseconds arrival = std::chrono::seconds(3);
    /// So long, another computer may still be about to mend what this one could only guess.
    static inline std::chrono::milliseconds patience = std::chrono::seconds(40);
    /// These notes came or changed.
    void look(QSet<QString> notes);
    /// Another program has moved these: where one of ours had been, none has come back.
    void othersMoved(const QList<FileMover::Moved> &items);
    /// Anything may have changed.
    void lookAround();
    /// Of a note that was moved here, by where it was; empty when none was lately.
    QString place(const QString &note) const;

private:
    struct Late {
        QHash<QString, FileDates::Stamp> returned = {}; ///< as they were then
        QSet<QString> wanted = {}; ///< where they are again
        QSet<QString> linking = {}; ///< to where something lay

        bool isEmpty() const { return returned.isEmpty() && wanted.isEmpty() && linking.isEmpty(); }
    };
    /// What was moved in this folder before the program ended last time.
    void open();
    void keep();
    void lookAmong(const QList<NoteSummary> &notes);
    void find(QSet<QString> notes);
    void forgetIfNew(const DocumentSession &session);
    /// For any thread.
    std::function<Late()> finding(const QSet<QString> &notes) const;
    void mend(const Late &late);
    void settle(const QString &version, const QString &note, bool mayGuess);
    /// Makes one note of two, while nobody writes in them. `work` answers where it is then; nothing when both stay. `seen`: only while the
    /// file is still the same.
    void unite(const QString &file, const QString &place, const std::function<std::optional<QString>()> &work, const std::optional<FileDates::Stamp> &seen = {});
    /// One of two files is gone.
    void becameOne(const QString &gone, const QString &now);
    DocumentSession *session(const QString &note) const;

    NoteLibrary &m_library;
    OpenNotes &m_openNotes;
    QString m_root;
    RecentMoves m_moves; ///< there
    bool m_isRead = false; ///< what moved there before the program ended last time
    QSet<QString> m_putOff; ///< notes that were in use, or whose links another program was about to follow: with the next change, they may be no more
    QSet<QString> m_returned; ///< notes that other computers have brought back: who writes on in them makes no new one
    QSet<QString> m_linking; ///< notes that others wrote, whose links are about to be mended: once, however often the drive tells of them
    struct Pair {
        QString place;
        std::optional<FileDates::Stamp> file, note; ///< there

        friend bool operator==(const Pair &, const Pair &) = default;
    };
    QHash<QString, Pair> m_apart; ///< notes that stayed in two places, as both files were then: until one of them has changed, they aren't read again
    SerialQueue m_queue{QStringLiteral("LateVersions")};
};
