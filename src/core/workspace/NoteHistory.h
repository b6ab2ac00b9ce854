#pragma once

#include <QStringList>

#include <functional>

/// The notes that were open before: the way back, and forward again.
class NoteHistory {
public:
    bool canGoBack() const { return !m_back.isEmpty(); }
    bool canGoForward() const { return !m_forward.isEmpty(); }

    /// The user left this note for another one.
    void left(const QString &note);
    /// One step: `current` (may be empty) is the note to come back to. Answers the note to open, or nothing at the end.
    QString back(const QString &current) { return step(m_back, m_forward, current); }
    QString forward(const QString &current) { return step(m_forward, m_back, current); }

    /// A note or folder has moved.
    void move(const QString &from, const QString &to);
    /// A note or folder is gone from its place.
    void remove(const QString &path);
    /// Forgets the next notes both ways whose files are gone. Those further away get their turn when they are next: a day's
    /// way is long, and a disk may be slow.
    void prune(const std::function<bool(const QString &note)> &isThere);
    void clear() { *this = {}; }

    friend bool operator==(const NoteHistory &, const NoteHistory &) = default;

private:
    static QString step(QStringList &from, QStringList &to, const QString &current);

    QStringList m_back; ///< the latest last
    QStringList m_forward;
};
