/*
 * Hands files and addresses to the desktop's programs, except that a file which opening would run
 * is only shown in the file manager. An address that names a local file takes the same way as a
 * file, so the same check applies to it. The check reads the disk and therefore goes through
 * askDrive; its answer picks one of three ways.
 */
#include "ui/desktop/OtherPrograms.h"

#include "base/AskDrive.h"
#include "base/LocalFile.h"
#include "base/Presence.h"
#include "ui/desktop/DesktopOpener.h"
#include "ui/desktop/FileManager.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

bool OtherPrograms::isRunByOpening(const QString &file)
{
    static const QStringList programs{
        u"application/x-desktop"_s, u"application/x-executable"_s, u"application/x-sharedlib"_s, u"application/x-pie-executable"_s,
        // Run where Wine or Java is installed.
        u"application/x-ms-dos-executable"_s, u"application/x-msdownload"_s, u"application/vnd.microsoft.portable-executable"_s,
        u"application/x-msi"_s, u"application/x-bat"_s, u"application/x-ms-shortcut"_s, u"text/vbscript"_s,
        u"application/x-java-archive"_s, u"application/x-java-jnlp-file"_s, u"application/x-java"_s};
    const auto isProgram = [](const QString &path) {
        // inherits() also holds for parent types, so a shell script counts by way of
        // application/x-executable.
        const QMimeType type = QMimeDatabase().mimeTypeForFile(path);
        // It counts as JavaScript there.
        return !type.inherits(u"application/json"_s) && std::ranges::any_of(programs, [&](const QString &program) { return type.inherits(program); });
    };
    // A link may call itself otherwise.
    const QString target = QFileInfo(file).canonicalFilePath();
    // Both names count: a link notes.txt that leads to run.desktop is found out by its target. The
    // target is empty where the link leads nowhere.
    return isProgram(file) || (!target.isEmpty() && target != file && isProgram(target));
}

void OtherPrograms::open(const QString &file)
{
    struct Look {
        // A Look that nobody has filled in leads to the file manager, not to opening.
        bool isMissing = false, isRun = true;
    };
    askDrive([file] { return Look{presenceOf(file) == Presence::Missing, isRunByOpening(file)}; }, qApp, [file](const Look &look) {
        if (look.isMissing)
            DesktopOpener::tellMissing(file);
        else if (look.isRun)
            FileManager::show({file});
        else
            DesktopOpener::open(QUrl::fromLocalFile(file));
    }).isThere();
}

bool OtherPrograms::isHarmless(const QUrl &address)
{
    // QUrl keeps schemes in lower case, so HTTP: matches, too. An address without a scheme
    // doesn't.
    return QStringList{u"http"_s, u"https"_s, u"mailto"_s}.contains(address.scheme());
}

void OtherPrograms::open(const QUrl &address)
{
    if (const auto file = localFile(address))
        open(*file);
    else
        DesktopOpener::open(address);
}
