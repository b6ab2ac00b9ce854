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
/// What of a range goes one by one where it reaches into code blocks: what is left of a block keeps both fences. Text in place of
/// the range belongs where the first part is.
QList<TextRange> partsBesideCode(const EditorContext &context, TextRange range);
/// The lines that go as a whole, with their markers, when a range is deleted: it begins where the first one's text does, and
/// ends in a line that keeps its own marker, unless all its text goes, too, and the first line was of another kind. Nothing where no
/// marker is concerned.
std::optional<TextRange> wholeLines(const EditorContext &context, TextRange range);
/// Without the rest of a marker that it begins in and goes beyond: what is typed next would undo the heading.
TextRange withoutHalfMarker(const EditorContext &context, TextRange range);
/// With the marker of a line that joins the one where the range begins.
TextRange withJoinedMarker(const EditorContext &context, TextRange range);
/// Whether deleting a word or a line has to go by single steps here.
bool needsSingleSteps(const EditorContext &context, qsizetype caret, bool forward);
/// How far deleting to the line's beginning may go.
std::optional<qsizetype> protectedLineStart(const EditorContext &context, qsizetype caret);
/// Whether swapping the characters around the caret would break something.
bool blocksTranspose(const EditorContext &context, qsizetype caret);

/// The caret is at the edge of something that is drawn as one, or between two such things: typed text gets a line of its own.
enum class BlockEdge { Start, Between, End };
std::optional<BlockEdge> blockEdge(const EditorContext &context, qsizetype caret);
/// The line ends that a text needs around it where it is put at the caret, and what it takes the place of.
struct Room {
    TextRange place;
    QString before;
    QString behind;
    bool isNeeded() const { return !before.isEmpty() || !behind.isEmpty(); }
};
Room roomFor(const EditorContext &context, qsizetype caret);

} // namespace DeletionRules
