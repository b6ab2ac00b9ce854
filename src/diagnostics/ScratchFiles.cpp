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
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush())
        throw SelfTest::Missing(path + u": "_s + file.errorString());
}

QString ScratchFiles::read(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(なし)"_s;
}

ScratchFiles::NoRescue::NoRescue()
{
    QDir(AppFolders::state()).removeRecursively();
    write(AppFolders::state(), {}); // a file refuses everybody, the system's administrator included
}

ScratchFiles::NoRescue::~NoRescue() { QFile::remove(AppFolders::state()); }
