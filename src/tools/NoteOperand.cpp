#include "tools/NoteOperand.h"

#include "base/TextDecoding.h"
#include "core/notes/NoteEncoding.h"

#include <QDirIterator>
#include <QFile>

#include <algorithm>

using namespace Qt::StringLiterals;

std::optional<QString> NoteOperand::read(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray bytes = file.readAll();
    return TextDecoding::decode(bytes, TextDecoding::Encoding::Utf8) ? NoteEncoding::decode(bytes) : std::nullopt;
}

QStringList NoteOperand::notes(const QString &path)
{
    if (QFileInfo(path).isFile())
        return {path};
    QStringList notes;
    for (QDirIterator entries(path, QDir::Files, QDirIterator::Subdirectories); entries.hasNext();) {
        if (entries.next().endsWith(u".md"_s, Qt::CaseInsensitive))
            notes.append(entries.filePath());
    }
    std::ranges::sort(notes);
    return notes;
}
