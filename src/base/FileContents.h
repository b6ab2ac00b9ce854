#pragma once

#include "base/FileDescriptor.h"

#include <QByteArray>
#include <QString>

#include <optional>

namespace FileContents {

/// Larger files are no notes. What a file says of its size counts for nothing: some never end.
constexpr qsizetype mostBytes = 100'000'000;

/// To be read, a link's target too. Anything else that a path may name (a folder, a pipe, a socket, a device) is refused at
/// once: nobody knows how long reading it would take. Nothing then, and errno tells why.
FileDescriptor open(const QString &file);
/// All that a file holds; nothing when it can't be read, `open` refuses it or it is too large, and errno tells why.
std::optional<QByteArray> read(const QString &file);
std::optional<QByteArray> read(int descriptor);
/// Whether a file that has ended after `size` bytes goes on there. Network drives may tell a size of seconds ago and give no more
/// than that, were it in the middle of a letter; once they have given something, they know better. Slow ones are asked once more.
bool goesOn(int descriptor, qsizetype size);
/// All of `data`, from where the file stands. Answers 0 or errno.
int write(int descriptor, const QByteArray &data);

} // namespace FileContents
