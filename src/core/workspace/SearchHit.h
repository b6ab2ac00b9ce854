#pragma once

#include "base/TextRange.h"

#include <QStringList>

#include <optional>

namespace SearchHit {

/// Where an opened note shows the first of the searched words: after its title, which is seen anyway.
std::optional<TextRange> first(const QStringList &terms, QStringView note);

} // namespace SearchHit
