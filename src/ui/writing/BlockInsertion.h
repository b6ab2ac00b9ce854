#pragma once

#include "core/markdown/EditResult.h"

#include <QString>

class EditorHost;

/// Marks a text on the clipboard that was copied as what is drawn in its place.
inline const QString drawnBlockType = QStringLiteral("application/x-vantu-block");

/// How Markdown that stands on a line of its own, such as a picture or a card, comes into a text in place of a range.
/// Pictures go beside others, or take the place of one, where the range lies among those.
EditResult insertedBlock(EditorHost &host, TextRange range, const QString &markdown);
