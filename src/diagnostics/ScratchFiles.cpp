/*
 * Writes and reads files for checks, and can block the folder for the program's state while a
 * NoRescue lives.
 */
#include "diagnostics/ScratchFiles.h"

#include "base/AppFolders.h"
#include "diagnostics/SelfTest.h"

#include <QDir>
#include <QFile>

using namespace Qt::StringLiterals;

void ScratchFiles::write(const QString &path, const QByteArray &bytes)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    // Flushed here so that an error in writing out the buffer, such as a full disk, is reported
    // and not lost when the file closes.
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush())
        throw SelfTest::Missing(path + u": "_s + file.errorString());
}

QString ScratchFiles::read(const QString &path)
{
    QFile file(path);
    // An unreadable file gives a text of its own, which differs from the empty text of an empty
    // file.
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(なし)"_s;
}

ScratchFiles::NoRescue::NoRescue()
{
    // A file refuses everybody, the system's administrator included. Earlier texts may still be on their way there, and make the
    // folder anew.
    QFile file(AppFolders::state());
    QDir().mkpath(QFileInfo(file).path());
    // Another writer may make the folder again between removing and opening, so both are repeated
    // until the file gets the place, at most 1000 times.
    for (int tries = 0; tries < 1000 && !file.isOpen(); ++tries) {
        QDir(file.fileName()).removeRecursively();
        file.open(QIODevice::WriteOnly);
    }
    if (!file.isOpen())
        throw SelfTest::Missing(file.fileName() + u": "_s + file.errorString());
}

// Removes only the file that held the place, after which the folder can be made again.
ScratchFiles::NoRescue::~NoRescue() { QFile::remove(AppFolders::state()); }
