#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QString>

#include <optional>

/// One place in which a newer text differs from an older one.
struct TextDifference {
    TextRange range; ///< in the old text
    QString text;    ///< what the new one has there

    /// From the top down. Lines are kept as far as possible, and of a changed line what begins and ends it alike.
    static QList<TextDifference> between(const QString &old, const QString &now);

    /// What two people made of a text, together: what both put into one place stands there one behind the other, without what it begins
    /// with twice. Nothing when both changed the same.
    static std::optional<QString> merged(const QString &old, const QString &one, const QString &other);

    /// Whether a text says all that the other does: what that has in its place stands there, too, uninterrupted.
    static bool holds(const QString &text, const QString &other);

    friend bool operator==(const TextDifference &, const TextDifference &) = default;
};
