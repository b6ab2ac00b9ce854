#pragma once

#include "base/Pattern.h"

/// Patterns of markup inside a line.
namespace InlineSyntax {

const Pattern &escapeRegex();
const Pattern &angleLinkRegex(); ///< 1: the address
const Pattern &htmlTagRegex();
const Pattern &htmlPartRegex();  ///< 1: the tag's name, 2: an attribute's name, 3: its value

} // namespace InlineSyntax
