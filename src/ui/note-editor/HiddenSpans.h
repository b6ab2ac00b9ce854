#pragma once

#include "ui/note-editor/EditorContext.h"

/// Inline spans whose markers nobody sees, for whoever changes the text between these.
namespace HiddenSpans {

/// Whether a span's markers are text for a range: they show, and the range doesn't reach beyond them.
bool isText(const EditorContext &context, const InlineSpan &span, TextRange range);
/// Those of the line at a place; styles that run over line ends as a whole.
QList<InlineSpan> wholeAt(const EditorContext &context, qsizetype place);
/// What shows of a span: not its markers, nor blanks that only keep a backtick in code from them.
TextRange content(const EditorContext &context, const InlineSpan &span);

} // namespace HiddenSpans
