#include "core/notes/AttachmentFolders.h"

#include "base/AppSettings.h"
#include "base/AskDrive.h"
#include "base/PathCheck.h"
#include "core/notes/SystemFolders.h"

#include <QDir>
#include <QHash>
#include <QThread>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString standard = u"_Attachments"_s;

/// Whether folders lie inside a workspace, wherever links lead, for the main thread. It asks with every change of a file, and a
/// drive may take its time: then what was seen last holds until the answer comes. The first one is waited for, but not for ever.
class SeenPlaces {
public:
    bool isInside(const QString &folder, const QString &root)
    {
        const std::pair question(folder, root);
        if (!m_looks.contains(question)) {
            m_looks.insert(question, askDrive([folder, root] { return PathCheck::isInside(folder, root); }, qApp, [this, question](bool isInside) {
                const bool wasMissed = m_looks.take(question).wasMissed();
                if (std::exchange(m_known[question], isInside) != isInside && wasMissed)
                    emit Settings::shared().changed(AppSettings::attachmentsFolder.key); // others went by the old answer
            }));
        }
        const Answer look = m_looks.value(question);
        look.isThere(m_known.contains(question) || look.wasMissed() ? 0ms : 1s);
        return m_known.value(question);
    }

private:
    QHash<std::pair<QString, QString>, Answer> m_looks; ///< under way
    QHash<std::pair<QString, QString>, bool> m_known;
};

bool isInside(const QString &folder, const QString &root)
{
    static SeenPlaces seen;
    const bool isMainThread = qApp && QThread::currentThread() == qApp->thread();
    return isMainThread ? seen.isInside(folder, root) : PathCheck::isInside(folder, root);
}

/// What is hidden belongs to programs, and what lies in the trash goes when somebody empties it.
bool isPossible(const QString &folder, const QString &root)
{
    if (!folder.startsWith(root + u'/') || !isInside(folder, root))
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
