#pragma once

#include <QLocalServer>
#include <QObject>
#include <QStringList>

/// Lets one process of the program run for each user; a second start hands over what it was asked for.
class SingleInstance : public QObject {
    Q_OBJECT

public:
    explicit SingleInstance(const QString &name = QStringLiteral("vantu"), QObject *parent = nullptr);

    /// True: this process is the first and hears of later starts. False: another one took over `arguments`.
    bool claim(const QStringList &arguments);

signals:
    /// The program was started again, in `folder`, from which relative paths count.
    void startedAgain(const QStringList &arguments, const QString &folder);

private:
    bool handOver(const QStringList &arguments) const;
    void receive();

    const QString m_path;
    QLocalServer m_server;
};
