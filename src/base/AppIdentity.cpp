#include "base/AppIdentity.h"

#include "base/AppFolders.h"
#include "base/AppSettings.h"
#include "base/Presence.h"

#include <QFileInfo>
#include <QSysInfo>
#include <QUrlQuery>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString version = u"1.0"_s;
const QString build = u"1"_s;

// The feedback form and its field for the version; there is no form yet.
const QString feedbackForm;
const QString feedbackVersionField = u"version"_s;

const QString dataFolder = u".vantu"_s;
const QString olderDataFolder = u".pennet"_s;

QString fileIn(const QString &root, const QString &folder, const QString &name)
{
    return root + u'/' + folder + u'/' + name;
}

/// A synced file that another computer keeps elsewhere leaves a placeholder; it counts as the file.
bool isPresent(const QString &root, const QString &folder, const QString &name)
{
    return presenceOf(fileIn(root, folder, name)) != Presence::Missing
        || presenceOf(fileIn(root, folder, u'.' + name + u".icloud"_s)) != Presence::Missing;
}

} // namespace

QString AppIdentity::dataFile(const QString &name, const QString &root)
{
    return fileIn(root, dataFolder, name);
}

QString AppIdentity::readableDataFile(const QString &name, const QString &root)
{
    const bool onlyOlder = !isPresent(root, dataFolder, name) && isPresent(root, olderDataFolder, name);
    return fileIn(root, onlyOlder ? olderDataFolder : dataFolder, name);
}

bool AppIdentity::isDataFile(const QString &path, const QStringList &names)
{
    return std::ranges::any_of(names, [&path](const QString &name) {
        return path.endsWith(fileIn({}, dataFolder, name)) || path.endsWith(fileIn({}, olderDataFolder, name));
    });
}

QString AppIdentity::cachesFolder()
{
    return AppFolders::cache();
}

void AppIdentity::migrateUserDefaults()
{
    // No former identity ever existed on this system, so there is nothing to take over.
    if (!AppSettings::identityMigrated.value())
        AppSettings::identityMigrated.set(true);
}

bool AppIdentity::isTestBuild()
{
#ifdef VANTU_TEST_BUILD
    return true;
#else
    return false;
#endif
}

QString AppIdentity::preferredLanguage()
{
    return u"ja"_s; // the one language that the interface has
}

std::optional<QString> AppIdentity::environment(const QString &name)
{
    const QByteArray variable = "VANTU_" + name.toUtf8();
    if (!qEnvironmentVariableIsSet(variable.constData()))
        return {};
    return qEnvironmentVariable(variable.constData());
}

QString AppIdentity::versionDescription()
{
    return u"Vantu %1（%2）・%3"_s.arg(version, build, QSysInfo::prettyProductName());
}

std::optional<QUrl> AppIdentity::feedbackURL()
{
    QUrl url(feedbackForm);
    if (url.isEmpty() || !url.isValid())
        return {};
    QUrlQuery query;
    query.addQueryItem(u"usp"_s, u"pp_url"_s);
    query.addQueryItem(feedbackVersionField, QString::fromLatin1(QUrl::toPercentEncoding(versionDescription())));
    url.setQuery(query);
    return url;
}
