#pragma once

class DocumentSession;
class QMenu;

/// The ways of the open note out of the program.
void fillNoteShareMenu(QMenu &menu, DocumentSession &note);
/// Those into a file and onto paper, for any menu.
void addExports(QMenu &menu);
