#pragma once

#include <QStringList>

#include <atomic>

/// Between an import in the background and who watches it on another thread.
class ImportProgress {
public:
    /// The import ends as soon as its present note is done.
    void stop() { m_isStopped = true; }
    bool isStopped() const { return m_isStopped; }

    void setTotal(int total) { m_total = total; }
    void setDone(int done) { m_done = done; }
    int total() const { return m_total; } ///< 0 while nobody knows
    int done() const { return m_done; }

private:
    std::atomic<int> m_total = 0;
    std::atomic<int> m_done = 0;
    std::atomic<bool> m_isStopped = false;
};

struct ImportResult {
    QString place;       ///< what to show now: the new note or folder
    int notes = 0;
    int locked = 0;      ///< notes that their program gives to nobody
    int encrypted = 0;   ///< parts of notes that only their program can read
    int foreign = 0;     ///< texts in formats that only other programs read, where no note came with them
    QStringList failed = {};  ///< the names of the notes and files that didn't come in
    QStringList created = {}; ///< all that is new, without what lies in a new folder
};
