/*
 * Reads files from the program's own resources, which are registered once before the first is
 * opened; a missing one fails an assertion or gives no bytes.
 */
#include "core/interchange/Resources.h"

#include <QFile>

/// The linker leaves out what nobody calls.
static void registerResources() { Q_INIT_RESOURCE(interchange); }

QByteArray interchangeResource(const QString &name)
{
    static const bool isRegistered = (registerResources(), true);
    Q_UNUSED(isRegistered);
    QFile file(QLatin1StringView(":/interchange/") + name);
    const bool isThere = file.open(QIODevice::ReadOnly);
    Q_ASSERT(isThere);
    return isThere ? file.readAll() : QByteArray();
}
