#include "core/session/ShownText.h"

#include "core/markdown/TitleLine.h"
#include "core/notes/NotePaths.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

QString shownText(const QString &diskText, const QString &file, bool hasTitleLine)
{
    // Headings mean nothing in a ".txt".
    static const QStringList markdown{u"md"_s, u"markdown"_s, u"mdown"_s};
    if (!hasTitleLine || !markdown.contains(QFileInfo(file).suffix().toLower()))
        return diskText;
    return TitleLine::adding(diskText, NotePaths::baseName(file));
}
