#pragma once

#include "core/markdown/Letters.h"

#include <optional>

/// Marks that hold around the letters that are left: none beside a blank, backticks longer than those in code, no underscore within a
/// word, no brackets around half an address.
namespace FittingMarks {

/// What lies around the letters on both sides of a place between them.
const Letters::Marks &before(const Letters &line, size_t index);
const Letters::Marks &behind(const Letters &line, size_t index);
/// The marks there in the text that was read, where they are still what they were.
std::optional<TextRange> kept(const Letters &line, size_t index);

/// `caretInCode`: who has just deleted a word at the end of code there goes on in that. `crosses`: as in `LetterJoint`.
void fit(Letters &line, std::optional<size_t> caretInCode = {}, bool crosses = false);
/// Longer backticks for the code around a letter.
void lengthen(Letters &line, size_t letter);

} // namespace FittingMarks
