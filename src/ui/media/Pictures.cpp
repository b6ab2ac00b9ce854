#include "ui/media/Pictures.h"

Pictures &Pictures::shared()
{
    static Pictures pictures;
    return pictures;
}

// No picture is made yet.
QImage Pictures::picture(const QString &, const QSize &) { return {}; }
void Pictures::prepare(const QList<Wanted> &) {}
