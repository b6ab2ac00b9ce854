/*
 * Compares the spelling of paths with the names that folder listings really show, because a file
 * system may find a file under a spelling it doesn't list. A path that is taken but not listed
 * exactly is the sign of that, and isOther tests for it. Since twin may be asked for many files in
 * a row, hashes of recent listings are kept for a short time, and taken adds to them what has just
 * been written.
 */
#include "base/Spelling.h"

#include "base/FileNames.h"
#include "base/FolderListing.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QHash>
#include <QMutex>

#include <algorithm>

namespace {

bool contains(const QList<FolderEntry> &entries, const QString &name)
{
    return std::ranges::any_of(entries, [&name](const FolderEntry &entry) { return entry.name == name; });
}

/// What folders held a moment ago, and what the program has put there since. Only hashes are kept: the names in a large folder would take
/// megabytes.
class LatelyListed {
public:
    static LatelyListed &shared()
    {
        static auto &lists = *new LatelyListed; // never destroyed: files are still written when the program ends
        return lists;
    }
    /// Whether there may be a name that differs in case or composition only.
    bool mayHaveTwin(const QString &folder, const QString &name)
    {
        {
            // The lock is let go before the folder is listed, so that a slow drive doesn't hold up
            // other threads. Two of them may list the same folder; the later result stays.
            const QMutexLocker locked(&m_lock);
            m_folders.removeIf([](const std::pair<const QString &, Folder &> &known) { return known.second.end.hasExpired(); });
            if (const auto known = m_folders.constFind(folder); known != m_folders.cend())
                return known->hasTwin(name);
        }
        QElapsedTimer timer;
        timer.start();
        Folder listed;
        const auto entries = listFolder(folder);
        for (const FolderEntry &entry : entries ? *entries : QList<FolderEntry>())
            listed.add(entry.name);
        // A listing that took 500 ms holds for 2000 + 20 * 500 = 12000 ms, an instant one for two
        // seconds.
        listed.end = QDeadlineTimer(2000 + 20 * timer.elapsed()); // a slow drive would else be asked again for each of many files
        const QMutexLocker locked(&m_lock);
        return m_folders.insert(folder, listed)->hasTwin(name);
    }
    void add(const QString &path)
    {
        const QMutexLocker locked(&m_lock);
        // A folder that isn't known needs no entry: its next listing shows the file anyway.
        if (const auto known = m_folders.find(FileNames::folderOf(path)); known != m_folders.end())
            known->add(FileNames::fileName(path));
    }

private:
    struct Folder {
        QDeadlineTimer end;
        QHash<size_t, size_t> names = {}; ///< by their keys; one of them will do

        void add(const QString &name) { names.insert(qHash(FileNames::key(name)), qHash(name)); }
        // An unknown key falls back to the name's own hash and so gives false, as does the same
        // spelling. Two keys with one hash can give a wrong true, which twin settles by comparing
        // the names.
        bool hasTwin(const QString &name) const { return names.value(qHash(FileNames::key(name)), qHash(name)) != qHash(name); }
    };
    QMutex m_lock;
    QHash<QString, Folder> m_folders;
};

} // namespace

bool Spelling::isListed(const QString &path)
{
    const auto entries = listFolder(FileNames::folderOf(path));
    return entries && contains(*entries, FileNames::fileName(path));
}

bool Spelling::isOther(const QString &path)
{
    // A folder that can't be listed proves nothing, so the answer is false then.
    const auto entries = listFolder(FileNames::folderOf(path));
    return entries && !contains(*entries, FileNames::fileName(path)) && FileNames::isTaken(path);
}

QString Spelling::taken(const QString &path)
{
    // For "Notes. " this leaves "Notes". The shorter path is answered only if the file system
    // finds the file by the long name but lists the short one. Without such an ending, no folder
    // is listed.
    QString shorter = path;
    while (shorter.endsWith(u'.') || shorter.endsWith(u' '))
        shorter.chop(1);
    const QString place = shorter != path && isOther(path) && isListed(shorter) ? shorter : path;
    LatelyListed::shared().add(place);
    return place;
}

std::optional<QString> Spelling::twin(const QString &path)
{
    const QString folder = FileNames::folderOf(path), name = FileNames::fileName(path);
    if (!LatelyListed::shared().mayHaveTwin(folder, name))
        return {};
    // Listed afresh, since the hashes may be out of date and can't give the name back.
    const auto entries = listFolder(folder);
    for (const FolderEntry &entry : entries ? *entries : QList<FolderEntry>()) {
        if (entry.name != name && FileNames::key(entry.name) == FileNames::key(name))
            return folder + u'/' + entry.name;
    }
    return {};
}

QString Spelling::listed(const QString &path, const QString &root)
{
    if (!path.startsWith(root + u'/'))
        return path;
    QString place = root;
    for (const QString &name : path.sliced(root.size()).split(u'/', Qt::SkipEmptyParts)) {
        const auto entries = listFolder(place);
        // Gives up the parts respelled so far and answers the path as it came.
        if (!entries)
            return path;
        const auto isMeant = [&name](const FolderEntry &entry) { return FileNames::key(entry.name) == FileNames::key(name); };
        // The exact name goes first, where a folder holds both spellings; end stands for keeping
        // the name, also when nothing matches.
        const auto other = contains(*entries, name) ? entries->end() : std::ranges::find_if(*entries, isMeant);
        place += u'/' + (other == entries->end() ? name : other->name);
    }
    return place;
}

bool Spelling::isLeft(const QString &from, const QString &to)
{
    // After a rename from a.txt to A.txt, the old name may still be found, though only A.txt is
    // listed: nothing is left then. If a.txt itself is listed, it is a file of its own.
    return FileNames::isTaken(from) && !(FileNames::key(from) == FileNames::key(to) && isOther(from));
}
