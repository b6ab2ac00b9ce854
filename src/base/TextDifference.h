#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QString>

/// One place in which a newer text differs from an older one.
struct TextDifference {
    TextRange range; ///< in the old text
    QString text;    ///< what the new one has there

    /// From the top down. Lines are kept as far as possible, and of a changed line what begins and ends it alike.
    static QList<TextDifference> between(const QString &old, const QString &now);

    friend bool operator==(const TextDifference &, const TextDifference &) = default;
};
