#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/InlineSpan.h"
#include "ui/editor/DrawnBlocks.h"

class TextSurface;

/// What tools may ask of the editor whose text they lie over, whichever it is. Points are in the surface's coordinates.
class EditorHost {
public:
    virtual ~EditorHost() = default;

    virtual TextSurface &surface() const = 0;
    /// The lines of the text as it is now, and what each is.
    virtual const DocumentStructure &structure() const = 0;
    virtual DrawnBlocks &blocks() const = 0;

    /// The link, tag or other span at an offset that a click opens.
    virtual std::optional<InlineSpan> linkAt(qsizetype offset) const = 0;
    struct CodeBlock {
        TextRange range; ///< With its fences.
        QRectF box;
    };
    virtual std::optional<CodeBlock> codeBlockAt(QPointF point) const = 0;

    /// Carries out the result of an editing command as one undo step.
    virtual void apply(const EditResult &result, bool scrolls = true) = 0;

    const StructureLine &lineAt(qsizetype offset) const { return structure().lines[structure().lineIndex(offset)]; }
    bool isInCode(qsizetype offset) const { return lineAt(offset).codeBlock.has_value(); }
};
