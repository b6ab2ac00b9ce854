#pragma once

#include "core/workspace/VisibleList.h"
#include "ui/media/FileThumbnail.h"
#include "ui/navigation/SelectedRow.h"

#include <QRect>

class QPainter;

/// How the rows of the note list look.
namespace NoteRowPainter {

/// Between the edges of the column and what is written in its rows.
inline constexpr int margin = 16;
/// The same for the background of a selected row, and for whatever else has a box.
inline constexpr int boxMargin = SelectedRow::margin;
inline constexpr int thumbnailSide = 48;

struct Look {
    bool selected = false;
    bool emphasised = false; ///< selected, and the keyboard is there
    bool isSelectedAbove = false, isSelectedBelow = false; ///< the rows beside it
    bool isUnsaved = false;                             ///< its text can't get into its file
    bool isMarked = false;                                 ///< it has its menu open
    QString folder;                                        ///< its name; empty without
    bool showsCreation = false;                            ///< in place of the last change
    std::optional<FileThumbnail> thumbnail;
};

/// All notes have the same height.
int height(const NoteListItem &item);
void paint(QPainter &painter, const QRect &row, const NoteListItem &item, const Look &look);
/// Where a new title is typed over the old one.
QRect nameField(const QRect &row, const NoteListItem &item, const Look &look);

} // namespace NoteRowPainter
