/*
 * Finds a note's title line and splits it into marker and text.
 */
#include "core/session/TitleText.h"

#include "base/Trim.h"
#include "core/markdown/TitleLine.h"

std::optional<TitleText> TitleText::of(const QString &note)
{
    const auto title = TitleLine::locate(note, TitleLine::frontMatterEnd(note));
    if (!title)
        return {};
    const TextRange range = TextRange::between(title->marker.end(), title->line.end());
    return TitleText{title->marker, range, Trim::spacesAndTabs(QStringView(note).sliced(range.location, range.length)).toString()};
}

QString TitleText::written(const QString &title, const QString &note) const
{
    // The marker's last character decides, so `note` has to be the text that `of` was given,
    // unchanged up to there.
    return note[marker.end() - 1] == u' ' ? title : u' ' + title;
}
