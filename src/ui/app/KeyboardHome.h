#pragma once

#include <QList>
#include <QObject>
#include <QPointer>

class QMenuBar;
class QWidget;
class QWindow;

/// Whoever types sees the letters where they typed before, whatever has opened and closed meanwhile.
///
/// When the place that has the keyboard goes, Qt gives it to what comes next in the order of the Tab key, or to nothing. The one here
/// knows the places that had it, and gives it back to the latest that is still there. A window that has it itself, so that keys are for
/// none of its places, keeps it until its next message is closed.
class KeyboardHome : public QObject {
    Q_OBJECT
public:
    explicit KeyboardHome(QObject *parent = nullptr);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void focusChanged(QWidget *before, QWidget *now);
    /// In that window, or in any.
    QWidget *latestPlace(const QWidget *window = nullptr) const;
    void giveBack(const QWidget &window) const;
    void leave(QMenuBar *bar) const;
    void windowCloses(QWidget &window) const;

    QList<QPointer<QWidget>> m_places; ///< the latest last
    bool m_isBarPressed = false;       ///< The menu bar was opened with the mouse.
};
