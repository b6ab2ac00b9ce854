#pragma once

#include "core/notes/NoteWords.h"

#include <QList>

#include <functional>
#include <utility>

/// Knows notes again in which somebody has deleted or worded anew some of what they said: most of it stands in just one other note. Only
/// what no further note says counts, since those from one template say much alike, and so do copies.
namespace SameNotes {

/// By their positions, before and now.
using Pair = std::pair<qsizetype, qsizetype>;
using Pairs = QList<Pair>;

/// `isNew`: whether two weren't compared before. `others`: all further notes that may say the same.
Pairs find(const QList<NoteWords> &before, const QList<NoteWords> &now, const std::function<bool(const Pair &)> &isNew, const QList<NoteSummary> &others);

} // namespace SameNotes
