/*
 * Finds no spans in any text: each function returns an empty list without reading its arguments.
 */
#include "ui/editor-next/InlineAnalyzer.h"

namespace InlineAnalyzer {

QList<InlineSpan> spans(QStringView, TextRange, bool) { return {}; }
QList<InlineSpan> acrossLines(QStringView, TextRange) { return {}; }
QList<InlineSpan> cutToLine(const QList<InlineSpan> &, TextRange, const QList<InlineSpan> &) { return {}; }

} // namespace InlineAnalyzer
