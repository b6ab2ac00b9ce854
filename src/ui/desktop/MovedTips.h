#pragma once

#include <QObject>
#include <QPointer>

class QWidget;

/// On Wayland, a tool tip or a list beside the text stays where it was when it came up, wherever Qt moves it then. So it comes up anew.
class MovedTips : public QObject {
public:
    /// Nothing elsewhere.
    static void follow(QObject &application);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    using QObject::QObject;

    QPointer<QWidget> m_moved; ///< That is dealt with once all of its moves are through.
};
