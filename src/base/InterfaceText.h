#pragma once

#include <QString>
#include <QStringView>

/// The text that the interface shows for a Japanese key, fitted to this desktop: "Finderで表示" is
/// "ファイルマネージャーで表示".
///
/// Only for what is shown. What goes into a file or its name stays as it is, since other computers read it.
QString interfaceText(QStringView key);
