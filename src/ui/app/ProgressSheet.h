#pragma once

#include <QDialog>
#include <QTimer>

class QLabel;
class QProgressBar;
class QPushButton;

/// How far something is, over the window, with a button to stop it. Comes up when it takes its time.
class ProgressSheet : public QDialog {
    Q_OBJECT
public:
    ProgressSheet(const QString &windowTitle, QWidget *window);

    /// A total of 0: nobody knows how long it takes.
    void tell(const QString &title, int done = 0, int total = 0);
    void end();
    /// The sheet stays until all has ended.
    void reject() override;

signals:
    void stopped();

private:
    QLabel *m_title;
    QProgressBar *m_bar;
    QLabel *m_count;
    QPushButton *m_cancel;
    QTimer m_patience;
};
