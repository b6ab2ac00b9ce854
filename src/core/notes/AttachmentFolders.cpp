#include "core/notes/AttachmentFolders.h"

#include "base/PathCheck.h"
#include "base/AppSettings.h"
#include "core/notes/SystemFolders.h"

#include <QDir>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString standard = u"_Attachments"_s;

/// What is hidden belongs to programs, and what lies in the trash goes when somebody empties it.
bool isPossible(const QString &folder, const QString &root)
{
    if (!folder.startsWith(root + u'/') || !PathCheck::isInside(folder, root))
        return false;
    const QString name = folder.sliced(root.size() + 1);
    return !name.startsWith(u'.') && !name.contains(u"/."_s) && name != SystemFolders::archive && name != SystemFolders::templates;
}

} // namespace

std::optional<QString> AttachmentFolders::chosen(const QString &root)
{
    const QString setting = AppSettings::attachmentsFolder.value();
    const auto isTrimmed = [](QChar character) { return character == u'/' || character == u' '; };
    QStringView name(setting);
    while (!name.isEmpty() && isTrimmed(name.front()))
        name = name.sliced(1);
    while (!name.isEmpty() && isTrimmed(name.back()))
        name.chop(1);
    if (name.isEmpty())
        return {};
    const QString folder = QDir::cleanPath(root + u'/' + name.toString());
    return isPossible(folder, root) ? std::optional(folder) : std::nullopt;
}

std::optional<QString> AttachmentFolders::setting(const QString &folder, const QString &root)
{
    const QString path = QDir::cleanPath(folder);
    if (!isPossible(path, root))
        return {};
    const QString name = path.sliced(root.size() + 1);
    return name == standard ? QString() : name;
}

QStringList AttachmentFolders::trashed(const QString &root)
{
    QStringList folders = all(root);
    for (QString &folder : folders)
        folder.replace(0, root.size(), SystemFolders::path(root, SystemFolders::trash));
    return folders;
}

QStringList AttachmentFolders::withTrashed(const QString &root) { return all(root) + trashed(root); }

bool AttachmentFolders::contain(const QStringList &folders, const QString &file)
{
    return std::ranges::any_of(folders, [&file](const QString &folder) { return file.startsWith(folder + u'/'); });
}

QStringList AttachmentFolders::all(const QString &root)
{
    QStringList folders;
    if (const auto folder = chosen(root))
        folders.append(*folder);
    for (const QString &name : {standard, u"ファイル"_s, u"添付ファイル"_s, u"_添付ファイル"_s, u"attachments"_s}) {
        const QString folder = root + u'/' + name;
        if (!folders.contains(folder))
            folders.append(folder);
    }
    return folders;
}
