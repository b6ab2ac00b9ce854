#pragma once

class EditorHost;
class FilePaste;

/// Gives an editor's surface its tools. The order counts: what one takes, the next never sees. Answers the one that may still have
/// something to write when the note is closed.
FilePaste &addEditorTools(EditorHost &host);
