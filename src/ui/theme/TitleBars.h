#pragma once

#include <QObject>

#include <xcb/xcb.h>

class QWidget;

/// Desktops draw a title bar that is as dark as the window below it, once that says what it is.
class TitleBars : public QObject {
public:
    static void follow(QObject &application);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    explicit TitleBars(QObject *parent);
    void tellOfAll() const;
    void tell(const QWidget &window) const;

    xcb_connection_t *const m_server; ///< null where windows aren't X11's
    xcb_atom_t m_variant = XCB_ATOM_NONE, m_text = XCB_ATOM_NONE, m_plasmaColours = XCB_ATOM_NONE;
};
