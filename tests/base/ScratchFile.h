#pragma once

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTest>

/// Writes a file as another program would, with the folders above it.
inline void writeScratchFile(const QString &path, const QByteArray &bytes)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(bytes);
}
