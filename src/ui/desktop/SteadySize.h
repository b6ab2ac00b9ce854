#pragma once

#include <QObject>
#include <QSize>
#include <QTimer>

class QWidget;

/// X11 brings a window to a screen of another scale with as many pixels as before. This one stays as large as it looks.
class SteadySize : public QObject {
public:
    explicit SteadySize(QWidget &window);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget &m_window;
    qreal m_scale = 1;
    QSize m_size; ///< on the screen before
    QTimer m_hasArrived;
};
