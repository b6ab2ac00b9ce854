#pragma once

#include <QObject>
#include <QString>

class QDBusMessage;

/// IBus shows its candidates beside the word being converted also on enlarged screens: it counts pixels, and Qt tells it other units.
class CandidatePlace : public QObject {
    Q_OBJECT
public:
    CandidatePlace();

private slots:
    void hear(const QDBusMessage &composed);

private:
    void tell();

    QString m_talk; ///< What IBus calls its talk with Qt: known once something is composed.
};
