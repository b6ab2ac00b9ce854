#pragma once

#include <QHash>
#include <QString>

/// Makes the links of an imported folder lead to what got another name on its new drive, which refuses the old one.
namespace RenamedFiles {

/// `names`: the new ones, by the old paths below the folder.
void follow(const QString &folder, const QHash<QString, QString> &names);

} // namespace RenamedFiles
