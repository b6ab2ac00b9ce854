#pragma once

#include <QProcess>

/// Ends the program and deletes the object, later: a program that reads a file of a silent drive goes on until that answers.
inline void endWithoutWaiting(QProcess *program)
{
    program->disconnect();
    if (program->state() == QProcess::NotRunning)
        return program->deleteLater();
    QObject::connect(program, &QProcess::finished, program, &QObject::deleteLater);
    program->kill();
}
