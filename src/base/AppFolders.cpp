#include "base/AppFolders.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

QString folder(const char *variable, const QString &inHome)
{
    const QString base = qEnvironmentVariable(variable);
    // A relative path there is to be ignored, as the desktop's rules for these variables say.
    return QDir::cleanPath((QDir::isAbsolutePath(base) ? base : QDir::homePath() + inHome) + u"/vantu"_s);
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
