#pragma once

#include <QList>
#include <QString>

struct MarkdownTable;

/// A block, and how it stands among others on paper.
struct PaperBlock {
    enum Kind {
        Text,     ///< goes on on the next page where it has to
        Line,     ///< short, and so perhaps the name of what is shown below
        Heading,  ///< stays with what follows
        Whole,    ///< isn't torn apart
        Figure,   ///< the same for pictures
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

/// For a paragraph with pictures. A few stay together with what is written below them; many go on on the next page.
QString pictureClass(qsizetype count);
/// The end of a table's tag. Where its words are wider than the paper, each column gets its part of that.
QString columns(const MarkdownTable &table);

} // namespace PaperBlocks
