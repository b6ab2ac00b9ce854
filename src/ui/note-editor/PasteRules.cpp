#include "ui/note-editor/PasteRules.h"

#include "core/markdown/DocumentStructure.h"
#include "ui/note-editor/SelectionRules.h"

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

/// Whether a text begins with a table or a code block, which only are some with lines of their own.
bool beginsBlock(const QString &text)
{
    const qsizetype firstEnd = text.indexOf(u'\n');
    if (firstEnd < 0)
        return false;
    const StructureLine first = DocumentStructure(QStringView(text).left(text.indexOf(u'\n', firstEnd + 1))).lines.first();
    return first.table || first.codeBlock;
}

} // namespace

Replace PasteRules::fitting(const EditorContext &context, TextRange replaced, const QString &text)
{
    const auto edge = replaced.isEmpty() ? DeletionRules::blockEdge(context, replaced.location) : std::nullopt;
    if (edge == BlockEdge::Start)
        return {replaced, text + u'\n', replaced.location + text.size()};
    if (edge == BlockEdge::Between)
        return {replaced, u'\n' + text + u'\n', replaced.location + 1 + text.size()};
    if (edge == BlockEdge::End)
        return putting(u'\n' + text, replaced);

    const StructureLine &line = context.lines.lineAt(replaced.location);
    const qsizetype start = SelectionRules::textStart(context, line);
    if (context.lines.isTitle(line))
        return putting(replaced.location == start && text.startsWith(u"# "_s) ? text.sliced(2) : text, replaced);
    const bool isInQuote = line.kind.type == StructureLineKind::Quote && replaced.location == start; // where items can stand
    const bool isBlock = !isInQuote && beginsBlock(text);
    if (line.codeBlock || !(isBlock || hasMarker(text, isInQuote)))
        return putting(text, replaced);
    const bool isWhole = text.endsWith(u'\n');
    const bool isAtEnd = replaced.end() == context.lines.lineAt(replaced.end()).contentEnd();
    if (isBlock && !isWhole && !isAtEnd)
        return fitting(context, replaced, text + u'\n');
    if (replaced.location > start) {
        if (!text.contains(u'\n'))
            return putting(text, replaced);
        return putting(u'\n' + (isWhole && isAtEnd ? text.chopped(1) : text), replaced);
    }
    if (isWhole && replaced.isEmpty())
        return putting(text, {line.start, 0});
    return putting(text, TextRange::between(std::min(start, line.start + line.kind.indent), replaced.end()));
}
