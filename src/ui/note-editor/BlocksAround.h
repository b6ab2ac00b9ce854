#pragma once

#include "ui/note-editor/EditorContext.h"

/// The blocks of a note before an edit: code, tables, pictures and all else that is drawn as one. Afterwards it tells whether those
/// that the edit wasn't about are still what they were.
class BlocksAround {
public:
    /// Where the edit is going to be made.
    BlocksAround(const EditorContext &context, TextRange place);

    /// How much has to be the same.
    enum class Kept {
        Others,  ///< the lines that weren't edited
        Code,    ///< and all code, wherever it stands now, and the quotes and callouts that other lines stand in
        Callouts ///< and these themselves
    };
    /// After these edits, the last one of which was just made. `own`: the lines that the edit may change as it likes.
    bool stand(const QList<TextEdit> &edits, Kept kept, TextRange own = {}) const;

private:
    struct Drawn {
        TextRange range;
        bool isRow = false;
        bool isApart = false; ///< from a text below that others would read as a part of it
    };
    bool isApart(TextRange block) const;
    bool linesStand(const QList<TextEdit> &edits, Kept kept, TextRange own) const;
    bool drawnBlocksStand(const QList<TextEdit> &edits) const;

    const EditorContext &m_context;
    DocumentStructure m_before;
    qsizetype m_behindLead; ///< of the quote or the item, in the line at the place: what is written there stands above the rest
    QList<Drawn> m_drawn; ///< near the place
};
