#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>

/// Bold and the like that run over line ends. Commands know the styles of a line only from its own marks.
namespace StylesOverLines {

struct Parted {
    QString text;
    TextRange selection;
};
/// A text in which each line has marks of its own for the styles that run through a selection; nothing where none does.
std::optional<Parted> parted(TextRange selection, QStringView text);

} // namespace StylesOverLines
