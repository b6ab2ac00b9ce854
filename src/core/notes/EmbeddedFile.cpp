#include "core/notes/EmbeddedFile.h"

#include "base/FileNames.h"
#include "base/Trim.h"
#include "core/notes/AttachmentFolders.h"

#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QMutex>

using namespace Qt::StringLiterals;

namespace {

class Cache {
public:
    std::optional<QString> value(const QString &key)
    {
        const QMutexLocker locker(&m_mutex);
        const auto found = m_files.constFind(key);
        return found == m_files.constEnd() ? std::nullopt : std::optional(*found);
    }
    void insert(const QString &key, const QString &file)
    {
        const QMutexLocker locker(&m_mutex);
        m_files.insert(key, file);
    }

private:
    QMutex m_mutex;
    QHash<QString, QString> m_files;
};

std::optional<QString> search(const QString &name, const QString &noteFolder)
{
    const QStringList places = EmbeddedFile::places(name, noteFolder);
    for (const QString &place : places) {
        const QString file = QDir::cleanPath(place + u'/' + name);
        if (QFileInfo::exists(file))
            return file;
    }
    // Names from other computers may be composed otherwise, or differ in case.
    for (const QString &place : places) {
        if (!QFileInfo::exists(place))
            continue;
        if (const auto file = FileNames::find(QDir::cleanPath(place + u'/' + name)))
            return file;
    }
    return {};
}

} // namespace

QStringList EmbeddedFile::places(const QString &name, const QString &noteFolder)
{
    if (name.startsWith("../"_L1))
        return {noteFolder}; // from an attachment folder it would lead to a file beside that
    static const QStringList names{u"_Attachments"_s, u"ファイル"_s, u"添付ファイル"_s, u"_添付ファイル"_s, u"_添付"_s, u"attachments"_s, u"assets"_s};
    QStringList places{noteFolder};
    const QString home = QDir::homePath();
    for (QString folder = noteFolder; folder.size() > 1; folder = QFileInfo(folder).path()) {
        if (const auto chosen = AttachmentFolders::chosen(folder))
            places.append(*chosen);
        for (const QString &name : names)
            places.append(folder + u'/' + name);
        if (folder == home)
            break;
    }
    return places;
}

std::optional<QString> EmbeddedFile::find(const QString &name, const QString &noteFolder)
{
    static Cache cache;
    const QString wanted = Trim::blanks(name).toString();
    if (wanted.isEmpty() || noteFolder.isEmpty())
        return {};
    const QString key = noteFolder + u'|' + wanted;
    if (const auto known = cache.value(key); known && QFileInfo::exists(*known))
        return known;
    const auto file = search(wanted, QDir::cleanPath(noteFolder));
    if (file)
        cache.insert(key, *file);
    return file;
}
