#pragma once

#include <QByteArray>
#include <QStringList>

#include <optional>
#include <sys/types.h>

/// Files of their own for texts that couldn't go into their notes, where people find them. Nothing removes them
/// afterwards: they belong to the user.
namespace PreservedCopy {

constexpr mode_t onlyTheUser = 0600;

struct Copy {
    QString file;
    QByteArray text;
};

/// Answers the copy of `note` in `folder`, which must exist; a new one unless one there holds just this. Nothing when it can't be
/// written. Who may read the note may read it; `rights` says who that was when the note is gone. `former`: an earlier state of the
/// same text, whose place it takes unless somebody has changed that copy.
std::optional<QString> make(const QString &note, const QByteArray &text, const QString &folder, mode_t rights = onlyTheUser,
                            const std::optional<Copy> &former = {});

/// Those that lie beside a note, whoever made them.
QStringList allOf(const QString &note);

} // namespace PreservedCopy
