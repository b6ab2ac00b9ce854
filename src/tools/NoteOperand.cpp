/*
 * Finds the notes behind a path and reads their text. One reader is silent and wants UTF-8; the
 * other takes more encodings and reports a failure with the absolute path.
 */
#include "tools/NoteOperand.h"

#include "base/FileContents.h"
#include "base/TextDecoding.h"
#include "core/notes/NoteEncoding.h"

#include <QDirIterator>
#include <QFileInfo>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

std::optional<QString> NoteOperand::read(const QString &path)
{
    const auto bytes = FileContents::read(path);
    // Decoding as UTF-8 is a test here and its result is dropped; the text comes from
    // NoteEncoding.
    return bytes && TextDecoding::decode(*bytes, TextDecoding::Encoding::Utf8) ? NoteEncoding::decode(*bytes) : std::nullopt;
}

std::optional<QString> NoteOperand::open(const QString &path)
{
    const auto bytes = FileContents::read(path);
    const auto text = bytes ? NoteEncoding::decode(*bytes) : std::nullopt;
    if (!text)
        std::fputs((u"読み込めません: "_s + QFileInfo(path).absoluteFilePath() + u'\n').toUtf8().constData(), stderr);
    return text;
}

QStringList NoteOperand::notes(const QString &path)
{
    // A single file is taken whatever its extension.
    if (QFileInfo(path).isFile())
        return {path};
    QStringList notes;
    for (QDirIterator entries(path, QDir::Files, QDirIterator::Subdirectories); entries.hasNext();) {
        if (entries.next().endsWith(u".md"_s, Qt::CaseInsensitive))
            notes.append(entries.filePath());
    }
    // QDirIterator promises no order, so sorting makes runs comparable.
    std::ranges::sort(notes);
    return notes;
}
