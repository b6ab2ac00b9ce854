#pragma once

#include <QStringList>

/// A note's file as a page, for the shell. The functions answer the exit status.
namespace NoteExport {

/// "--export-html NOTE FILE"
int html(const QStringList &operands);
/// "--export-pdf NOTE FILE"
int pdf(const QStringList &operands);

} // namespace NoteExport
