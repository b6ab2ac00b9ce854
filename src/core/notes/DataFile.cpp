/*
 * Reads, writes and sets aside the workspace's JSON files, refusing links and places outside the
 * root each time. Reading keeps four cases apart: a value, undefined for a missing file, null for
 * a damaged one, and nothing when the state can't be told. Callers must keep them apart too, or
 * they may write over data that merely couldn't be read.
 */
#include "core/notes/DataFile.h"

#include "base/AppIdentity.h"
#include "base/FileContents.h"
#include "base/FileWriter.h"
#include "base/FolderMaking.h"
#include "base/PathCheck.h"
#include "base/Presence.h"
#include "core/notes/CloudPlaceholder.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

bool isOwn(const QString &file, const QString &root)
{
    const QFileInfo info(file);
    // Both tests are needed: the file may be a link itself, or lie in a folder that leads
    // elsewhere.
    return !info.isSymLink() && PathCheck::isInside(info.path(), root);
}

} // namespace

/// With two spaces a level, as the other computers write it, instead of Qt's four.
QByteArray DataFile::bytes(const QJsonValue &value)
{
    // Anything but an array is written as an object, so a plain string or number would become an
    // empty one.
    const QJsonDocument document = value.isArray() ? QJsonDocument(value.toArray()) : QJsonDocument(value.toObject());
    QByteArray text;
    for (const QByteArray &line : document.toJson().trimmed().split('\n')) {
        // Halving turns eight spaces into four. Texts can't be hit, as JSON escapes line breaks
        // within them and each line starts with true indentation.
        const qsizetype indent = std::find_if(line.begin(), line.end(), [](char c) { return c != ' '; }) - line.begin();
        text += (text.isEmpty() ? "" : "\n") + line.sliced(indent / 2);
    }
    return text;
}

std::optional<QJsonValue> DataFile::read(const QString &name, const QString &root)
{
    const QString path = AppIdentity::readableDataFile(name, root);
    // Must come before the test for a missing file: a placeholder would look like one, and the
    // caller would start afresh.
    if (CloudPlaceholder::standsFor(path) || !isOwn(path, root))
        return {};
    // Missing counts only while the root exists. When the whole workspace is out of reach, nothing
    // is known about its files.
    if (presenceOf(path) == Presence::Missing)
        return QFileInfo::exists(root) ? std::optional(QJsonValue(QJsonValue::Undefined)) : std::nullopt;
    const auto content = FileContents::read(path);
    if (!content)
        return {};
    const QJsonDocument document = QJsonDocument::fromJson(*content);
    if (document.isNull())
        return QJsonValue();
    return document.isArray() ? QJsonValue(document.array()) : QJsonValue(document.object());
}

FileResult<FileTime> DataFile::write(const QString &name, const QString &root, const QJsonValue &value)
{
    const QString file = AppIdentity::dataFile(name, root);
    if (!isOwn(file, root))
        return FileError{FileError::LeadsOutside, file};
    if (const int error = makeFolder(QFileInfo(file).path())) // never the workspace itself: it may have been moved
        return FileError{error, file};
    const auto written = FileWriter::write(file, bytes(value));
    if (written)
        shareFile(file);
    return written;
}

bool DataFile::keepBroken(const QString &name, const QString &root)
{
    const QString broken = AppIdentity::readableDataFile(name, root);
    if (!QFileInfo::exists(broken) || !isOwn(broken, root))
        return false;
    // "pins.json" is kept as "pins-broken.json", in the folder for writing, which is checked
    // separately from the one the broken file was read from.
    const QString copy = AppIdentity::dataFile(QFileInfo(name).completeBaseName() + u"-broken.json"_s, root);
    const QString folder = QFileInfo(copy).path();
    if (!PathCheck::isInside(folder, root) || makeFolder(folder) != 0)
        return false;
    // `QFile::copy` doesn't overwrite, so an earlier copy has to go first; the latest damaged
    // state is the one kept.
    QFile::remove(copy);
    return QFile::copy(broken, copy);
}
