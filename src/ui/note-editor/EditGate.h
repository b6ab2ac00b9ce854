#pragma once

#include "core/markdown/EditResult.h"
#include "ui/note-editor/BlockEdges.h"

#include <functional>

class MarkdownSurface;

/// Every edit of a note passes here. It runs, and stands when the blocks around it are still what they were. Else it is taken back
/// as if it had never been, and made in a narrower place; where none is left, commands and deletions do nothing.
class EditGate {
public:
    /// What an edit is meant to do.
    enum class Meaning {
        Word,      ///< text is written, typed or pasted: it always goes in
        Composed,  ///< the same, by an input method
        Block,     ///< a picture, a card or the like takes the place of what is selected
        Erasure,
        Lines,     ///< lines get other markers
        Depth,     ///< lines move to the right or back, in code, too
        Move,      ///< lines go to another place
        Insertion, ///< something else is put in
        Code,      ///< lines become code, or are it no longer
        Markup     ///< signs are written that may change anything
    };

    /// Both must outlive it.
    EditGate(MarkdownSurface &surface, const EditorContext &context) : m_surface(surface), m_context(context) {}

    /// What an edit does by other edits is a part of it.
    void pass(Meaning meaning, const std::function<void()> &edit);
    /// What was dragged elsewhere leaves its old place, or stays there, too, where a block needs it.
    void takeAway(TextRange dragged, const std::function<void()> &edit);
    /// What comes late goes to its own place, or near it, while the selection stays where people write by now. `fitting` tells how it
    /// fits in.
    void passLate(TextRange place, const std::function<EditResult(TextRange)> &fitting);
    /// The edit that is passing brings something back as it was.
    void bringsBack() { m_isRestoring = true; }
    /// What was selected when the edit that is passing was asked for. It may be made in a narrower place.
    TextRange chosen() const { return m_chosen; }

private:
    struct Place {
        TextRange selection;
        BlockEdges::Room room;
        bool goesFirst = false; ///< what is selected, by the rules for that; then the edit is made beside the block that is left
    };
    TextRange ownLines(TextRange selection) const;
    QList<Place> narrowerPlaces(Meaning meaning, TextRange selection) const;
    bool isWritingMarkup(Meaning meaning, TextRange selection) const;
    bool isInCode(TextRange selection) const;
    bool isBesideCode(TextRange selection) const;
    void prepare(const Place &place);
    bool standsAside(TextRange place, const std::function<bool()> &edit);
    bool stands(Meaning meaning, const Place &place, const std::function<void()> &edit);

    MarkdownSurface &m_surface;
    const EditorContext &m_context;
    bool m_isOpen = false; ///< for all that belongs to the edit that passes
    bool m_isRestoring = false;
    TextRange m_chosen;
};
