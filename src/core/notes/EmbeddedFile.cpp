/*
 * Looks for an embedded file in a fixed order of folders: the note's own, then those for
 * attachments at each level upward, then the same around the note's twin in the archive. `places`
 * builds that order and `findIn` goes through it twice, first by the exact path and then by a more
 * lenient search.
 */
#include "core/notes/EmbeddedFile.h"

#include "base/DriveMemory.h"
#include "base/Presence.h"
#include "base/Trim.h"
#include "core/notes/ArchivedFile.h"
#include "core/notes/AttachmentFolders.h"

#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

std::optional<QString> findIn(const QStringList &places, const QString &wanted)
{
    for (const QString &place : places) {
        const QString file = QDir::cleanPath(place + u'/' + wanted);
        // Only a file that is surely missing is passed over.
        if (presenceOf(file) != Presence::Missing)
            return file;
    }
    // Names from other computers may be composed otherwise, or differ in case, and those of the folders as well.
    const DriveMemory drive;
    // A second loop, not a second test in the first: an exact name in a later folder wins over a
    // similar one in an earlier folder.
    for (const QString &place : places) {
        if (const auto file = drive.find(QDir::cleanPath(place + u'/' + wanted)))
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
    // From "/home/a/x" with the home "/home/a", both are searched and the loop ends there. Outside
    // the home it goes up until only "/" is left.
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
    const QString wanted = Trim::blanks(name).toString();
    if (wanted.isEmpty() || noteFolder.isEmpty())
        return {};
    // The walk upward compares folders with the home as text, so "." or a doubled slash must be
    // gone first.
    const QString folder = QDir::cleanPath(noteFolder);
    if (const auto file = findIn(places(wanted, folder), wanted))
        return file;
    // The places are worked out anew for the twin, so its own folders above are searched.
    return ArchivedFile::find(folder, [&wanted](const QString &twin) { return findIn(places(wanted, twin), wanted); });
}
