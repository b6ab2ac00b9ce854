#pragma once

#include "ui/note-editor/KeptMarks.h"

/// How text from outside fits in where it is put.
namespace PasteRules {

/// Lines that bring their own markers stay lines, and none gets two.
KeptMarks::Replace fitting(const EditorContext &context, TextRange replaced, const QString &text);

} // namespace PasteRules
