#pragma once

#include "core/markdown/EditResult.h"
#include "ui/note-editor/EditorContext.h"

class TextSurface;

/// Lists go on counting where items above are deleted.
namespace FollowingNumbers {

/// The numbers of the list below a range that is going to be deleted, by their places afterwards: counted from the text's start in
/// the line where the range ends, whose text may change, and from the text's end below it.
QList<TextReplacement> without(const EditorContext &context, TextRange range);
/// Once it is deleted. The caret stays.
void write(TextSurface &surface, const QList<TextReplacement> &numbers);

} // namespace FollowingNumbers
