#pragma once

#include "core/markdown/EditResult.h"

/// How far lines are set in, as the lines around them are.
namespace Indentation {

/// By how much the nested items of a list stand behind their parents, those next to a place first. A tab where there are none.
QString listStep(qsizetype place, QStringView text);
/// What the lines of a code block begin with that stands in an item, by the line with its opening marks.
QString ofCode(QStringView fence);
/// A line without one step, or what it has of it.
QStringView without(QStringView step, QStringView line);

/// Tab and its reverse in code: `code` holds the lines between the fences. Selected lines are moved; elsewhere Tab is typed.
EditResult inCode(bool further, TextRange selection, TextRange code, QStringView text, bool isFrontMatter);

} // namespace Indentation
