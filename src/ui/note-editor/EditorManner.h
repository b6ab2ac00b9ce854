#pragma once

#include "core/markdown/Dialect.h"
#include "ui/note-editor/EditorContext.h"
#include "ui/writing/EditorStyle.h"
#include "ui/text/StyledParagraph.h"

/// How the tables of a note show.
enum class TableMode {
    Grid,  ///< As a grid that is written in cell by cell.
    Tabs,  ///< As their lines, with the columns at tab stops.
    Cells, ///< As their lines, with each cell wrapped in its column.
};

/// In what the two editors differ. Text, undo, folds, tools and commands are the same in both, so one can take over from the
/// other in the middle of a word.
struct EditorManner {
    Dialect dialect = Dialect::Full;
    bool hasFootnotes() const { return dialect != Dialect::Classic; }
    /// The fences of a code block show only while somebody writes in it.
    bool hidesFences = true;
    /// Where all markup shows, a horizontal rule shows as its text, too; else only at the caret.
    bool opensRules = true;
    /// Links say so when their file isn't there.
    bool marksMissingFiles = true;
    /// Who stands at the end of an address or a tag is at work in it, too: a click there opens nothing.
    bool addressesHoldTheirEnds = false;
    /// All that can be done to a table stands in one menu, behind one button.
    bool hasOneTableMenu = false;
    /// A selection goes from one cell of a table to the next, and links in cells open at a click.
    bool cellsAreText = false;
    /// A table that is being typed has its columns below each other while nobody writes.
    bool alignsTypedTables = false;

    TableMode tables = TableMode::Grid;

    /// Fonts, measures and colours.
    EditorStyle (*style)(const EditorTheme &theme) = nullptr;
    /// See `ParagraphStyler`.
    StyledParagraph (*styledLine)(const EditorContext &context, qsizetype line, qreal width) = nullptr;

    friend bool operator==(const EditorManner &, const EditorManner &) = default;

    static const EditorManner &next();
};
