#pragma once

#include "ui/note-editor/EditorManner.h"

/// The older editor: it knows less markup, and shows the fences of code.
const EditorManner &classicManner();

/// The one of the two that notes are shown with.
const EditorManner &chosenManner();
