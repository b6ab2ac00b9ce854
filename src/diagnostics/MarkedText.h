#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>

/// A text with its selection, written as one: "‸" is the caret, two of them enclose the selection. Any more are
/// text, and so fail whatever check has them.
struct MarkedText {
    QString text;
    std::optional<TextRange> selection; ///< nothing without a mark

    static MarkedText from(const QString &marked);
    static QString marked(const QString &text, TextRange selection);
};
