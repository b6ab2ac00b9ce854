#pragma once

#include <QObject>
#include <QString>

/// Parts of the program that are loaded or started while it runs. After an update, those on the disk are of another build than what
/// runs, and could crash it.
class ProgramFiles : public QObject {
    Q_OBJECT
public:
    static ProgramFiles &shared();
    /// Whether the program or a library in use was replaced since it started.
    static bool areReplaced();

    /// The path of such a part as it is; once they were replaced, one where nothing lies.
    QString usable(const QString &part);

signals:
    /// Once, when that was found out; perhaps from another thread.
    void replaced();

private:
    ProgramFiles() = default;
};
