#pragma once

#include <QObject>
#include <QString>

class QDBusMessage;

/// IBus shows its candidates beside the word being converted. Qt tells it a wrong place on enlarged screens, and on Wayland, where nobody
/// knows where a window is but GNOME.
class CandidatePlace : public QObject {
    Q_OBJECT
public:
    CandidatePlace();

private slots:
    void hear(const QDBusMessage &composed);

private:
    void tell();

    QString m_talk; ///< What IBus calls its talk with Qt: known once something is composed.
    bool m_countsPixels = true; ///< as X11 does
};
