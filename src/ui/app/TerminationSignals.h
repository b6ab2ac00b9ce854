#pragma once

#include <QObject>

/// Tells the event loop when the system asks the program to end: SIGTERM, SIGINT and SIGHUP. While a note is opened from a silent
/// disk, nobody hears of that: ten seconds later the program ends by itself, if all texts are safe. There is one of it.
class TerminationSignals : public QObject {
    Q_OBJECT
public:
    explicit TerminationSignals(QObject *parent = nullptr);

signals:
    void received();
};
