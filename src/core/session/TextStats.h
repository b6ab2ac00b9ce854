#pragma once

#include <QStringView>

/// How long a text is for a person.
struct TextStats {
    qsizetype characters = 0; ///< without white space
    qsizetype words = 0;

    static TextStats of(QStringView text);

    friend bool operator==(const TextStats &, const TextStats &) = default;
};
