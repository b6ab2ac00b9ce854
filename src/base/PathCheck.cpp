#include "base/PathCheck.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <limits.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

std::optional<QString> PathCheck::resolved(const QString &path)
{
    constexpr int maximumLinks = 40;
    // By hand, because the system's own functions give up at the first part that doesn't exist, and a link to nowhere
    // would then pass for an ordinary name.
    QStringList ahead = (path.startsWith(u'/') ? path : QDir::currentPath() + u'/' + path).split(u'/', Qt::SkipEmptyParts);
    QString done;
    for (int links = 0; !ahead.isEmpty();) {
        const QString part = ahead.takeFirst();
        if (part == u".")
            continue;
        if (part == u"..") {
            done.truncate(qMax(done.lastIndexOf(u'/'), 0));
            continue;
        }
        const QString next = done + u'/' + part;
        char target[PATH_MAX];
        const ssize_t length = ::readlink(QFile::encodeName(next).constData(), target, sizeof target);
        if (length < 0) {
            done = next;
            continue;
        }
        if (++links > maximumLinks)
            return {};
        const QString link = QFile::decodeName(QByteArray(target, length));
        if (link.startsWith(u'/'))
            done.clear();
        ahead = link.split(u'/', Qt::SkipEmptyParts) + ahead;
    }
    return done.isEmpty() ? u"/"_s : done;
}

bool PathCheck::isInside(const QString &path, const QString &folder)
{
    const auto place = resolved(path);
    const auto around = resolved(folder);
    if (!place || !around)
        return false;
    return place != around && place->startsWith(around->endsWith(u'/') ? *around : *around + u'/');
}

bool PathCheck::isIntoItself(const QString &from, const QString &to)
{
    // A link may well move into the folder that it leads to, and what `to` itself leads to doesn't matter.
    const QFileInfo source(from);
    if (source.isSymLink() || !source.isDir())
        return false;
    const QString place = QFileInfo(to).path();
    return resolved(place) == resolved(from) || isInside(place, from);
}
