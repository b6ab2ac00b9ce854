#pragma once

#include <QDialog>

/// What the program is built on, and under which terms.
class LicenseWindow : public QDialog {
    Q_OBJECT
public:
    /// The one window, made when it is first asked for.
    static void open(QWidget *parent);

private:
    explicit LicenseWindow(QWidget *parent);
};
