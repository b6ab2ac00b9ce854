#pragma once

#include <QObject>

/// Tells the event loop when the system asks the program to end: SIGTERM, SIGINT and SIGHUP. There is one of it.
class TerminationSignals : public QObject {
    Q_OBJECT
public:
    explicit TerminationSignals(QObject *parent = nullptr);

signals:
    void received();
};
