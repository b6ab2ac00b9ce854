#pragma once

#include <QElapsedTimer>
#include <QObject>

/// Tells when somebody touches mouse or keyboard again after a while. The notes may have been written at another computer since,
/// and no window system tells of people who come back to a window that was in front all the time.
class Pauses : public QObject {
    Q_OBJECT
public:
    explicit Pauses(QObject *parent = nullptr);

signals:
    void ended();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;

    QElapsedTimer m_quiet; ///< since the last touch
};
