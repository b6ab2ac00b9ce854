/*
 * Folds the copies that sync programs make of three JSON data files back into those files, and
 * tells from the name of a note's second version which note it belongs to. The public `settle`
 * lists the data folder and groups the copies by the file they belong to; the local one then
 * reads, sorts by date, merges, writes, and only after that removes. A copy that can't be read or
 * has the wrong shape takes no part and stays where it is. Notes are not merged here: `Mark` only
 * takes their names apart, for `noteOf` and `noteBeside`.
 */
#include "core/notes/CloudConflicts.h"

#include "base/AppIdentity.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FolderListing.h"
#include "base/Pattern.h"
#include "base/TemporaryItem.h"
#include "core/notes/DataFile.h"
#include "core/notes/NotePaths.h"

#include <QDate>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSet>
#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString pins = u"pins.json"_s;
const QStringList names{pins, u"view-options.json"_s, u"settings.json"_s};

struct Version {
    QString path;
    QByteArray bytes;
    FileTime modified;
    QJsonValue value;
};

/// The name of the data file of which `name` is another version.
std::optional<QString> fileOf(const QString &name)
{
    // Either word will do, in any case, anywhere in the name.
    const bool saysSo = std::ranges::any_of(QStringList{u"conflict"_s, u"競合"_s}, [&name](const QString &word) {
        return name.contains(word, Qt::CaseInsensitive);
    });
    // Dropping the five characters of ".json" leaves the beginning that a copy shares with its
    // file: "pins (conflicted copy 2027-01-01).json" starts with "pins" and so belongs to
    // "pins.json". The file itself is no version of itself.
    const auto file = std::ranges::find_if(names, [&name](const QString &file) {
        return name.startsWith(file.chopped(5)) && name != file && name.endsWith(".json"_L1);
    });
    return saysSo && file != names.end() ? std::optional(*file) : std::nullopt;
}

/// Nothing when it can't be read, or says nothing that such a file may say.
std::optional<Version> read(const QString &path, const QString &name)
{
    // Without a date the bytes aren't read, and without bytes the document stays null. It then is
    // neither object nor array, so `*bytes` and `*modified` are reached only when both are there.
    const auto modified = FileDates::modified(path);
    const auto bytes = modified ? FileContents::read(path) : std::nullopt;
    const QJsonDocument document = bytes ? QJsonDocument::fromJson(*bytes) : QJsonDocument();
    if (name != pins)
        return document.isObject() ? std::optional(Version{path, *bytes, *modified, document.object()}) : std::nullopt;
    const QJsonArray array = document.array();
    // An empty list passes, as a workspace without pins is a valid state. A single element that is
    // no string rejects the whole version, and `isArray` is needed because `array()` is empty for
    // anything else.
    const bool isList = document.isArray() && std::ranges::all_of(array, [](const QJsonValue &pin) { return pin.isString(); });
    return isList ? std::optional(Version{path, *bytes, *modified, array}) : std::nullopt;
}

/// All pins of all versions: one too many is noticed, one too few is not.
QJsonValue mergedPins(const QList<Version> &versions)
{
    // The set drops duplicates but has no fixed order, so the result is sorted: ["b","a"] and
    // ["b","c"] give ["a","b","c"] on every run. Otherwise the comparison in `settle` could see a
    // change where there is none.
    QSet<QString> all;
    for (const Version &version : versions) {
        for (const QJsonValue pin : version.value.toArray())
            all.insert(pin.toString());
    }
    QStringList sorted = all.values();
    sorted.sort();
    return QJsonArray::fromStringList(sorted);
}

/// Member by member, the newer version's value.
QJsonValue mergedMembers(const QList<Version> &oldestFirst)
{
    // Inserting a key again replaces its value, so the order of the list decides: {"a":1,"b":2}
    // followed by {"a":3} gives {"a":3,"b":2}. Nested objects are replaced as a whole, and a
    // member that a newer version lacks stays.
    QJsonObject all;
    for (const Version &version : oldestFirst) {
        const QJsonObject members = version.value.toObject();
        for (auto member = members.begin(); member != members.end(); ++member)
            all.insert(member.key(), member.value());
    }
    return all;
}

void settle(const QString &name, const QStringList &others, const QString &root)
{
    const QString file = AppIdentity::readableDataFile(name, root);
    // A missing file is undefined, not null, and goes on: the merged copies then create it.
    const auto current = DataFile::read(name, root);
    if (!current || current->isNull())
        return; // it isn't here yet, or broken: that is dealt with first
    QList<Version> versions;
    for (const QString &path : others) {
        if (const auto version = read(path, name))
            versions.append(*version);
    }
    if (versions.isEmpty())
        return;
    // Taken before the data file joins the list, so that the file itself is never among those
    // removed at the end.
    const QList<Version> merged = versions;
    // The file competes with its copies by date. It goes in front because the sort is stable: at
    // equal dates the copies come later, and their members win.
    if (const auto version = read(file, name))
        versions.prepend(*version);
    std::ranges::stable_sort(versions, {}, &Version::modified);
    const QJsonValue all = name == pins ? mergedPins(versions) : mergedMembers(versions);
    // A result equal to what the file holds needs no write, but the copies still go. After a
    // failed write they must stay, since they hold the only other record of the change.
    if (all != *current && !DataFile::write(name, root, all))
        return;
    for (const Version &version : merged)
        TemporaryItem::removeOnly(version.path, version.bytes);
}

/// By which the name of a note's second version differs from the note's.
struct Mark {
    // The given name with nothing but the mark cut out, so a path keeps its folder and its
    // extension.
    QString note;
    QString day; ///< none for those that this program has put there

    static std::optional<Mark> in(const QString &version)
    {
        // Three forms: a sync mark with an eight-digit day, a bracketed "conflicted copy" with a
        // dashed date, and the program's own mark with an optional number. The lookahead demands
        // an extension but leaves it out of the match: "A.sync-conflict-20270101-120000-ABCDEF.md"
        // becomes "A.md".
        static const Pattern mark(uR"((?:\.sync-conflict-(\d{8})-\d{6}-[A-Z0-9]+| \([^()]*conflicted copy (\d{4}-\d\d-\d\d)[^()]*\)|%1(?: \d+)?)(?=\.[^.]+$))"_s.arg(CloudConflicts::ownMark));
        // Plain searches first, so that names with neither word never reach the pattern.
        const bool mayBe = version.contains("conflict"_L1) || version.contains(CloudConflicts::ownMark);
        const auto found = mayBe && NotePaths::isNote(version) ? mark.firstMatch(version) : std::nullopt;
        if (!found)
            return {};
        // At most one of the two groups has a day, so joining them yields it; without its dashes
        // "2027-01-01" reads "20270101" like the other form.
        return Mark{QString(version).remove(found->range().location, found->range().length), found->text(1).toString() + found->text(2).toString().remove(u'-')};
    }
};

} // namespace

bool CloudConflicts::isVersion(const QString &path)
{
    const QString name = FileNames::fileName(path);
    return fileOf(name) && AppIdentity::isDataFile(path, {name});
}

void CloudConflicts::settle(const QString &root)
{
    // Copies are looked for in this one folder, that of the pins, and not below it.
    const QString folder = FileNames::folderOf(AppIdentity::dataFile(pins, root));
    const auto entries = listFolder(folder);
    if (!entries)
        return;
    QHash<QString, QStringList> versions;
    for (const FolderEntry &entry : *entries) {
        if (const auto file = entry.kind == FolderEntry::File ? fileOf(entry.name) : std::nullopt)
            versions[*file].append(folder + u'/' + entry.name);
    }
    // The leading colons are needed: inside this function a plain `settle` would find the public
    // one, which takes only a root.
    for (const auto &[name, others] : versions.asKeyValueRange())
        ::settle(name, others, root);
}

std::optional<QString> CloudConflicts::noteOf(const QString &version)
{
    const auto found = Mark::in(version);
    // On 3 January 2027 a version of 20270101 still counts and one of 20261231 doesn't. The
    // program's own mark has no day, and the invalid date made from that is earlier than any valid
    // one, so such versions are dropped here.
    if (!found || QDate::fromString(found->day, u"yyyyMMdd"_s) < QDate::currentDate().addDays(-2))
        return {};
    return found->note;
}

std::optional<QString> CloudConflicts::noteBeside(const QString &version)
{
    const auto found = Mark::in(version);
    return found ? std::optional(found->note) : std::nullopt;
}
