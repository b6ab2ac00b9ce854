// Answers for callers that are written at the same time; each function moves to its own file as it is written.
#include "core/markdown/DocumentStructure.h"

std::optional<QuoteNesting::Parsed> QuoteNesting::parse(QStringView, TextRange) { return {}; }
std::optional<Callout::Marker> Callout::marker(QStringView, qsizetype, qsizetype) { return {}; }
std::optional<CalloutKind> Callout::known(QStringView) { return {}; }

struct StructureScan {};
DocumentStructure::DocumentStructure(QStringView text, qsizetype, std::optional<qsizetype>)
    : lines{{.length = text.size(), .contentLength = text.size()}}
{
}
DocumentStructure DocumentStructure::updated(QStringView text, TextRange, qsizetype, qsizetype frontMatterEnd, std::optional<qsizetype> fence) const
{
    return DocumentStructure(text, frontMatterEnd, fence);
}
qsizetype DocumentStructure::lineIndex(qsizetype) const { return 0; }
std::optional<LineSpan> DocumentStructure::codeBlockLines(qsizetype) const { return {}; }
std::optional<TextRange> DocumentStructure::sectionBody(qsizetype) const { return {}; }
std::optional<DocumentStructure::FenceMarker> DocumentStructure::fenceMarker(QStringView, TextRange) { return {}; }
