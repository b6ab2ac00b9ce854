#pragma once

#include <QDialog>
#include <QTimer>

class Imports;
class QLabel;
class QProgressBar;
class QPushButton;

/// How far an import is, over the window, with a button to stop it. Comes up when one takes its time, and goes with it.
class ImportSheet : public QDialog {
    Q_OBJECT
public:
    ImportSheet(Imports &imports, QWidget *window);

    void reject() override;

private:
    void update();

    Imports &m_imports;
    QLabel *m_title;
    QProgressBar *m_bar;
    QLabel *m_count;
    QPushButton *m_cancel;
    QTimer m_patience;
};
