#pragma once

#include <QObject>
#include <QString>

/// Parts of the program that are loaded or started while it runs. After an update, those on the disk are of another build than what
/// runs, and could crash it.
class ProgramFiles : public QObject {
    Q_OBJECT
public:
    static ProgramFiles &shared();
    /// Whether the program itself was replaced since it started. What the system has of other libraries doesn't count.
    static bool areReplaced();

    /// The path of a program of our own as it is; once they were replaced, one where nothing lies.
    QString usable(const QString &part);
    /// The same for a library that is loaded into this process, and shares Qt's and FFmpeg's with it: these count, too.
    QString loadable(const QString &library);

signals:
    /// Once, when the program itself was found replaced; perhaps from another thread.
    void replaced();

private:
    ProgramFiles() = default;
};
