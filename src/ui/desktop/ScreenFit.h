#pragma once

#include <QObject>
#include <QSize>

class QWidget;

/// Fits a window to the screen that it is on, wherever it goes.
class ScreenFit : public QObject {
public:
    /// `least`: how small the window may be made, unless its screen has less room. `inTile`: what its content can do with, where the
    /// desktop gives it no more.
    ScreenFit(QWidget &window, QSize least, QSize inTile);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void fit();
    void shrink();

    QWidget &m_window;
    const QSize m_least, m_inTile;
};
