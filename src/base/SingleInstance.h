#pragma once

#include "base/FileReference.h"

#include <QLocalServer>
#include <QObject>
#include <QStringList>

#include <chrono>
#include <functional>
#include <memory>

/// Lets one process of the program run for each user; a second start hands over what it was asked for.
class SingleInstance : public QObject {
    Q_OBJECT

public:
    /// What a desktop gives to the program that it starts: the right to come to the front, which also ends the busy pointer.
    static constexpr char mayComeForward[] = "XDG_ACTIVATION_TOKEN";

    explicit SingleInstance(const QString &name = QStringLiteral("vantu"), QObject *parent = nullptr);
    ~SingleInstance() override;

    /// True: this process is the first and hears of later starts. False: another one took over `arguments`.
    ///
    /// One that is ending is waited for, since it may still write; one that answers nobody, only as long as `patience` lasts.
    bool claim(const QStringList &arguments, std::chrono::milliseconds patience = std::chrono::seconds(10));
    /// Whether another start waits for this process, which has no time for it. For any thread.
    bool isAwaited() const;
    /// Asked when the program was started again. True: this process ends now, and the other one, which gets no answer, takes its place.
    std::function<bool()> makesRoom;

signals:
    /// The program was started again, in `folder`, from which relative paths count.
    void startedAgain(const QStringList &arguments, const QString &folder);

private:
    bool handOver(const QStringList &arguments, std::chrono::milliseconds patience) const;
    void receive();

    const QString m_path;
    std::unique_ptr<QLocalServer> m_server;
    std::optional<FileReference> m_socket; ///< which the server has made
};
