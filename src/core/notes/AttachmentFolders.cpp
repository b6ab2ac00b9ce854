#include "core/notes/AttachmentFolders.h"

#include "base/AppSettings.h"
#include "base/AskDrive.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "base/PathCheck.h"
#include "base/Vaults.h"
#include "core/notes/NoteMover.h"
#include "core/notes/SystemFolders.h"

#include <QDir>
#include <QHash>
#include <QThread>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString standard = u"_Attachments"_s;

/// A folder that the settings name, as its drive has it: other computers may have written the name otherwise.
struct Place {
    QString folder;
    bool isInside = false; ///< the workspace, wherever links lead

    static Place look(const QString &folder, const QString &root)
    {
        const QString listed = FileNames::find(folder).value_or(folder);
        return {listed, PathCheck::isInside(listed, root)};
    }
    friend bool operator==(const Place &, const Place &) = default;
};

/// Where such folders lie, for the main thread. It asks with every change of a file, and a
/// drive may take its time: then what was seen last holds until the answer comes. The first one is waited for, but not for ever.
class SeenPlaces {
public:
    Place place(const QString &folder, const QString &root)
    {
        const std::pair question(folder, root);
        if (!m_looks.contains(question)) {
            m_looks.insert(question, askDrive([folder, root] { return Place::look(folder, root); }, qApp, [this, question](const Place &place) {
                const bool wasMissed = m_looks.take(question).wasMissed();
                if (std::exchange(m_known[question], place) != place && wasMissed)
                    emit Settings::shared().changed(AppSettings::attachmentsFolder.key); // others went by the old answer
            }));
        }
        const Answer look = m_looks.value(question);
        look.isThere(m_known.contains(question) || look.wasMissed() ? 0ms : 1s);
        return m_known.value(question, {folder, false});
    }

private:
    QHash<std::pair<QString, QString>, Answer> m_looks; ///< under way
    QHash<std::pair<QString, QString>, Place> m_known;
};

/// Nothing for a folder that can't serve. What is hidden belongs to programs, and what lies in the trash goes when somebody empties it.
std::optional<QString> possible(const QString &wanted, const QString &root)
{
    static SeenPlaces seen;
    if (!wanted.startsWith(root + u'/'))
        return {};
    const bool isMainThread = qApp && QThread::currentThread() == qApp->thread();
    const auto [folder, isInside] = isMainThread ? seen.place(wanted, root) : Place::look(wanted, root);
    const QString name = folder.sliced(root.size() + 1);
    const bool isPossible = isInside && !name.startsWith(u'.') && !name.contains(u"/."_s) && name != SystemFolders::archive && name != SystemFolders::templates;
    return isPossible ? std::optional(folder) : std::nullopt;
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
    return possible(QDir::cleanPath(root + u'/' + name.toString()), root);
}

std::optional<QString> AttachmentFolders::setting(const QString &folder, const QString &root)
{
    const auto path = possible(QDir::cleanPath(folder), root);
    if (!path)
        return {};
    const QString name = path->sliced(root.size() + 1);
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

std::optional<QString> AttachmentFolders::whyNotForNotes(const QString &place, const QString &root)
{
    const QStringList kept = all(root) + QStringList{SystemFolders::path(root, SystemFolders::archive), SystemFolders::path(root, SystemFolders::templates)};
    // What lies in the archive or the trash may come back.
    const QString home = NoteMover::mirrored(place, root, root, SystemFolders::mirrors(root).both()).value_or(place);
    if (std::ranges::find(kept, FileNames::composed(home), FileNames::composed) == kept.end())
        return {};
    return u"「%1」\n"_s.arg(FileNames::fileName(place))
        + interfaceText(u"この名前のフォルダは、添付ファイルやアーカイブなどのためのものです。中のメモが一覧に表示されなくなるため、メモのフォルダには使えません。");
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
    for (const QString &vault : Vaults::within(root)) {
        if (vault != root)
            folders.append(vault + u'/' + standard); // what belongs to notes there stays there
    }
    return folders;
}
