#pragma once

class QFileDialog;

/// The list of Qt's own panel for files: its names get what room there is, sizes and dates can be read whole, and say the same as in
/// the rest of the program, whatever language the desktop speaks. The types are left out: names have their endings. The desktop's
/// own panel has no such list.
void fitPanelColumns(QFileDialog &panel);
