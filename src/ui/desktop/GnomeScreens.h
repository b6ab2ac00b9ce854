#pragma once

#include <QPoint>

#include <optional>
#include <vector>

class QDBusMessage;

/// What GNOME tells of the screens.
struct GnomeScreens {
    struct Screen {
        QPoint place; ///< its upper left corner, as X11 programs count
        double scale = 1;
    };

    std::vector<Screen> screens;
    int x11Scale = 1;      ///< what X11 programs are told for all of them
    bool inPixels = false; ///< else X11 programs are drawn small, and enlarged

    /// Nothing where no GNOME answers.
    static std::optional<GnomeScreens> ask();
    static QDBusMessage question();
    static std::optional<GnomeScreens> read(const QDBusMessage &answer);
};
