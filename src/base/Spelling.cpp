#include "base/Spelling.h"

#include "base/FileNames.h"
#include "base/FolderListing.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QMutex>
#include <QStringList>

#include <algorithm>

namespace {

bool contains(const QList<FolderEntry> &entries, const QString &name)
{
    return std::ranges::any_of(entries, [&name](const FolderEntry &entry) { return entry.name == name; });
}

/// What folders held a moment ago, and what the program has put there since.
class LatelyListed {
public:
    static LatelyListed &shared()
    {
        static auto &lists = *new LatelyListed; // never destroyed: files are still written when the program ends
        return lists;
    }
    QStringList names(const QString &folder, const QString &key)
    {
        {
            const QMutexLocker locked(&m_lock);
            m_folders.removeIf([](const std::pair<const QString &, Folder &> &known) { return known.second.end.hasExpired(); });
            if (const auto known = m_folders.constFind(folder); known != m_folders.cend())
                return known->names.values(key);
        }
        Folder listed;
        const auto entries = listFolder(folder);
        for (const FolderEntry &entry : entries ? *entries : QList<FolderEntry>())
            listed.names.insert(FileNames::key(entry.name), entry.name);
        const QMutexLocker locked(&m_lock);
        return m_folders.insert(folder, listed)->names.values(key);
    }
    void add(const QString &path)
    {
        const QMutexLocker locked(&m_lock);
        const QString name = FileNames::fileName(path);
        if (const auto known = m_folders.find(FileNames::folderOf(path)); known != m_folders.end())
            known->names.insert(FileNames::key(name), name);
    }

private:
    struct Folder {
        QDeadlineTimer end{2000};
        QMultiHash<QString, QString> names = {}; ///< by their keys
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
    const auto entries = listFolder(FileNames::folderOf(path));
    return entries && !contains(*entries, FileNames::fileName(path)) && FileNames::isTaken(path);
}

QString Spelling::taken(const QString &path)
{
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
    for (const QString &other : LatelyListed::shared().names(folder, FileNames::key(name))) {
        if (other != name && FileNames::isTaken(folder + u'/' + other))
            return folder + u'/' + other;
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
        if (!entries)
            return path;
        const auto isMeant = [&name](const FolderEntry &entry) { return FileNames::key(entry.name) == FileNames::key(name); };
        const auto other = contains(*entries, name) ? entries->end() : std::ranges::find_if(*entries, isMeant);
        place += u'/' + (other == entries->end() ? name : other->name);
    }
    return place;
}

bool Spelling::isLeft(const QString &from, const QString &to)
{
    return FileNames::isTaken(from) && !(FileNames::key(from) == FileNames::key(to) && isOther(from));
}
