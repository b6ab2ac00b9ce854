#pragma once

#include "ui/writing/NoteSurroundings.h"

#include <memory>

class QMimeData;

/// What is copied in a note knows where it comes from, so that its links and pictures are found from wherever it is pasted.
namespace CopiedLinks {

void tellOrigin(QMimeData &data, const NoteSurroundings &note);
bool isFrom(const QMimeData &data, const NoteSurroundings &note);
/// The same data for another note; nothing when it can be pasted as it is.
std::unique_ptr<QMimeData> brought(const QMimeData &data, const NoteSurroundings &note);

} // namespace CopiedLinks
