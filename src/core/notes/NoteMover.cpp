#include "core/notes/NoteMover.h"

#include "base/Characters.h"
#include "base/FileContents.h"
#include "base/FileWriter.h"
#include "base/FolderListing.h"
#include "core/notes/AttachmentLinks.h"
#include "core/notes/NotePaths.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QSet>
#include <QStringDecoder>

#include <algorithm>
#include <cerrno>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

QString folderOf(const QString &path) { return path.first(path.lastIndexOf(u'/')); }

bool isBelow(const QString &path, const QString &folder) { return path.startsWith(folder + u'/'); }

/// A note in another encoding is left alone: writing it would change all of it.
std::optional<QString> fromUtf8(const QByteArray &bytes)
{
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless | QStringDecoder::Flag::ConvertInitialBom);
    const QString text = decoder(bytes);
    return decoder.hasError() ? std::nullopt : std::optional(text);
}

void keepLinks(const QString &note, const QString &fromFolder)
{
    if (fromFolder == folderOf(note))
        return;
    constexpr int patience = 5;
    for (int attempt = 1;; ++attempt) {
        const auto bytes = FileContents::read(note);
        const auto text = bytes ? fromUtf8(*bytes) : std::nullopt;
        const auto changed = text ? AttachmentLinks::moving(*text, fromFolder, folderOf(note)) : std::nullopt;
        if (!changed)
            return;
        const auto written = FileWriter::write(note, changed->toUtf8(), {}, bytes);
        if (written)
            return;
        // Another program may write the note just now: then its text counts, and is read again.
        if (written.error().code != ESTALE || attempt == patience) {
            qWarning("The links of a moved note can't be written: %s", qPrintable(written.error().text()));
            return;
        }
    }
}

void keepLinks(const FileMover::Moved &moved)
{
    if (!QFileInfo(moved.to).isDir()) {
        if (NotePaths::isNote(moved.to))
            keepLinks(moved.to, folderOf(moved.from));
        return;
    }
    QDirIterator items(moved.to, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (items.hasNext()) {
        const QString item = items.next();
        const QString below = item.sliced(moved.to.size());
        if (NotePaths::isNote(item) && !below.contains("/."_L1))
            keepLinks(item, folderOf(moved.from + below));
    }
}

QString shortened(const QString &folderName)
{
    constexpr qsizetype longest = 20;
    constexpr qsizetype shown = 9;
    const qsizetype count = Characters::count(folderName);
    if (count <= longest)
        return folderName;
    const QStringView start = Characters::prefix(folderName, shown);
    const QStringView end = QStringView(folderName).sliced(Characters::prefix(folderName, count - shown).size());
    return start.toString() + u'…' + end.toString();
}

} // namespace

NoteMover::Result NoteMover::move(const QString &from, const QString &to, const QStringList &mirrors)
{
    const QString source = QDir::cleanPath(from);
    const QString target = QDir::cleanPath(to);
    const FileMover::Merge merge = FileMover::merge(source, target);
    std::ranges::for_each(merge.moved, [](const FileMover::Moved &moved) { keepLinks(moved); });
    prune(folderOf(source), mirrors);
    const bool isWhole = merge.moved.size() == 1 && merge.moved.first().from == source;
    return {isWhole ? merge.moved.first().to : target, merge.moved, merge.error};
}

NoteMover::Result NoteMover::moveBack(const QList<FileMover::Moved> &moved, const QStringList &mirrors)
{
    Result result;
    for (auto item = moved.rbegin(); item != moved.rend(); ++item) {
        const auto place = FileMover::move(item->to, item->from, NameTaken::Number);
        if (!place) {
            result.error = place.error(); // the others can still go back
            continue;
        }
        result.moved.append({item->to, *place});
        result.place = *place;
    }
    for (const FileMover::Moved &item : result.moved) {
        keepLinks(item);
        prune(folderOf(item.from), mirrors);
    }
    return result;
}

void NoteMover::prune(const QString &folder, const QStringList &mirrors)
{
    const auto mirror = std::ranges::find_if(mirrors, [&folder](const QString &mirror) { return isBelow(folder, mirror); });
    if (mirror == mirrors.end())
        return;
    const QString desktopFile = u".DS_Store"_s; // file managers of other computers leave it everywhere
    for (QString empty = folder; isBelow(empty, *mirror); empty = folderOf(empty)) {
        const auto entries = listFolder(empty);
        if (!entries || std::ranges::any_of(*entries, [&](const FolderEntry &entry) { return entry.name != desktopFile; }))
            return;
        QFile::remove(empty + u'/' + desktopFile);
        if (::rmdir(QFile::encodeName(empty).constData()) != 0)
            return; // something came meanwhile
    }
}

std::optional<QString> NoteMover::relativePath(const QString &item, const QString &root, const QStringList &mirrors)
{
    for (const QString &folder : mirrors + QStringList{root}) {
        if (isBelow(item, folder))
            return item.sliced(folder.size() + 1);
    }
    return {};
}

std::optional<QString> NoteMover::mirrored(const QString &item, const QString &root, const QString &base, const QStringList &mirrors)
{
    const auto path = relativePath(item, root, mirrors);
    return path ? std::optional(base + u'/' + *path) : std::nullopt;
}

QString NoteMover::restoreTitle(const QStringList &items, const QString &root, const QStringList &mirrors)
{
    QSet<QString> folders;
    for (const QString &item : items) {
        const auto path = relativePath(item, root, mirrors);
        if (!path)
            continue;
        const QString folder = path->contains(u'/') ? folderOf(*path) : QString();
        folders.insert(folder.isEmpty() ? u"未分類"_s : shortened(folder.sliced(folder.lastIndexOf(u'/') + 1)));
    }
    const QString place = folders.size() == 1 ? *folders.begin() : u"元のフォルダ"_s;
    return items.size() < 2 ? place + u"に戻す"_s : u"%1 件を"_s.arg(items.size()) + place + u"に戻す"_s;
}
