#pragma once

#include <QStringList>

#include <optional>
#include <sys/types.h>

/// Files of their own for texts that couldn't go into their notes, where people find them. Nothing changes or removes them
/// afterwards: they belong to the user.
namespace PreservedCopy {

constexpr mode_t onlyTheUser = 0600;

/// Answers the copy of `note` in `folder`, which must exist; a new one unless one there holds just this. Nothing when it can't be
/// written. Who may read the note may read it; `rights` says who that was when the note is gone.
std::optional<QString> make(const QString &note, const QByteArray &text, const QString &folder, mode_t rights = onlyTheUser);

/// Those that lie beside a note, whoever made them.
QStringList allOf(const QString &note);

} // namespace PreservedCopy
