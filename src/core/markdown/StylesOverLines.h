#pragma once

#include "core/markdown/DocumentStructure.h"

#include <optional>

/// Where bold and the like run over line ends.
namespace StylesOverLines {

/// Longer runs of lines are no prose: no style crosses their line ends.
inline constexpr qsizetype longestParagraph = 20'000;

/// Whether a style may cross the ends of a line. Rows of images and files are text here, whether they are drawn or not.
bool isPlain(const StructureLine &line);
/// The plain lines around a line, if there are several; of very many, those that are near.
std::optional<TextRange> paragraphAround(const DocumentStructure &structure, qsizetype line);

} // namespace StylesOverLines
