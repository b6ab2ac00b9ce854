#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/writing/MarkdownSurface.h"
#include "ui/writing/table/CellLook.h"

/// The text of a cell, which has to be there before the view over it.
class CellText : private FlowClient {
protected:
    explicit CellText(const EditorStyle &style);

    TextStore m_cellStore;
    TextFlow m_cellFlow;
    DocumentStructure m_structure;
    mutable DrawnBlocks m_noBlocks;
    CellLook m_look;

private:
    StyledParagraph paragraph(TextRange line) override;
};

/// The one cell of a note that is written in: its Markdown as it stands, always on one line. It has no undo of its own.
class CellSurface : private CellText, public MarkdownSurface {
public:
    /// Over the text of the note that it belongs to.
    explicit CellSurface(EditorHost &note);

    /// The one of the cell that it stands for, which may change while somebody writes.
    void setLook(const CellLook &look);
    /// What is written without what is being composed, as a table holds it.
    QString source() const;
    qreal neededHeight();
    bool isOnEdgeLine(bool top);

    const EditorStyle &editorStyle() const override { return *m_look.style; }
    const DocumentStructure &structure() const override { return m_structure; }
    DrawnBlocks &blocks() const override { return m_noBlocks; }
    bool cellsAreText() const override { return m_note.cellsAreText(); }
    std::optional<InlineSpan> linkAt(qsizetype offset) const override { return CellLook::linkAt(text(), offset); }

    void insertText(const QString &text, std::optional<TextRange> replacementRange = {}) override;
    std::unique_ptr<QMimeData> writeSelection() const override;

    /// In place of the menu of any text.
    std::function<void(QPoint onScreen)> showMenu;

protected:
    QString textToPaste(const QMimeData &data, bool asPlainText) const override;
    bool insertPasted(const QString &text) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    EditorHost &m_note;
    int m_edition = -1; ///< Of the style that it was last given.
};
