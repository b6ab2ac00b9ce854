#pragma once

#include <QString>
#include <QStringList>
#include <QUrl>

#include <optional>

/// Where the program keeps its files and how it names itself.
namespace AppIdentity {

/// `root/.vantu/name`.
QString dataFile(const QString &name, const QString &root);
/// The file to read and to write for `name`: the one below `.vantu`, unless only the older `.pennet` has it.
QString readableDataFile(const QString &name, const QString &root);
/// Whether the path is one of the named data files of some workspace, in the present or the older folder.
bool isDataFile(const QString &path, const QStringList &names);

/// The folder for the index, previews and the like. Not created here.
QString cachesFolder();
/// Takes over the settings of a former identity, once. Call it before anything reads settings.
void migrateUserDefaults();

/// A program that developers try things with: its settings, and so its workspace, are never the user's.
bool isTestBuild();

QString preferredLanguage();
/// The environment variable "VANTU_" + name.
std::optional<QString> environment(const QString &name);

/// "Vantu 1.0（1）・Debian GNU/Linux 12", for instance.
QString versionDescription();
/// The feedback form with the version filled in; nothing while there is no such form.
std::optional<QUrl> feedbackURL();

} // namespace AppIdentity
