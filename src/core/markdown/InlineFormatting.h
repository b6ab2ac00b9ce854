#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/MarkdownLine.h"

/// Bold, italic, strike-through, highlight and inline code: switched over a selection.
///
/// Markers are "**", "*", "~~", "==" and "`".
namespace InlineFormatting {

/// The offsets that lie in fenced code blocks or in the front matter.
class CodePositions {
public:
    void add(TextRange range);
    bool contains(qsizetype offset) const { return intersects({offset, 1}); }
    bool intersects(TextRange range) const;
    bool isEmpty() const { return m_ranges.isEmpty(); }

private:
    QList<TextRange> m_ranges; ///< in order, apart from each other
};
CodePositions codePositions(QStringView text);

/// Adds the style unless every selected character has it. No result where nothing can be styled (code blocks, blank lines;
/// over several lines also tables, the title, images); a result without an edit where markers can't say it. `seesMarks`: those in a
/// text that becomes code are meant as letters, too.
std::optional<EditResult> toggle(const QString &marker, TextRange selection, QStringView text, bool hasTitle, bool seesMarks = true);

/// Without a selection: steps over a marker beside the caret. No result further inside such a style and outside of it.
std::optional<EditResult> toggleAtCaret(const QString &marker, qsizetype caret, QStringView text);

/// A line's text without the styles that lie around the place where it goes.
QString withoutStyles(const QList<InlineSpan> &around, const QString &line);

/// The styles that all selected characters have. `codeLines`: the lines of the text, at least those selected.
std::optional<InlineStyles::Set> state(TextRange selection, QStringView text, const QList<MarkdownLine> &codeLines, bool hasTitle);

} // namespace InlineFormatting
