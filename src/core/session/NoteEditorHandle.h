#pragma once

#include "base/TextRange.h"

#include <QSet>
#include <QStringList>

#include <functional>
#include <optional>

/// What a find bar is asked to do.
enum class FindAction { Show, Next, Previous, Replace, Hide };

/// The one way in which sessions, menus, panels and tools drive the editor of an open note, whichever it is.
///
/// Offsets are UTF-16 units of `displayedText`. Out-of-range input is ignored or clamped.
class NoteEditorHandle {
public:
    virtual ~NoteEditorHandle() = default;

    /// The text exactly as the editor holds it.
    virtual QString displayedText() const = 0;
    /// The same without what an input method is still composing: as it is saved.
    virtual QString committedMarkdownText() const = 0;
    virtual bool isComposingText() const = 0;
    virtual TextRange caretSelection() const = 0;
    /// Whether the editor stands in a window that somebody could see.
    virtual bool isInWindow() const = 0;

    /// Answers nothing when it finds nothing to change.
    using Change = std::function<std::optional<QString>(const QString &text)>;
    /// Another version of the text, from outside: not undoable. Caret, selection, folds and scrolling keep their places in what
    /// both versions have. `again`: for whatever undo brings back, which was written before.
    virtual void replaceWholeText(const QString &markdown, const Change &again = {}) = 0;
    /// One undoable step; then the selection, if one is given.
    virtual void replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection = {}) = 0;
    /// Writes whatever is still held outside the text (a table cell being edited) into it.
    virtual void flushPendingEdits() = 0;
    /// Whether files that were put into the note are still being copied: the text gets their links after that.
    virtual bool awaitsFiles() const { return false; }
    /// Waits for them, and writes the links.
    virtual void finishFiles() { }

    /// The note's file has another name or folder now: relative links begin in `folder`.
    virtual void setPlace(const QString &folder, const QString &titlePlaceholder) = 0;

    /// Unfolds around the range, focuses the editor, places the caret and scrolls the line near the top.
    virtual void revealText(TextRange range) = 0;
    virtual void focusEditor() = 0;
    virtual void scrollToTopIfFirstShown() = 0;
    virtual void placeCaretAt(qsizetype offset) = 0;

    virtual void toggleFoldAtCaret() = 0;
    /// The heading whose line starts at the offset.
    virtual void toggleFoldAtLine(qsizetype lineStart) = 0;
    /// Starts of the heading lines that are folded now.
    virtual QSet<qsizetype> foldedHeadings() const = 0;
    virtual void foldAll() = 0;
    virtual void unfoldAll() = 0;

    virtual void find(FindAction action) = 0;
    virtual void setSearchTerms(const QStringList &terms, const QSet<QString> &matchingAttachments) = 0;
    /// Unfolds around the range, scrolls it into view and marks it for a moment.
    virtual void flash(TextRange range) = 0;
    /// Scrolls to the first attachment with one of these names (composed, lower case); false when there is none.
    virtual bool revealAttachment(const QSet<QString> &names) = 0;
};
