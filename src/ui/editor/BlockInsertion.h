#pragma once

#include "core/markdown/EditResult.h"

class EditorHost;

/// How Markdown that stands on a line of its own, such as a picture or a card, comes into a text in place of a range.
/// Pictures go beside others where the range is a place among those.
EditResult insertedBlock(EditorHost &host, TextRange range, const QString &markdown);
