#pragma once

#include "core/markdown/DocumentStructure.h"
#include "ui/text/TextFlow.h"

/// What lies under a point, drawn things included. Points are in container coordinates.
namespace HitTests {

/// The character drawn there, or the footnote reference whose number is.
std::optional<qsizetype> characterIndex(TextFlow &flow, QPointF point);
/// The footnote reference whose number is drawn at a point of a text.
std::optional<qsizetype> footnoteMark(const LineLayout &layout, QPointF point);
/// The task whose checkbox is there.
std::optional<StructureLine> taskLine(const DocumentStructure &structure, TextFlow &flow, QPointF point);
/// The start of the heading whose fold mark is there.
std::optional<qsizetype> foldToggle(TextFlow &flow, QPointF point);
/// The callout whose icon is there, as an index into the structure's callouts.
std::optional<int> calloutIcon(const DocumentStructure &structure, TextFlow &flow, QPointF point);
/// The name of the footnote whose number is there, at its definition.
std::optional<QString> footnoteNumber(const DocumentStructure &structure, TextFlow &flow, QPointF point);

struct CodeBlockHit {
    TextRange range;
    QRectF box;
};
std::optional<CodeBlockHit> codeBlock(const DocumentStructure &structure, TextFlow &flow, QPointF point);

} // namespace HitTests
