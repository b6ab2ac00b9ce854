/*
 * Stands in for a real editor by keeping text, selection and folds in plain members. Calls that
 * play the user change these and then send the events a session listens to, while the overrides
 * answer the session or record what it asked for. Edits come together in replace, which sends
 * textChanged before selectionChanged. Text that is composed, typed into a cell or linked to a
 * file still being copied is held apart until it is committed.
 */
#pragma once

#include "core/session/NoteEditorFactory.h"

/// The editor of a note without a window: a text, a selection, and what the session asked for.
class MemoryEditor : public NoteEditorHandle {
public:
    explicit MemoryEditor(const NoteEditorSetup &setup)
        : events(setup.events), folder(setup.folder), titlePlaceholder(setup.titlePlaceholder), m_text(setup.text) {}

    /// `latest` gets each editor that is made.
    static NoteEditorFactory factory(MemoryEditor *&latest)
    {
        // The caller's pointer is captured by reference, so it must outlive the factory. It
        // doesn't own the editor: it is overwritten by the next one made and dangles once its
        // editor is destroyed.
        return [&latest](const NoteEditorSetup &setup) {
            auto editor = std::make_unique<MemoryEditor>(setup);
            latest = editor.get();
            return editor;
        };
    }

    // The user.
    void type(const QString &text) { replace(m_selection, text, TextRange{m_selection.location + text.size(), 0}); }
    void typeAtEnd(const QString &text)
    {
        m_selection = {m_text.size(), 0};
        type(text);
    }
    void setText(const QString &text) { replaceCharacters({0, m_text.size()}, text, TextRange{0, 0}); }
    void moveCaret(qsizetype offset)
    {
        // The offset is taken as it is, so the caller has to keep it within the text.
        m_selection = {offset, 0};
        events.selectionChanged(offset);
    }
    void showInWindow()
    {
        m_isInWindow = true;
        events.movedToWindow();
    }
    void fold(const QSet<qsizetype> &headings)
    {
        m_folds = headings;
        events.foldsChanged();
    }
    QString composition; ///< what an input method holds, shown at the end

    QString committedMarkdownText() const override { return m_text; }
    QString displayedText() const override { return m_text + composition; }
    bool isComposingText() const override { return !composition.isEmpty(); }
    TextRange caretSelection() const override { return m_selection; }
    bool isInWindow() const override { return m_isInWindow; }

    void replaceWholeText(const QString &markdown, const Change & = {}) override
    {
        // No event is sent, unlike in replaceCharacters, and the composed text is dropped. Both
        // ends of the selection are cut to the new length: 4 to 9 becomes 4 to 6 in a text of six
        // characters.
        m_text = markdown;
        composition.clear();
        m_selection = TextRange::between(std::min(m_selection.location, m_text.size()), std::min(m_selection.end(), m_text.size()));
    }
    void replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection = {}) override
    {
        // The composed text is added behind everything else, so the offsets in range still point
        // to the same characters.
        m_text += std::exchange(composition, {}); // ends, and is kept
        replace(range, text, selection);
    }
    QString undone; ///< what undoing the last step would bring back
    void flushPendingEdits() override
    {
        // The exchange empties pendingCell before the text changes, so an event handler that
        // flushes again finds nothing and the cell isn't written twice.
        if (!pendingCell.isEmpty())
            typeAtEnd(std::exchange(pendingCell, {}));
    }
    QString pendingCell; ///< typed into a table cell, not in the text yet
    bool awaitsFiles() const override { return !pendingLink.isEmpty(); }
    void finishFiles() override { typeAtEnd(std::exchange(pendingLink, {})); }
    QString pendingLink; ///< to a file that is still being copied
    void setPlace(const QString &newFolder, const QString &placeholder) override
    {
        folder = newFolder;
        titlePlaceholder = placeholder;
    }

    // Shares its record with flash, so revealed holds the range of whichever was called last.
    void revealText(TextRange range) override { revealed = range; }
    void focusEditor() override {}
    void scrollToTopIfFirstShown() override {}
    void placeCaretAt(qsizetype offset) override { moveCaret(offset); }
    void toggleFoldAtCaret() override {}
    void toggleFoldAtLine(qsizetype) override {}
    QSet<qsizetype> foldedHeadings() const override { return m_folds; }
    void foldAll() override {}
    void unfoldAll() override {}
    void find(FindAction) override {}
    void setSearchTerms(const QStringList &terms, const QSet<QString> &) override { searchTerms = terms; }
    void flash(TextRange range) override { revealed = range; }
    bool revealAttachment(const QSet<QString> &) override { return false; }

    NoteEditorEvents events;
    QString folder;
    QString titlePlaceholder;
    std::optional<TextRange> revealed;
    QStringList searchTerms;

private:
    void replace(TextRange range, const QString &text, std::optional<TextRange> selection)
    {
        // Has to be read before the text changes, and needs a range that lies within it. Replacing
        // {1, 2} in "abcd" by "x" keeps "bc" here, leaves "axd" and, without a given selection,
        // puts the caret at 2.
        undone = m_text.sliced(range.location, range.length);
        m_text.replace(range.location, range.length, text);
        m_selection = selection.value_or(TextRange{range.location + text.size(), 0});
        // Sent only when text and selection are both in their new state, since handlers may read
        // either.
        events.textChanged();
        events.selectionChanged(m_selection.location);
    }

    QString m_text;
    TextRange m_selection;
    QSet<qsizetype> m_folds;
    bool m_isInWindow = false;
};
