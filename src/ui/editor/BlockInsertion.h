#pragma once

#include "core/markdown/EditResult.h"

class EditorHost;

/// How Markdown that stands on a line of its own, such as a picture or a card, comes into a text in place of the selection.
/// Pictures go beside others where the caret is among those.
EditResult insertedBlock(EditorHost &host, const QString &markdown);
