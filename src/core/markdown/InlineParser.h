#pragma once

#include "base/Pattern.h"
#include "core/markdown/InlineSpan.h"

#include <QList>

/// A fast look at one line's markup: ten constructs, never nested.
namespace InlineParser {

/// The spans within a range, normally a line's contents, in order and without overlaps.
QList<InlineSpan> parse(QStringView text, TextRange range);

} // namespace InlineParser

namespace InlineSyntax {

const Pattern &escapeRegex();
const Pattern &angleLinkRegex(); ///< 1: the address
const Pattern &htmlTagRegex();
const Pattern &htmlPartRegex();  ///< 1: the tag's name, 2: an attribute's name, 3: its value

} // namespace InlineSyntax
