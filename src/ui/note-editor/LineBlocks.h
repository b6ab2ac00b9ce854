#pragma once

#include "core/markdown/DocumentStructure.h"
#include "ui/text/TextStore.h"

/// Lines that belong together: a callout, a list, a quote, a code block.
namespace LineBlocks {

/// Whether two neighbours do.
bool areTogether(const StructureLine &line, const StructureLine &next);

struct Edges {
    bool first = true;
    bool last = true;
    friend bool operator==(const Edges &, const Edges &) = default;
};
/// Whether the line begins and ends its block. The empty last line of a text is no part of any.
Edges edges(const DocumentStructure &structure, qsizetype line);

/// Whether a line without any letters begins at the right, as Arabic and Hebrew do: so do the lines of its block, or else the text above.
bool startsAtRight(const DocumentStructure &structure, qsizetype line, QStringView text);

/// The fences of a code block that is closed by one; never those of front matter.
std::optional<LineSpan> closedCodeBlock(const DocumentStructure &structure, qsizetype line);

/// What the lines of a code block begin with that stands in an item; nothing for other lines.
QString leadOfCode(const DocumentStructure &structure, qsizetype line, const TextStore &store);

/// What a range over lines of one such block means: of its fences both or none.
TextRange withoutHalfFences(const DocumentStructure &structure, TextRange range);

/// An edit of many places, as one for each stretch of lines that it changed.
QList<TextEdit> editedParts(const DocumentStructure &after, const TextEdit &edit);

/// The lines outside such parts that look otherwise because of them: their own reading has changed, or what they join.
QList<TextRange> changedLines(const DocumentStructure &before, const DocumentStructure &after, QStringView text, const QList<TextEdit> &parts);

} // namespace LineBlocks
