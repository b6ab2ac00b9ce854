/*
 * Decides by the file's extension whether a text from the disk goes through `TitleLine::adding` or
 * comes back as it is.
 */
#include "core/session/ShownText.h"

#include "core/markdown/TitleLine.h"
#include "core/notes/NotePaths.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

QString shownText(const QString &diskText, const QString &file, bool hasTitleLine)
{
    // Headings mean nothing in a ".txt".
    const QString extension = QFileInfo(file).suffix().toLower();
    // The extension is in lower case here, so "A.MD" counts too.
    if (!hasTitleLine || (extension != "md"_L1 && extension != "markdown"_L1 && extension != "mdown"_L1))
        return diskText;
    return TitleLine::adding(diskText, NotePaths::baseName(file));
}
