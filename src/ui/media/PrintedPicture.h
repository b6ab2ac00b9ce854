#pragma once

#include <QImage>
#include <QString>

/// A JPEG with the colours of a printing press, as its profile has them look on a screen: Qt's reader takes no notice of the profile.
/// At least as large as `least`, unless the picture itself is smaller. Null for any other file.
QImage readPrintedPicture(const QString &file, const QSize &least);
