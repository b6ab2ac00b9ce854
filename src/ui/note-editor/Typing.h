#pragma once

#include "ui/note-editor/BegunLine.h"
#include "ui/note-editor/BegunNote.h"
#include "ui/note-editor/DividedLines.h"
#include "ui/note-editor/WholeEdits.h"

/// What somebody types into a note, and what the next key means after it.
class Typing {
public:
    /// All must outlive it.
    Typing(MarkdownSurface &surface, const EditorContext &context, WholeEdits &edits);

    void insert(const QString &text, std::optional<TextRange> replaced);
    /// Typed text as it is to stand, with the styles that waited for it.
    void insertFinished(const QString &text, std::optional<TextRange> replaced);
    void insertNewline();

    // For text that comes in other ways.
    void goOnBehindReference(const QString &text) { m_begunNote.goOnBehindReference(text); }
    /// A text begins where Return has ended a list or a quote: it stands apart from that. Whether it had to be parted.
    bool partFromItem();
    /// The same, or it goes on with the item above.
    bool beginText(const QString &text) { return partFromItem() || goOnWithItem(text); }
    /// Right behind a quote's or a callout's marker, text needs a space to be one.
    bool needsSpace(qsizetype place, const QString &text) const;
    /// A text that was begun there was given up.
    void giveUpText();

    // For whoever deletes.
    /// Who has typed a mark too early takes back that, and no letter before it.
    bool takeBackMark();
    bool isBehindNewMarks() const { return m_begunLine.isBehindNewMarks(); }
    /// What a line was that Return has divided, where its halves are joined again.
    std::optional<EditResult> joined(TextRange deleted) const { return m_dividedLines.joined(deleted); }

    void caretMoved();

private:
    std::optional<qsizetype> typingPlace() const;
    bool make(const std::optional<EditResult> &result);
    bool goOnWithItem(const QString &text);
    bool repeatsTitleMarker(qsizetype place) const;
    bool mayEndLink(const QString &composed) const;
    bool writeBehindStyles(const QString &blanks);

    MarkdownSurface &m_surface;
    const EditorContext &m_context;
    WholeEdits &m_edits;
    BegunLine m_begunLine;
    DividedLines m_dividedLines;
    BegunNote m_begunNote;
    TextRange m_marks; ///< typed just before the caret; they may have closed a style, and be out of sight
};
