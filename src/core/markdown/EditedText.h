#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/ListNumbers.h"

/// What the editing commands share.
///
/// A command is what a key or a menu item does to a note. It changes nothing itself, but answers one replacement and a
/// selection. Lines end at LF, CR, CR LF and U+2029, as in the visible editor. `hasTitle` tells that the note's first heading
/// is shown as its title; commands leave that line where and what it is, and the front matter, too. A selection that reaches
/// beyond the text, or into the middle of a character, is put right first.
namespace EditedText {

struct Line {
    TextRange range;           ///< with the terminator
    qsizetype contentsEnd = 0; ///< where the terminator starts
    QStringView text;          ///< without the terminator
};
/// The line that holds a location.
Line line(qsizetype location, QStringView text);
/// The block marker at a line's start; it stays outside of all styles, and so does the kind of a callout.
qsizetype leadLength(QStringView line);

/// The selection, cut to the text, with both ends between characters.
TextRange within(TextRange selection, QStringView text);
/// The selection without the line feeds at its end, so that whole selected lines don't drag the next one along.
TextRange withoutTrailingLineFeeds(TextRange selection, QStringView text);

/// The selection without the front matter that it reaches into from below. A selection within it stays.
TextRange withoutFrontMatter(TextRange selection, QStringView text);
/// Whether a position lies on a line of the front matter. A block made there would end it, and the note would lose its title.
bool isInFrontMatter(qsizetype position, QStringView text);

/// The whole lines that a selection touches.
struct Block {
    TextRange range;
    QStringView text;       ///< without the last line's terminator
    QStringView terminator; ///< empty when the text ends without one
};
Block block(TextRange selection, QStringView text);

/// The title line, without its terminator, of a note that shows one.
std::optional<TextRange> titleLine(QStringView text, bool hasTitle);

/// An edit of whole lines, and the numbers of the lists around them, as one replacement. `selection`: after the edit.
EditResult withNumbersInOrder(const TextReplacement &edit, TextRange selection, QStringView text, ListNumbers::Swap swap = ListNumbers::Swap::None);
/// The same for lines that are put into a list, which goes on counting if it did so far.
EditResult withNumbersGoingOn(const TextReplacement &edit, TextRange selection, QStringView text);

} // namespace EditedText
