#pragma once

class EditorHost;

/// Gives an editor's surface its tools. The order counts: what one takes, the next never sees.
void addEditorTools(EditorHost &host);
