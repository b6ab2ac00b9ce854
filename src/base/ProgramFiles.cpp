/*
 * Looks in the process's own memory map for code whose file is gone from its path, and hands out
 * real paths only while none is found. The program's own files are asked about until the first
 * hit, which is remembered for good; loadable looks for the shared libraries each time before it
 * leaves the rest to usable.
 */
#include "base/ProgramFiles.h"

#include "base/FileContents.h"

#include <QByteArrayView>
#include <QCoreApplication>
#include <QFile>

#include <algorithm>
#include <atomic>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// An update puts new files in the place of the old ones, which stay in memory, but have no name any more. Asks about the former path of
/// each that holds code.
bool isAnyReplaced(const std::function<bool(QByteArrayView path)> &counts)
{
    constexpr QByteArrayView gone = " (deleted)";
    // A map that can't be read gives no matching line, so nothing counts as replaced.
    const QList<QByteArray> lines = FileContents::read("/proc/self/maps").value_or(QByteArray()).split('\n');
    return std::ranges::any_of(lines, [&](const QByteArray &line) {
        const qsizetype path = line.indexOf('/');
        return path > 0 && line.endsWith(gone) && line.contains(" r-xp ") && counts(QByteArrayView(line).sliced(path).chopped(gone.size()));
    });
}

bool isOurs(QByteArrayView path)
{
    // With the slash at the end, /opt/app doesn't match /opt/app2/tool.
    static const QByteArray folder = QFile::encodeName(QCoreApplication::applicationDirPath() + u'/');
    return path.startsWith(folder);
}

bool isShared(QByteArrayView path)
{
    const QByteArrayView name = path.sliced(path.lastIndexOf('/') + 1);
    return std::ranges::any_of(std::initializer_list<QByteArrayView>{"libQt6", "libav", "libsw"}, [&](QByteArrayView start) { return name.startsWith(start); });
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
    if (!isKnown && isAnyReplaced(isOurs))
        isKnown = true;
    return isKnown;
}

QString ProgramFiles::usable(const QString &part)
{
    static std::atomic<bool> isTold = false;
    if (!areReplaced())
        return part;
    // The exchange lets a single thread through, so warning and signal come once.
    if (!isTold.exchange(true)) {
        qWarning("The program was updated: no more parts of it are loaded until it starts again");
        emit replaced();
    }
    // Nothing can lie below a plain file, so opening this path fails.
    return part + "/replaced"_L1;
}

QString ProgramFiles::loadable(const QString &library)
{
    return isAnyReplaced(isShared) ? library + "/replaced"_L1 : usable(library);
}
