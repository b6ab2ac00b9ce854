#include "base/ProgramFiles.h"

#include "base/FileContents.h"

#include <QByteArrayView>
#include <QFile>

#include <atomic>

namespace {

/// An update puts new files in the place of the old ones, which stay in memory, but have no name any more.
bool isReplaced()
{
    constexpr QByteArrayView gone = " (deleted)";
    const QByteArray program = QFile::encodeName(QFile::symLinkTarget("/proc/self/exe"));
    for (const QByteArray &line : FileContents::read("/proc/self/maps").value_or(QByteArray()).split('\n')) {
        // Drivers and interpreters keep code in files without a name, too.
        if (line.endsWith(gone) && line.contains(" r-xp ") && (line.contains(".so") || line.endsWith(program)))
            return true;
    }
    return false;
}

} // namespace

ProgramFiles &ProgramFiles::shared()
{
    static ProgramFiles files;
    return files;
}

bool ProgramFiles::areReplaced()
{
    static std::atomic<bool> isKnown = false; // they don't come back
    if (!isKnown && isReplaced())
        isKnown = true;
    return isKnown;
}

QString ProgramFiles::usable(const QString &part)
{
    static std::atomic<bool> isTold = false;
    if (!areReplaced())
        return part;
    if (!isTold.exchange(true)) {
        qWarning("The program was updated: no more parts of it are loaded until it starts again");
        emit replaced();
    }
    return part + QLatin1String("/replaced");
}
