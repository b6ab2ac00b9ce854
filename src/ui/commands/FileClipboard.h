#pragma once

#include <QStringList>

/// Files on the clipboard, for other programs and for notes.
namespace FileClipboard {

/// The files themselves, in this order: a paste in a file manager copies them.
void copyFiles(const QStringList &files);
/// Where they lie, as text: one path a line.
void copyPaths(const QStringList &files);

} // namespace FileClipboard
