#pragma once

#include <QString>

#include <optional>

/// Two people have written in one text, and neither has seen what the other one wrote.
namespace TwoVersions {

/// Whether a text says all that the other does.
bool holds(const QString &text, const QString &other);
/// The same, but some of it may be worded otherwise.
bool rewords(const QString &text, const QString &other);

/// What both say, together, without what either has deleted: new lines of one place stand one below the other, in the same order on every
/// computer. `source` is what both were made from, or an older text: all that they have alike was there before, too. Nothing when both worded
/// the same otherwise.
std::optional<QString> merged(const QString &source, const QString &one, const QString &other);

/// The same when nobody knows what they were made from: whatever only one says is new. Nothing when the other one says something else there.
std::optional<QString> united(const QString &one, const QString &other);

} // namespace TwoVersions
