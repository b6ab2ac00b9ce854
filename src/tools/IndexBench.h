#pragma once

#include "core/notes/NoteSummary.h"

/// Measures the note index on a real folder, and writes down all that it knows, so that two builds can be compared.
namespace IndexBench {

/// "--indexbench launch|save|edit|dump FOLDER [ARGUMENT]". Answers the exit status.
int run(const QStringList &operands);

QString dump(QList<NoteSummary> notes);

} // namespace IndexBench
