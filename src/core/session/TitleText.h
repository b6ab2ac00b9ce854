#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>

/// What stands on a note's title line.
struct TitleText {
    TextRange marker; ///< the number sign and the spaces after it
    TextRange range;  ///< the rest of the line
    QString text;     ///< the same without spaces and tabs at its ends

    static std::optional<TitleText> of(const QString &note);
    /// `title` as it has to be written in place of `range`: a bare "#" needs a space first.
    QString written(const QString &title, const QString &note) const;
    /// Whether the note has no title of its own: none at all, or only the name that its file got as an untitled one.
    bool isEmptyOr(QStringView untitledName) const { return text.isEmpty() || text == untitledName; }
};
