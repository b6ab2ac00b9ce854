#pragma once

#include <QStringList>

class QMenu;
class Workspace;

/// What the list offers for the notes that were clicked: never none.
void fillNoteMenu(QMenu &menu, Workspace &workspace, const QStringList &notes);
