#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/InlineSpan.h"
#include "ui/writing/DrawnBlocks.h"
#include "ui/writing/NoteSurroundings.h"

#include <functional>

struct EditorStyle;
class TextSurface;

/// What tools, and all else that both editors share, may ask of the editor whose text they work on. Points are in the
/// surface's coordinates. Some answers are given here already: those of a text without anything special.
class EditorHost {
public:
    virtual ~EditorHost() = default;

    virtual TextSurface &surface() = 0;
    virtual const EditorStyle &editorStyle() const = 0;
    /// The lines of the text as it is now, and what each is.
    virtual const DocumentStructure &structure() const = 0;
    virtual DrawnBlocks &blocks() const = 0;
    virtual const NoteSurroundings &surroundings() const = 0;

    /// Whether the text's first heading is shown as its title.
    virtual bool hasTitleLine() const { return false; }

    /// Whether there is a folded heading in these lines, or they are folded away themselves.
    virtual bool isFolded(TextRange) const { return false; }
    /// Opens the folds that hide an offset.
    virtual void unfold(qsizetype) { }
    /// Folds what is below the heading that begins there, or opens it again.
    virtual void toggleFold(qsizetype) { }

    /// Goes to a place that was asked for, and shows it.
    virtual void jumpTo(qsizetype place) = 0;

    /// The link, tag or other span at an offset that a click opens.
    virtual std::optional<InlineSpan> linkAt(qsizetype offset) const = 0;
    /// Whether the caret is at work in a link: then a click there places it, and opens nothing.
    virtual bool isWritingIn(const InlineSpan &) const { return false; }
    /// The one that is drawn at a point.
    virtual std::optional<InlineSpan> linkUnder(QPointF point) const = 0;
    /// The callout whose icon is there, as an index into the structure's callouts.
    virtual std::optional<int> calloutIconAt(QPointF point) const = 0;
    /// The name of the footnote whose number is there, beside its definition.
    virtual std::optional<QString> footnoteNumberAt(QPointF point) const = 0;
    struct CodeBlock {
        TextRange range; ///< With its fences.
        QRectF box;
    };
    virtual std::optional<CodeBlock> codeBlockAt(QPointF point) const = 0;

    /// Whether tables show as grids; else as their lines.
    virtual bool drawsTables() const { return true; }
    /// Whether all that can be done to a table stands in one menu, behind one button.
    virtual bool hasOneTableMenu() const { return false; }
    /// Whether a selection may go from one cell of a table to the next, and a click on a link there opens it.
    virtual bool cellsAreText() const { return false; }

    /// A selection without hidden markup at its ends.
    virtual TextRange shownPart(TextRange selection) const { return selection; }
    /// A part of the text by itself: without blanks at its ends, and with markup that holds.
    struct Piece {
        TextRange range;
        QString markdown;
    };
    virtual Piece piece(TextRange selection) const = 0;
    /// Puts something with markup of its own there; what lies around stays whole.
    virtual void replacePiece(TextRange range, const QString &markdown) = 0;
    /// Something is put in place of the selection, by an edit that can be made in a narrower place, too.
    virtual void putIn(const std::function<void()> &edit) { edit(); }
    /// The same for what comes late: it goes to its own place, or near it, and caret and view stay where people write by now.
    using Fitting = std::function<EditResult(TextRange place)>;
    virtual void putInLate(TextRange place, const Fitting &fitting) = 0;
    /// How lines from outside fit in at a place.
    virtual EditResult linesAt(TextRange place, const QString &lines) const { return {TextReplacement{place, lines}, {place.location + lines.size(), 0}}; }
    /// Carries out the result of an editing command as one undo step.
    virtual void apply(const EditResult &result, bool scrolls = true) = 0;

    StructureLine lineAt(qsizetype offset) const { return structure().lines[structure().lineIndex(offset)]; }
    bool isInCode(qsizetype offset) const { return lineAt(offset).codeBlock.has_value(); }
    /// The text of a line behind the marker that says what it is.
    TextRange lineText(qsizetype offset) const
    {
        const StructureLine &line = lineAt(offset);
        return TextRange::between(std::min(line.contentEnd(), line.start + line.kind.marker), line.contentEnd());
    }
};
