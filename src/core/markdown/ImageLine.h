#pragma once

#include "core/markdown/ScannedPattern.h"

/// A line of nothing but images and local PDF or video files; each may carry the width that it is shown with.
namespace ImageLine {

struct Token {
    TextRange range;      ///< with the comment that holds the width
    TextRange imageRange; ///< without it
    std::optional<int> manualWidth;
    bool isWiki = false;
    QString target;
    QString label;
    friend bool operator==(const Token &, const Token &) = default;
};

/// The images of such a line; nothing for any other line.
std::optional<QList<Token>> tokens(QStringView line);
/// The line with another width, or without one; nothing unless it holds exactly one image.
std::optional<QString> resized(QStringView line, std::optional<int> width);
bool isLocalPreviewFile(QStringView target);
/// The comment that holds a width; 1: the number.
const ScannedPattern &widthNote();

} // namespace ImageLine
