#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QSizeF>
#include <QString>

#include <memory>
#include <optional>

/// The names under which an editor with a grid for each table keeps what it found out about its text.
///
/// They stand on ranges of the displayed text and are never written to files.
namespace EditorAttributes {

using Name = QLatin1StringView;

// Inline markup.
inline constexpr Name mdConceal{"md.conceal"};           ///< `InlineMarkdownSyntax`, or true: out of sight while nobody edits it
inline constexpr Name mdInlineSyntax{"md.inlineSyntax"}; ///< `InlineMarkdownSyntax` of all that covers the character
inline constexpr Name mdLinkSyntax{"md.linkSyntax"};     ///< true: brackets and target of a link
inline constexpr Name mdLink{"md.link"};                 ///< the target
inline constexpr Name mdTag{"md.tag"};                   ///< the tag's name
inline constexpr Name mdInlineBackground{"md.inlineBackground"}; ///< the colour behind code

// Markers of lines.
inline constexpr Name mdHidden{"md.hidden"};               ///< true: never drawn
inline constexpr Name mdHeadingMarker{"md.headingMarker"}; ///< the level
inline constexpr Name mdQuoteMarker{"md.quoteMarker"};     ///< true
inline constexpr Name mdTaskMarker{"md.taskMarker"};       ///< true
inline constexpr Name mdListMarker{"md.listMarker"};       ///< true
inline constexpr Name mdBullet{"md.bullet"};               ///< the list's level
inline constexpr Name mdCheckbox{"md.checkbox"};           ///< whether the task is done

// Whole lines.
inline constexpr Name mdCodeBlock{"md.codeblock"};   ///< the block's parity
inline constexpr Name mdCodeColors{"md.codecolors"}; ///< what the colours were made from
inline constexpr Name mdQuote{"md.quote"};           ///< 1
inline constexpr Name mdHorizontalRule{"md.hr"};     ///< true
inline constexpr Name mdImage{"md.image"};           ///< the file of the row's first picture
inline constexpr Name mdImageRow{"md.imageRow"};     ///< a list of `ImageRowItem`
inline constexpr Name mdBlockGlyph{"md.blockGlyph"}; ///< the size of what is drawn in the line's place
inline constexpr Name mdLinkCard{"md.linkCard"};     ///< address and label

// Tables.
inline constexpr Name mdTableStop{"md.tableStop"};   ///< where the next column begins
inline constexpr Name mdTableRule{"md.tableRule"};   ///< the space around the line below the header
inline constexpr Name mdTableRow{"md.tableRow"};     ///< `TableGrid`
inline constexpr Name mdTableCell{"md.tableCell"};   ///< `TableCellInfo`
inline constexpr Name mdCellMarker{"md.cellMarker"}; ///< true: the mark that begins a cell's line

/// Ties the markers of one inline construct together: they show and hide as one. Which object it is says it all.
class InlineMarkdownSyntax {};

/// A cell of a table, and how much room it has around its text.
struct TableCellInfo {
    std::shared_ptr<const void> table; ///< the same for all cells of a table
    int row;
    int column;
    int rows;
    int columns;
    qreal paddingTop;
    qreal paddingBottom;
    qreal paddingSide;
};

/// A picture in a row of pictures.
struct ImageRowItem {
    QString file;
    qreal x;
    qreal width;
    qreal height;
    TextRange token; ///< in the line
    qreal aspect;
    QSizeF naturalSize;
    std::optional<qreal> fixedWidth;
};

/// Where the vertical lines of a table stand.
struct TableGrid {
    QList<qreal> edges;

    /// From the places where the columns' texts begin.
    static TableGrid fromStarts(const QList<qreal> &starts);
    /// The range with the whole pipe table around it; the range itself outside of tables.
    static TextRange expand(TextRange range, QStringView text);
};

} // namespace EditorAttributes
