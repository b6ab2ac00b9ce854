#pragma once

#include "core/markdown/EditResult.h"
#include "ui/note-editor/EditorContext.h"

class MarkdownSurface;

/// Deletes and replaces parts of a note so that no half of anything is left: hidden marks, lines with markers, code blocks and
/// pictures go or stay whole.
class WholeEdits {
public:
    /// Both must outlive it.
    WholeEdits(MarkdownSurface &surface, const EditorContext &context) : m_surface(surface), m_context(context) {}

    /// Where something goes in place of the selection. Text can't stand among pictures or beside them: what it replaces there goes
    /// first, and leaves a place with a line of its own.
    TextRange placeForText();
    /// Where hidden markup has to go or stay along with the text. False where nothing of it is concerned. `isParted`: what stays on
    /// both sides isn't going to be one text.
    bool replace(TextRange range, const QString &text, bool isParted = false);
    /// A line end in place of the selection, where that ends before the text of an item or the like, which stays one. Whether it did.
    bool breakBeforeItem();
    /// In place of the selection, which goes first: then what stands around is divided as at a caret. `numbers`: those that follow
    /// when the selection goes.
    bool insertLines(const QString &lines, const QList<TextReplacement> &numbers);
    /// How lines fit in at a place. `isWhole`: nothing around it has to be divided.
    EditResult linesAt(TextRange place, const QString &lines, bool isWhole = false) const;
    /// What a key deletes.
    void erase(TextRange range);
    /// What goes to another place, while the selection stays.
    void takeAway(TextRange range);

    void caretMoved() { m_gap.reset(); }

private:
    TextRange withoutCode(TextRange range, bool selectsRest);
    TextRange withoutPictures(TextRange range);
    TextRange withoutWholeLines(TextRange range, bool selectsRest = true);

    MarkdownSurface &m_surface;
    const EditorContext &m_context;
    std::optional<TextRange> m_gap; ///< What a word that was just deleted has left before the caret, and what another one has to come before or replace.
};
