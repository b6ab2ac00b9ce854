#pragma once

#include "core/markdown/InlineSpan.h"

#include <QList>
#include <QStringView>

#include <optional>

namespace InlineMarks {

/// The inline spans around a place of a line, without its ends.
QList<InlineSpan> around(qsizetype place, QStringView text, bool hasTitle);
/// The one that is a link with a text of its own.
std::optional<InlineSpan> linkAround(qsizetype place, QStringView text, bool hasTitle);
/// Whether words have signs that might end such a link when they are put into its text.
bool mayEndLink(QStringView words);

} // namespace InlineMarks
