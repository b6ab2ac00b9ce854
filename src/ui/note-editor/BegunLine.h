#pragma once

#include "core/markdown/EditResult.h"
#include "ui/note-editor/EditorContext.h"

/// What somebody means who types on in a line that Return has begun: its marker may be meant otherwise, or no marker at all.
/// Each answer is the edit that makes the line what is meant; nothing where it is that already.
class BegunLine {
public:
    explicit BegunLine(const EditorContext &context) : m_context(context) {}

    /// Return was pressed in a line with a marker or without one, and the caret is at a place.
    void begin(bool hadMarker, qsizetype lineStart, TextRange selection);
    /// Return is going to be pressed.
    void forgetMarker() { m_retypedLine.reset(); }
    /// The caret went elsewhere.
    void caretMoved() { m_hasEndedItem = m_isBehindMarks = false; }
    /// Whether Return has just divided a style, and the caret stands behind the marks that go on with it here: Backspace means the
    /// line end, not these.
    bool isBehindNewMarks() const { return m_isBehindMarks; }
    /// A text that was begun below a list or a quote was given up.
    void endItemAgain(qsizetype caret) { m_hasEndedItem = isBelowItem(caret); }

    /// The marker before the caret was typed once more: it is meant as the line's only one.
    std::optional<EditResult> withoutRepeatedMarker(qsizetype caret) const;
    /// That was done; another one is meant.
    void markerIsRetyped(qsizetype caret) { m_retypedLine = m_context.lines.lineAt(caret).start; }
    /// A quote's marker with nothing behind it parts two paragraphs there.
    std::optional<EditResult> withPartedQuote(qsizetype caret) const;
    /// Text that was indented by hand goes on with the item above: the marker that Return has put before it goes.
    std::optional<EditResult> withoutMarker(qsizetype caret, const QString &typed) const;
    /// Return ended a list or a quote, and a text by itself begins: right below the last item, other programs would read it as a
    /// part of that. Asked once.
    std::optional<EditResult> partedFromItem(qsizetype caret);

private:
    std::optional<QStringView> lineAbove(qsizetype caret) const;
    std::optional<QString> retypedMarker(qsizetype caret) const;
    bool isBelowItem(qsizetype caret) const;

    const EditorContext &m_context;
    std::optional<qsizetype> m_retypedLine; ///< Its marker was typed once more since Return.
    bool m_isBehindMarks = false;
    bool m_hasEndedItem = false; ///< Return has just taken the marker of an empty item, below others.
};
