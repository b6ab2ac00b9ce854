#pragma once

#include "base/FileMover.h"
#include "core/markdown/EditResult.h"

#include <QHash>
#include <QMutex>
#include <QSet>

#include <optional>

/// What notes said before something moved that can move back. Undoing gives it back to all that nobody has changed since: their links
/// alone don't tell which of them led nowhere, and how the others were written. For any thread.
class FormerTexts {
public:
    /// Something has moved, for the first time or the other way round.
    void start(const QList<FileMover::Moved> &moves);
    /// A note in its new place, with the edits that its links needed there. Whoever looks at it again, since it was opened meanwhile, finds
    /// none: that says nothing of what it was before.
    void remember(const QString &note, const QString &before, const QList<TextReplacement> &edits);
    /// What takes those edits back; nothing when the note says something else by now. `note`: where it lay before this time.
    std::optional<QList<TextReplacement>> editsBack(const QString &note, const QString &text) const;
    /// Whether anything was edited last time.
    bool hasEdits() const;

private:
    using Known = QHash<QByteArray, QList<TextReplacement>>; ///< by the notes, and what they say
    mutable QMutex m_mutex;
    QList<FileMover::Moved> m_moves;
    Known m_last; ///< before things moved this time
    Known m_now;
    QSet<QString> m_seen; ///< the notes that were remembered this time
};
