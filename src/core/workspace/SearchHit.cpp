/*
 * Finds the first searched word below a note's title, or below its front matter when there is no
 * title; without terms or hits, the answer is nothing.
 */
#include "core/workspace/SearchHit.h"

#include "core/markdown/TitleLine.h"
#include "core/notes/SearchHits.h"

std::optional<TextRange> SearchHit::first(const QStringList &terms, QStringView note)
{
    if (terms.isEmpty())
        return {};
    const qsizetype start = TitleLine::frontMatterEnd(note);
    const auto title = TitleLine::locate(note, start);
    const QList<TextRange> hits = SearchText::rangesIgnoringMarkdown(terms, note, title ? title->line.end() : start, 1);
    return hits.isEmpty() ? std::nullopt : std::optional(hits.first());
}
