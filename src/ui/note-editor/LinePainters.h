#pragma once

#include "ui/note-editor/EditorContext.h"
#include "ui/text/StyledParagraph.h"

/// What is drawn around a line and its inline code, highlights and footnote marks; nothing for plain text.
/// Asked whenever the line is laid out: the painter keeps all it needs.
std::shared_ptr<const LinePainter> linePainter(const EditorContext &context, qsizetype line, const StyledParagraph &paragraph);
