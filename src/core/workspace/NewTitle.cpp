#include "core/workspace/NewTitle.h"

#include "core/markdown/FileNamer.h"
#include "core/markdown/ShownText.h"

using namespace Qt::StringLiterals;

bool NewTitle::isFor(const QString &note, const QString &formerName) const
{
    const auto heading = text.isEmpty() ? std::nullopt : FileNamer::shownTitle(note);
    // The one that an earlier renaming gave may have come only after somebody had given the next name already.
    return heading && (!former || *former == FileNamer::displayTitle(note, formerName) || FileNamer::sanitize(heading->title) == formerName);
}

std::optional<QString> NewTitle::in(const QString &note, const QString &formerName) const
{
    const auto heading = FileNamer::shownTitle(note);
    if (!isFor(note, formerName) || heading->title == text)
        return {};
    return QString(note).replace(heading->range.location, heading->range.length, u"# "_s + ShownText::written(text, false));
}
