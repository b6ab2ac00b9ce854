#pragma once

#include "core/markdown/InlineSpan.h"

#include <QList>
#include <QStringView>

namespace InlineMarks {

/// The inline spans around a place of a line, without its ends.
QList<InlineSpan> around(qsizetype place, QStringView text, bool hasTitle);

} // namespace InlineMarks
