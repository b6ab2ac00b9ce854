#pragma once

#include <QToolButton>

#include <functional>

/// A symbol that opens a menu, and shows no arrow for it. The menu is filled anew each time.
class MenuButton : public QToolButton {
    Q_OBJECT
public:
    MenuButton(const QString &symbol, const QString &title, const std::function<void(QMenu &menu)> &fill, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
};
