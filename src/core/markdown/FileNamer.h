#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>

/// A note's file is named after its title.
namespace FileNamer {

struct Heading {
    QString title;   ///< plain text
    TextRange range; ///< the title line
    friend bool operator==(const Heading &, const Heading &) = default;
};

std::optional<Heading> firstHeading1(QStringView text);
/// The same, or the title that is underlined, with both its lines.
std::optional<Heading> shownTitle(QStringView text);
/// A base name made from a title: never hidden, at most 120 characters and 240 bytes; may be empty.
QString sanitize(QStringView title);
/// The base name that the note's file should get, or nothing when the current one stays.
std::optional<QString> desiredBaseName(QStringView text, const QString &currentBaseName);
/// Whether a name is the one for notes without a title, possibly numbered, in any language of the program.
bool isUntitled(QStringView baseName);
/// No more of it than anybody reads: whole texts can stand behind a "#".
QString displayTitle(QStringView text, const QString &fileBaseName);
constexpr int longestDisplayTitle = 500; // characters

} // namespace FileNamer
