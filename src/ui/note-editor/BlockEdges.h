#pragma once

#include "ui/note-editor/EditorContext.h"

/// Text that is put beside what is drawn as one gets a line of its own there.
namespace BlockEdges {

/// The caret is at the edge of something that is drawn as one, or between two such things: typed text gets a line of its own.
enum class Edge { Start, Between, End };
std::optional<Edge> at(const EditorContext &context, qsizetype caret);
/// The line ends that a text needs around it where it is put at the caret, and what it takes the place of.
struct Room {
    TextRange place;
    QString before;
    QString behind;
    QString lead = {}; ///< what further lines begin with there, because they stand in a quote or an item
    bool isNeeded() const { return !before.isEmpty() || !behind.isEmpty(); }
};
Room roomFor(const EditorContext &context, qsizetype caret);

} // namespace BlockEdges
