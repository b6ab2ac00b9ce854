// Neutral answers until the open notes are built; each file that is written takes its part from here.
#include "core/workspace/Workspace.h"

void Workspace::newNote() {}
void Workspace::newNote(const NoteSummary &) {}
void Workspace::newTemplate() {}
void Workspace::showTemplates() {}
