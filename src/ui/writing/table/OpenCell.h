#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/writing/table/DrawnTable.h"
#include "ui/writing/table/TableWriter.h"

#include <QObject>

class CellSurface;
class TableHandles;

/// The cell of a note that is written in, if one is: a text of its own over the grid. What it holds goes into the note when it is
/// left, saved, or changed from elsewhere.
class OpenCell : public QObject {
    Q_OBJECT
public:
    using Cell = MarkdownTable::Cell;

    OpenCell(EditorHost &host, TableWriter &writer);
    ~OpenCell() override;

    bool isOpen() const { return m_table != nullptr; }
    DrawnTable *table() const { return m_table.get(); }
    Cell cell() const { return m_cell; }
    TextRange tableRange() const;
    /// Made for the first cell.
    CellSurface *surface() const { return m_surface; }
    TableHandles *handles() const { return m_handles.get(); }

    /// Leaves the one before, and shows this one; the input stays where it is. False where there is no such cell.
    bool open(DrawnTable &table, Cell cell);
    void close();
    /// The table becomes another, and this cell has no part in it.
    std::shared_ptr<DrawnTable> giveUp();

    /// Puts into the note what the cell holds. Whether that was news.
    bool commit();
    bool isChanged() const;
    /// Shows what the note has.
    void load();

    /// The table may have changed around the cell, or be gone.
    void follow();
    /// The cell lies where the grid has it, and the grid gives it the height that it needs.
    void place();
    /// To any cell of any table.
    void scrollTo(DrawnTable &table, Cell cell);
    /// Once nobody writes in a table any longer, its columns fit what is in them.
    void settle();

signals:
    void surfaceMade();

private:
    TextSurface &note() const { return m_host.surface(); }
    void makeSurface();
    void showHits();
    /// For people who don't see where the cell is.
    QString spokenName() const;
    void goAlong();
    void release(std::shared_ptr<DrawnTable> &table);

    EditorHost &m_host;
    TableWriter &m_writer;
    CellSurface *m_surface = nullptr; ///< A child of the note's surface.
    std::unique_ptr<TableHandles> m_handles;
    std::shared_ptr<DrawnTable> m_table;
    std::shared_ptr<DrawnTable> m_left; ///< Its columns are still as wide as when somebody wrote there.
    Cell m_cell;
    QString m_source; ///< What the note has for the cell.
    QString m_known;  ///< what stood in the cell then: the note has no blanks at its ends
    QList<QStringList> m_rows; ///< Of the table, as last seen.
};
