#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QSet>
#include <QString>

#include <optional>

struct OutlineItem {
    qsizetype id = 0; ///< where the heading's line starts
    int level = 1;
    QString title;    ///< plain text
    TextRange range;  ///< the line without its terminator
    friend bool operator==(const OutlineItem &, const OutlineItem &) = default;
};

/// A row of the outline while headings are folded.
struct OutlineEntry {
    OutlineItem item;
    bool isFolded = false;
    bool hasChildren = false;
    friend bool operator==(const OutlineEntry &, const OutlineEntry &) = default;
};

/// What a note says, without its markup.
namespace MarkdownText {

/// The text without inline markup. Pass what stands behind a heading's or list item's marker. Titles keep their
/// underscores, excerpts don't.
QString plain(QStringView text, bool keepUnderscores);
/// The same without these parts; see `ShownText::hiddenParts`.
QString plain(QStringView text, const QList<TextRange> &hidden);

QList<OutlineItem> outline(QStringView text);
/// The heading that a link names: as it is written, or else as programs shorten it for an address ("my-heading").
std::optional<OutlineItem> headingNamed(QStringView name, const QList<OutlineItem> &items);
/// `titleID`: the note's title, which never folds.
QList<OutlineEntry> visibleOutline(const QList<OutlineItem> &items, const QSet<qsizetype> &foldedHeadings,
                                   std::optional<qsizetype> titleID);
/// The heading to mark while the text from `top` is shown; headings up to `zoneEnd` count as reached.
std::optional<qsizetype> currentHeading(const QList<OutlineItem> &items, qsizetype top, qsizetype zoneEnd);

QStringList frontMatterTags(QStringView text);
/// All tags of a note, each once in its first spelling.
QStringList tags(QStringView text);

} // namespace MarkdownText
