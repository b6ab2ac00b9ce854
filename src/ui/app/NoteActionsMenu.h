#pragma once

class DocumentSession;
class QMenu;
class Workspace;

/// What can be done with the open note as a whole.
void fillNoteActionsMenu(QMenu &menu, Workspace &workspace, DocumentSession &note);
