#pragma once

#include <QString>

/// The files that checks write to see what the program makes of them.
namespace ScratchFiles {

/// With the folders above it.
void write(const QString &path, const QByteArray &bytes);
/// The text of a file; "(なし)" where there is none.
QString read(const QString &path);

} // namespace ScratchFiles
