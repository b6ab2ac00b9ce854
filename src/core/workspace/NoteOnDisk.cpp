/*
 * Reads a note's bytes, date and decoded text together, and compares two paths by the file behind
 * them.
 */
#include "core/workspace/NoteOnDisk.h"

#include "base/FileContents.h"
#include "base/FileDates.h"

#include <QFile>

#include <filesystem>

std::optional<NoteOnDisk> NoteOnDisk::read(const QString &file)
{
    // Date before bytes: a save in between pairs the older date with newer bytes.
    const auto modified = FileDates::modified(file);
    const auto bytes = FileContents::read(file);
    const auto note = bytes ? NoteEncoding::read(*bytes) : std::nullopt;
    return modified && note && !note->encoding.isGuess ? std::optional(NoteOnDisk{*bytes, *modified, *note}) : std::nullopt;
}

bool NoteOnDisk::isOne(const QString &one, const QString &other)
{
    const auto path = [](const QString &file) { return std::filesystem::path(QFile::encodeName(file).toStdString()); };
    std::error_code error;
    // Paths that can't be compared count as one.
    return std::filesystem::equivalent(path(one), path(other), error) || error;
}
