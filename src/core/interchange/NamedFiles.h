#pragma once

#include <QString>
#include <QStringList>

/// The pictures and other files that a note from elsewhere names beside or below itself. Other notes are none of them.
namespace NamedFiles {

struct Brought {
    QStringList files = {};  ///< the copies
    QStringList failed = {}; ///< the names of what couldn't be copied
};
/// Copies them into `attachments`, and makes the links of `note` lead there once it lies in `folder`. `source`: where the note
/// came from.
Brought bring(const QString &note, const QString &source, const QString &folder, const QString &attachments);

} // namespace NamedFiles
