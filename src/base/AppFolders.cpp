/*
 * Finds the program's folders from the environment, each once, and keeps the path in a static
 * variable. `prepare` creates them.
 */
#include "base/AppFolders.h"

#include "base/AppIdentity.h"

#include <QDir>
#include <QFile>

using namespace Qt::StringLiterals;

namespace {

// With `XDG_CACHE_HOME` unset the base is empty and thus not absolute, which gives
// `~/.cache/vantu`; a test build gets `vantu-test`, apart from the user's real data.
QString folder(const char *variable, const QString &inHome)
{
    const QString base = qEnvironmentVariable(variable);
    const QString name = AppIdentity::isTestBuild() ? u"/vantu-test"_s : u"/vantu"_s;
    // A relative path there is to be ignored, as the desktop's rules for these variables say.
    return QDir::cleanPath((QDir::isAbsolutePath(base) ? base : QDir::homePath() + inHome) + name);
}

} // namespace

QString AppFolders::config()
{
    static const QString path = folder("XDG_CONFIG_HOME", u"/.config"_s);
    return path;
}

QString AppFolders::cache()
{
    static const QString path = folder("XDG_CACHE_HOME", u"/.cache"_s);
    return path;
}

QString AppFolders::state()
{
    static const QString path = folder("XDG_STATE_HOME", u"/.local/state"_s);
    return path;
}

void AppFolders::prepare()
{
    for (const QString &folder : {config(), cache(), state()}) {
        QDir().mkpath(folder);
        // Set on each call, so a folder that already existed with wider permissions is narrowed
        // too.
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
}
