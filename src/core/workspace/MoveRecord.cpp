#include "core/workspace/MoveRecord.h"

#include "base/AppIdentity.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "core/notes/NotePaths.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>

#include <cerrno>
#include <fcntl.h>

using namespace Qt::StringLiterals;

namespace {

QString folder() { return AppIdentity::cachesFolder() + u"/moves"_s; }

/// Adds a line to the file. Not brought to the disk at once: it has to outlive the program, not a power cut.
int writeLine(int file, const QJsonObject &line)
{
    const QByteArray bytes = QJsonDocument(line).toJson(QJsonDocument::Compact) + '\n';
    const ssize_t written = ::write(file, bytes.constData(), size_t(bytes.size()));
    return written == bytes.size() ? 0 : written < 0 ? errno : ENOSPC;
}

/// Where something went on to.
QString placeAfter(const QList<QList<FileMover::Moved>> &later, const QString &path)
{
    for (const auto &moves : later) {
        for (const FileMover::Moved &next : moves) {
            if (NotePaths::isWithin(path, next.from))
                return NotePaths::moved(path, next.from, next.to);
        }
    }
    return path;
}

} // namespace

MoveRecord::MoveRecord(const QString &path, FileDescriptor file)
    : m_path(path)
    , m_file(std::move(file))
    , m_begun(FileDates::born(*m_file))
{
}

MoveRecord::~MoveRecord()
{
    if (!m_isKept)
        QFile::remove(m_path);
}

FileResult<std::shared_ptr<MoveRecord>> MoveRecord::begin(const QString &root, bool linksFollow)
{
    QDir().mkpath(folder());
    const QString path = folder() + u'/' + QUuid::createUuid().toString(QUuid::WithoutBraces);
    FileDescriptor file(::open(QFile::encodeName(path).constData(), O_CREAT | O_EXCL | O_RDWR | O_APPEND | O_CLOEXEC, 0600));
    if (!file)
        return FileError{errno, path};
    std::shared_ptr<MoveRecord> record(new MoveRecord(path, std::move(file)));
    record->m_linksFollow = linksFollow;
    if (const int error = writeLine(*record->m_file, {{u"root"_s, root}, {u"linksFollow"_s, linksFollow}}))
        return FileError{error, path};
    return record;
}

QList<std::shared_ptr<MoveRecord>> MoveRecord::leftBehind(const QString &root)
{
    QList<std::shared_ptr<MoveRecord>> records;
    for (const QString &name : QDir(folder()).entryList(QDir::Files, QDir::Time | QDir::Reversed)) {
        const QString path = folder() + u'/' + name;
        FileDescriptor file(::open(QFile::encodeName(path).constData(), O_RDWR | O_APPEND | O_CLOEXEC));
        QFile text;
        if (!file || !text.open(*file, QIODevice::ReadOnly))
            continue;
        const QJsonObject first = QJsonDocument::fromJson(text.readLine()).object();
        if (first.value("root"_L1).toString() != root)
            continue;
        std::shared_ptr<MoveRecord> record(new MoveRecord(path, std::move(file)));
        record->m_linksFollow = first.value("linksFollow"_L1).toBool();
        while (!text.atEnd()) {
            const QJsonObject line = QJsonDocument::fromJson(text.readLine()).object();
            record->m_moves.append({line.value("from"_L1).toString(), line.value("to"_L1).toString()});
        }
        records.append(record);
    }
    return records;
}

int MoveRecord::add(const FileMover::Moved &move)
{
    m_moves.append(move);
    return writeLine(*m_file, {{u"from"_s, move.from}, {u"to"_s, move.to}});
}

QList<FileMover::Moved> MoveRecord::moves(const QList<QList<FileMover::Moved>> &later) const
{
    QList<FileMover::Moved> moves;
    for (const FileMover::Moved &move : m_moves) {
        // A name that was taken at the last moment stands before the one that the item got.
        moves.removeIf([&move](const FileMover::Moved &earlier) { return earlier.from == move.from; });
        const QString place = placeAfter(later, move.to);
        if (FileNames::isTaken(place) && !FileNames::isTaken(move.from))
            moves.append({move.from, place});
    }
    return moves;
}
