#pragma once

#include "core/interchange/ImportedFile.h"

#include <QList>

/// The pictures in a text that was copied as RTF, in their order. Office programs put them there; the HTML beside it only
/// names files of theirs.
QList<ImportedFile> rtfPictures(QByteArrayView rtf);
