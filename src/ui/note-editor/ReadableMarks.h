#pragma once

#include "ui/note-editor/CutSpans.h"
#include "ui/note-editor/KeptMarks.h"

/// Marks that come to stand beside each other, or beside signs that are text, still mean what they meant: where they would run into
/// each other, the line gets others, or a backslash.
namespace ReadableMarks {

/// A change that puts letters in place of a range and keeps the marks that this cuts, with marks that hold. `isJoined`: what was cut
/// behind the range has become a part of what was cut before it.
KeptMarks::Replace written(const EditorContext &context, const CutSpans &cut, const QString &put, const KeptMarks::Replace &change, bool isJoined);
/// Words with code at an end, put right beside other code: no marks could tell the two apart, so they become one. Nothing where they
/// don't meet.
std::optional<KeptMarks::Replace> joinedCode(const EditorContext &context, qsizetype place, const QString &words);

} // namespace ReadableMarks
