#pragma once

#include <QFile>

/// Of this process, by a key of its status file: "VmRSS", what it takes now, or "VmHWM", the most it ever took.
inline long residentMegabytes(const char *key)
{
    QFile status(QStringLiteral("/proc/self/status"));
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    for (const QByteArray &line : status.readAll().split('\n'))
        if (line.startsWith(key))
            return line.simplified().split(' ').value(1).toLong() / 1024;
    return 0;
}
