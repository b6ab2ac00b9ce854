/*
 * Replaces the selection with a block and adds line feeds only where the text around it has no
 * break to use.
 */
#include "core/markdown/BlockInsertion.h"

#include "base/Lines.h"
#include "core/markdown/EditedText.h"

using namespace Qt::StringLiterals;

EditResult BlockInsertion::insert(const QString &markdown, TextRange given, QStringView text)
{
    const TextRange selection = EditedText::within(given, text);
    const Lines::Bounds lines = Lines::paragraphBounds(text, selection);
    const QString before = selection.location > lines.start ? u"\n"_s : QString();
    const bool hasNextLine = selection.end() == lines.contentEnd && lines.end > lines.contentEnd;
    const QString inserted = before + markdown + (hasNextLine ? QString() : u"\n"_s);
    // A break that is already there isn't part of `inserted`, so its length is added: two units
    // for "\r\n".
    const qsizetype caret = selection.location + inserted.size() + (hasNextLine ? lines.end - lines.contentEnd : 0);
    return {TextReplacement{selection, inserted}, {caret, 0}};
}
