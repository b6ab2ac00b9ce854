#pragma once

#include "ui/note-editor/EditorContext.h"

#include "base/TextRange.h"
#include "core/markdown/EditResult.h"

#include <QString>

#include <optional>

/// Hidden markup stays whole when the text between it goes or is replaced.
namespace KeptMarks {

struct Replace {
    TextRange range;
    QString text;
    qsizetype caret = 0;
    friend bool operator==(const Replace &, const Replace &) = default;
};

/// How to put text in place of a range so that no half of hidden markup is left over; nothing where that is simply done.
/// `hasMarks`: the text brings markup of its own, or lines are put there next: it joins no style that the range cuts through, and two
/// different ones don't become one.
std::optional<Replace> replacing(const EditorContext &context, TextRange range, const QString &text, bool hasMarks = false);
/// The same for words that are pasted: signs that are text stay text, and styles that are in force already aren't written again.
std::optional<Replace> pasting(const EditorContext &context, TextRange range, const QString &words);
/// How to write a text in place of one that shows, so that it doesn't end a link around it; nothing where it can't stand in one.
std::optional<QString> withinLink(const EditorContext &context, TextRange range, const QString &text);
/// Where blanks go that are typed at the end of a style, whose marks they would undo; nothing where they may stay in it.
std::optional<qsizetype> behindStyles(const EditorContext &context, qsizetype caret);
/// The same at their beginning.
std::optional<qsizetype> beforeStyles(const EditorContext &context, qsizetype caret);
/// Whether bold or italic text lies beside a place, with nothing but blanks between.
bool isBesideStyle(const EditorContext &context, qsizetype place);

} // namespace KeptMarks
