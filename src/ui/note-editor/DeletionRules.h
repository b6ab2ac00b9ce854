#pragma once

#include "ui/note-editor/KeptMarks.h"

#include "base/TextRange.h"

#include <QString>

#include <optional>
#include <variant>

/// What Backspace and Delete do near markup and blocks. Questions only: the view carries the answers out.
namespace DeletionRules {

struct Delete {
    TextRange range;
    friend bool operator==(const Delete &, const Delete &) = default;
};
using KeptMarks::Replace;
struct Move {
    qsizetype caret = 0;
    friend bool operator==(const Move &, const Move &) = default;
};
/// Opens the folds that hide an offset, and no more.
struct Unfold {
    qsizetype offset = 0;
    friend bool operator==(const Unfold &, const Unfold &) = default;
};
/// What any text field does.
struct Standard {
    friend bool operator==(const Standard &, const Standard &) = default;
};
struct Nothing {
    friend bool operator==(const Nothing &, const Nothing &) = default;
};
using Rule = std::variant<Standard, Nothing, Delete, Replace, Move, Unfold>;

Rule atCaret(const EditorContext &context, qsizetype caret, bool forward);
/// Whether deleting a word or a line has to go by single steps here.
bool needsSingleSteps(const EditorContext &context, qsizetype caret, bool forward);
/// How far deleting to the line's beginning may go.
std::optional<qsizetype> protectedLineStart(const EditorContext &context, qsizetype caret);
/// Whether swapping the characters around the caret would break something.
bool blocksTranspose(const EditorContext &context, qsizetype caret);

} // namespace DeletionRules
