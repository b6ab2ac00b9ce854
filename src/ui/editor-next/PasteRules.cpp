/*
 * Decides which range a paste replaces, what goes in and where the caret ends up. Edges of blocks
 * come first and get line breaks of their own; then titles, plain text and text with a line marker
 * are told apart.
 */
#include "ui/editor-next/PasteRules.h"

#include "core/markdown/DocumentStructure.h"
#include "ui/editor-next/SelectionRules.h"

using namespace Qt::StringLiterals;
using DeletionRules::BlockEdge;
using DeletionRules::Replace;

namespace {

Replace putting(const QString &text, TextRange replaced) { return {replaced, text, replaced.location + text.size()}; }

/// Whether a text begins with the marker of a heading, an item, a quote.
bool hasMarker(const QString &text, bool isQuote)
{
    const StructureLine first = DocumentStructure(QStringView(text).left(text.indexOf(u'\n'))).lines.first();
    return first.kind.marker > 0 && (!isQuote || first.kind.type == StructureLineKind::Quote);
}

} // namespace

Replace PasteRules::fitting(const EditorContext &context, TextRange replaced, const QString &text)
{
    const auto edge = replaced.isEmpty() ? DeletionRules::blockEdge(context, replaced.location) : std::nullopt;
    // The caret goes before the added break, at the end of the pasted text.
    if (edge == BlockEdge::Start)
        return {replaced, text + u'\n', replaced.location + text.size()};
    if (edge == BlockEdge::Between)
        return {replaced, u'\n' + text + u'\n', replaced.location + 1 + text.size()};
    if (edge == BlockEdge::End)
        return putting(u'\n' + text, replaced);

    const StructureLine &line = context.lines.lineAt(replaced.location);
    const qsizetype start = SelectionRules::textStart(context, line);
    // At the start of a title, a pasted "# " is dropped.
    if (context.lines.isTitle(line))
        return putting(replaced.location == start && text.startsWith(u"# "_s) ? text.sliced(2) : text, replaced);
    // Items can stand in a quote.
    if (line.codeBlock || !hasMarker(text, line.kind.type == StructureLineKind::Quote && replaced.location == start))
        return putting(text, replaced);
    const bool isWhole = text.endsWith(u'\n');
    if (replaced.location > start) {
        if (!text.contains(u'\n'))
            return putting(text, replaced);
        // The line already ends here, so a final break in the pasted text would leave an empty
        // line: "- a\n" behind "- x" goes in as "\n- a".
        const bool isAtEnd = replaced.end() == context.lines.lineAt(replaced.end()).contentEnd();
        return putting(u'\n' + (isWhole && isAtEnd ? text.chopped(1) : text), replaced);
    }
    // Whole lines go in above this one, which keeps its marker.
    if (isWhole && replaced.isEmpty())
        return putting(text, {line.start, 0});
    // The pasted marker takes the place of the line's own: "- b" at offset 2 of "- x" replaces
    // from 0 and gives "- bx".
    return putting(text, TextRange::between(std::min(start, line.start + line.kind.indent), replaced.end()));
}
