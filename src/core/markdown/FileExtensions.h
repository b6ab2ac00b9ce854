#pragma once

#include <QSet>
#include <QString>

/// The extensions, in lower case, that make a file a note.
const QSet<QString> &markdownExtensions();
/// The extensions, in lower case, of films that the program shows.
const QSet<QString> &videoExtensions();
/// The extensions, in lower case, of pictures.
const QSet<QString> &imageExtensions();
/// Whether a file is a picture, a film or a PDF, which belong to the notes wherever they lie.
bool isCollectedMedia(QStringView path);
/// Whether a file with this extension is a recording.
bool isAudio(const QString &extension);
