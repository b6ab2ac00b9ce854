/*
 * Picks a symbol by the lower-case extension alone, without looking at the file; the first kind
 * that matches wins, and an unknown extension gives the plain document.
 */
#include "ui/media/FileSymbol.h"

#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkPath.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

QString fileSymbol(const QString &target)
{
    // What follows a space doesn't count: "trip.mp4 x" is judged as "trip.mp4".
    const QString name = target.section(u' ', 0, 0);
    const QString extension = QFileInfo(LinkPath::decoded(name).value_or(name)).suffix().toLower();
    if (extension.isEmpty() || imageExtensions().contains(extension))
        return u"photo"_s;
    if (extension == "pdf"_L1)
        return u"doc.richtext"_s;
    if (videoExtensions().contains(extension))
        return u"film"_s;
    return isAudio(extension) ? u"music.note"_s : u"doc"_s;
}
