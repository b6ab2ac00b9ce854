#pragma once

#include <QSet>
#include <QString>

/// The extensions, in lower case, that make a file a note.
const QSet<QString> &markdownExtensions();
/// The extensions, in lower case, of films that the program shows.
const QSet<QString> &videoExtensions();
