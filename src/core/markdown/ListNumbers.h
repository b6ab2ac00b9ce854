#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/ListContinuation.h"

#include <QList>

/// The numbers of ordered lists.
namespace ListNumbers {

// Where items come and go, those below go on counting. What didn't count before is meant as it is: a year, or a date.

/// Whether the lines of an edit have changed places: those that somebody moves, and their neighbour.
enum class Swap { None, Up, Down };
/// The numbers once an edit has changed the depth or the order of whole lines; nothing when they are right. What leaves a list begins
/// with 1 one level deeper, and what comes into one counts with it.
std::optional<TextReplacement> inOrder(const TextReplacement &edit, Swap swap, QStringView before, QStringView after);

/// The items below `start`, each with the next number, as long as they count on from `expected`.
std::optional<TextReplacement> movedUp(qsizetype start, const ListContinuation::Match::Ordered &expected, QStringView text);
/// The numbers below a range that is going to be deleted.
QList<TextReplacement> without(TextRange deleted, QStringView text);
/// An edit that takes the marker of a line, with the numbers below: those that they had before the item was begun.
TextReplacement withoutItem(const TextReplacement &edit, TextRange line, QStringView text);
/// The items in a range that was put into the text, and those below.
std::optional<TextReplacement> with(TextRange inserted, QStringView text);

} // namespace ListNumbers
