#pragma once

#include "ui/note-editor/CaretState.h"
#include "ui/note-editor/LiveStructure.h"

#include <QObject>
#include <QSet>

/// Folded headings: the text below one is left out of the layout. A fold is an attribute of the text, and so travels with it.
class HeadingFolds : public QObject {
    Q_OBJECT
public:
    HeadingFolds(TextStore &store, const LiveStructure &lines, const CaretState &caret);

    bool isFolded(const StructureLine &heading) const;
    bool isHidden(qsizetype offset) const;
    /// The folded text around an offset.
    std::optional<TextRange> hiddenRange(qsizetype offset) const;
    /// Starts of the heading lines that are folded.
    const QSet<qsizetype> &foldedHeadings() const { return m_foldedHeadings; }

    /// The heading on the line that holds the offset; nothing happens where there is nothing to fold.
    void setFolded(bool folded, qsizetype offset);
    /// The nearest heading at or above the offset.
    void toggleAbove(qsizetype offset);
    void foldAll();
    void unfoldAll();
    /// Opens every fold that hides the offset. Whether there was one. `tells`: `changed` is emitted.
    bool unfold(qsizetype offset, bool tells = true);

    /// What new text takes on from the text that it stands in.
    TextAttributes typingAttributes(qsizetype caret) const;

    // For the editor that owns it.
    /// Right after the structure was renewed: keeps marks off text that was typed or pasted.
    void textEdited(const TextEdit &edit);
    /// When the edit is done: brings what is hidden in line with the headings.
    void reconcile(bool tells = false);

signals:
    /// `foldedHeadings` are others.
    void changed();
    /// The caret was in text that is hidden now: it belongs at the end of the folded heading.
    void caretPushedOut(qsizetype place);

private:
    bool canFold(qsizetype line) const;
    std::optional<TextRange> hiddenRangeOrBefore(qsizetype offset) const;
    QList<TextRange> marked(const QString &name) const;
    void mark(const QString &name, const QList<TextRange> &ranges);
    void restoreMarks(bool tells, bool opensGrown = false);
    void pushCaretOut();

    TextStore &m_store;
    const LiveStructure &m_lines;
    const CaretState &m_caret;
    QSet<qsizetype> m_foldedHeadings;
    bool m_mayExist = false; ///< Spares notes without folds the search for them at every edit.
    std::optional<qsizetype> m_restored; ///< Where undo brought back text in a folded section.
};
