#pragma once

#include "ui/note-editor/EditorManner.h"

/// The older editor: it knows less markup, and shows the fences of code.
const EditorManner &classicManner();

/// The one of the two that notes are shown with.
const EditorManner &chosenManner();
/// The same for files that aren't Markdown: they show what they hold, letter by letter.
const EditorManner &plainManner();
