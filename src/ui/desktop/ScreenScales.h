#pragma once

#include <QObject>
#include <QTimer>

struct GnomeScreens;

/// X11 knows one scale for all screens. GNOME tells that of each, so that a window is as large as it should be on a laptop's own fine
/// screen and on the coarser one beside it.
class ScreenScales : public QObject {
public:
    /// Before any window.
    ScreenScales();

private:
    void ask();
    static void apply(const GnomeScreens &known);

    QTimer m_settled;
};
