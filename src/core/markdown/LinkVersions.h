#pragma once

#include <QString>

#include <optional>

/// Two versions of a note that say the same, but for where their links lead: in one of them these have followed what was moved.
namespace LinkVersions {

/// Whether only the ways to the files and notes differ that are linked, and not their names.
bool differInFolders(const QString &one, const QString &other);

/// The text with the title line of the other, if both have one.
QString titledAs(const QString &other, const QString &text);
/// The text with the links that it shares with `before` leading where they lead in `after`, which has as many.
QString linkedAs(const QString &after, const QString &before, const QString &text);

/// `text` was written from `before`, of which somebody else has made `after`: what both together say. Nothing when more than links and
/// title differs there, or when the same ones were changed here.
std::optional<QString> merged(const QString &text, const QString &before, const QString &after);

} // namespace LinkVersions
