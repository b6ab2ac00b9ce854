#pragma once

#include "ui/theme/HeaderButton.h"

#include <functional>

/// A symbol that opens a menu, and shows no arrow for it. The menu is filled anew each time.
class MenuButton : public HeaderButton {
    Q_OBJECT
public:
    MenuButton(const QString &symbol, const QString &title, const std::function<void(QMenu &menu)> &fill, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
    /// These buttons stand at the right: their menus end where they do, before the desktop has to push them back.
    bool eventFilter(QObject *watched, QEvent *event) override;
};
