#pragma once

#include "ui/note-editor/EditorContext.h"
#include "ui/text/StyledParagraph.h"

/// How the older editor shows lines, where that isn't what the other one does.
namespace ClassicLines {

EditorStyle style(const EditorTheme &theme);
StyledParagraph styled(const EditorContext &context, qsizetype line, qreal width);

} // namespace ClassicLines
