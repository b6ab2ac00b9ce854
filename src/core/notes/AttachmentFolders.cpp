#include "core/notes/AttachmentFolders.h"

#include "base/PathCheck.h"
#include "base/AppSettings.h"
#include "core/notes/SystemFolders.h"

#include <QDir>

using namespace Qt::StringLiterals;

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
    for (const QLatin1StringView own : {SystemFolders::archive, SystemFolders::trash, SystemFolders::templates, ".vantu"_L1, ".pennet"_L1}) {
        const QString path = SystemFolders::path(root, own);
        // What lies in the trash goes when somebody empties it.
        if (folder == path || (own.startsWith('.') && folder.startsWith(path + u'/')))
            return {};
    }
    return PathCheck::isInside(folder, root) ? std::optional(folder) : std::nullopt;
}

QStringList AttachmentFolders::all(const QString &root)
{
    QStringList folders;
    if (const auto folder = chosen(root))
        folders.append(*folder);
    for (const QString &name : {u"_Attachments"_s, u"ファイル"_s, u"添付ファイル"_s, u"_添付ファイル"_s, u"attachments"_s}) {
        const QString folder = root + u'/' + name;
        if (!folders.contains(folder))
            folders.append(folder);
    }
    return folders;
}
