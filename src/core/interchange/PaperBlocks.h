#pragma once

#include <QList>
#include <QStringList>

/// A block, and how it stands among others on paper.
struct PaperBlock {
    enum Kind {
        Text,     ///< goes on on the next page where it has to
        Line,     ///< short, and so perhaps the name of what is shown below
        Heading,  ///< stays with what follows
        Whole,    ///< isn't torn apart
        Figure,   ///< begins with pictures
        Table,
        LongTable,
    };
    Kind kind = Text;
    QString html;
};

/// Where pages end, and what fits on them.
namespace PaperBlocks {

/// Something that isn't torn apart, unless it is long. `lines`: how a note says it.
PaperBlock whole(const QString &html, const QList<QStringView> &lines, PaperBlock::Kind kind);
/// With headings and names in one element with what they stand over, as far as that can't begin on the next page by itself.
QString joined(const QList<PaperBlock> &blocks);

/// The page with the names of pictures on the same sheets as these, where somebody wrote each name in the line above.
QString withNamesAbove(const QString &page);
/// The page with blanks and tabs in tasks as wide as they were typed: only the one behind the box is none of them.
QString withBlanksInTasks(const QString &page);

/// Behind a block, what a letter leaves free for a signature: paper shows it, screens don't.
QString emptyLines(qsizetype count);

/// The end of a table's tag. Where the paper isn't wide enough for all words of its cells, the table is in smaller print, and
/// very long ones may break.
QString fitted(QList<QStringList> &cells);

} // namespace PaperBlocks
