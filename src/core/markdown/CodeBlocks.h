#pragma once

#include "core/markdown/EditResult.h"

#include <QList>

/// Code between fences, found and made.
namespace CodeBlocks {

struct Fences {
    TextRange open; ///< the line of the opening fence, terminator included
    TextRange close;
};
/// Those of the closed code block whose lines hold a location. A fence that nothing closes doesn't hide the blocks below it.
std::optional<Fences> closedAt(qsizetype location, QStringView text);

/// A text whose last code block ends with it, if need be by a fence of its own: what it is put before stays text.
QString closed(const QString &text);
/// Makes the selection a code block, or plain text again.
std::optional<EditResult> toggle(TextRange selection, QStringView text, bool hasTitle);
/// For a text typed at the end of a line that thereby becomes the fence below it: the caret goes there, and the line is gone.
std::optional<EditResult> closeFence(qsizetype caret, QStringView typed, QStringView text);
/// What makes the fences of a block long enough for a text to stand in it; the last one first.
QList<TextReplacement> longerFences(const Fences &block, QStringView inside, QStringView text);

} // namespace CodeBlocks
