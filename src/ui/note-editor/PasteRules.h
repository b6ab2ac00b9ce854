#pragma once

#include "ui/note-editor/DeletionRules.h"

/// How text from outside fits in where it is put.
namespace PasteRules {

/// Lines that bring their own markers stay lines, and none gets two.
DeletionRules::Replace fitting(const EditorContext &context, TextRange replaced, const QString &text);

} // namespace PasteRules
