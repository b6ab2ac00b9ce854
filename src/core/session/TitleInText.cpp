/*
 * Cuts a note's title line into its marker and the rest, so that a title can be read and replaced
 * without touching the marker.
 */
#include "core/session/TitleInText.h"

#include "base/Trim.h"
#include "core/markdown/TitleLine.h"
#include "core/notes/NotePaths.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

std::optional<TitleInText> TitleInText::of(const QString &note)
{
    const auto title = TitleLine::locate(note, TitleLine::frontMatterEnd(note));
    if (!title)
        return {};
    const TextRange range = TextRange::between(title->marker.end(), title->line.end());
    // In "# Tea" with two spaces behind it, `range` covers 5 units and `text` is "Tea": replacing
    // the range takes the spaces along.
    return TitleInText{title->marker, range, Trim::spacesAndTabs(QStringView(note).sliced(range.location, range.length)).toString()};
}

QString TitleInText::written(const QString &title, const QString &note) const
{
    // `note` must be the text that `marker` was located in, as the offset is used unchecked.
    return note[marker.end() - 1] == u' ' ? title : u' ' + title;
}

QString shownText(const QString &diskText, const QString &file, bool hasTitleLine)
{
    // Headings mean nothing in a ".txt".
    const QString extension = QFileInfo(file).suffix().toLower();
    if (!hasTitleLine || (extension != "md"_L1 && extension != "markdown"_L1 && extension != "mdown"_L1))
        return diskText;
    return TitleLine::adding(diskText, NotePaths::baseName(file));
}
