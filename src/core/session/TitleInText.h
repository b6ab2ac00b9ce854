#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>

/// What stands on a note's title line.
struct TitleInText {
    TextRange marker; ///< the number sign and the spaces after it
    TextRange range;  ///< the rest of the line
    QString text;     ///< the same without spaces and tabs at its ends

    static std::optional<TitleInText> of(const QString &note);
    /// `title` as it has to be written in place of `range`: a bare "#" needs a space first.
    QString written(const QString &title, const QString &note) const;
    /// Whether the note has no title of its own: none at all, or only the name that its file got as an untitled one.
    bool isEmptyOr(QStringView untitledName) const { return text.isEmpty() || text == untitledName; }
};

/// A note's text as an editor shows it: a note of the workspace without a title line gets one that says its file's name.
/// Each text that comes from the file goes through this, so that such texts can be compared.
QString shownText(const QString &diskText, const QString &file, bool hasTitleLine);
