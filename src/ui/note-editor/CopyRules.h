#pragma once

#include "ui/note-editor/EditorContext.h"

class QMimeData;

/// What a selection is as a text by itself, with markup that holds also where only a part of it was selected.
namespace CopyRules {

struct Copied {
    QString markdown;
    /// For other programs: without the markup that lies around all of it.
    QString plain;
};
Copied copied(const EditorContext &context, TextRange selection);

/// Whatever the clipboard gets of a selection.
void write(QMimeData &data, const EditorContext &context, TextRange selection);

} // namespace CopyRules
