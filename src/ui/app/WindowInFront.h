#pragma once

class QWidget;

/// Brings a window before all others. The keyboard goes to it, or to the dialog that keeps it waiting; answers which of them.
QWidget *bringToFront(QWidget &window);

/// The dialog that keeps a window waiting; the window itself if there is none.
QWidget *dialogOver(QWidget &window);
