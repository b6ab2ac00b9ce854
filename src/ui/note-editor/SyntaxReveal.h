#pragma once

#include "core/markdown/InlineSpan.h"
#include "ui/note-editor/LiveStructure.h"
#include "ui/writing/DrawnBlocks.h"
#include "ui/theme/EditorTheme.h"

#include <QHash>
#include <QSet>

struct EditorManner;

/// Which characters of a line are markup, as they count for the caret. Ranges in the text.
struct LineSyntax {
    /// The marker at the line's start, as far as it is hidden or drawn otherwise.
    std::optional<TextRange> marker;
    /// Hidden markers of inline spans.
    QList<TextRange> hiddenMarkers;
    /// What is drawn as one object: the caret stands before or behind it, never inside.
    QList<TextRange> atoms;
    QList<InlineSpan> spans;
};

/// Decides which markup shows: by the user's choice, and near the caret.
class SyntaxReveal {
public:
    using Mode = EditorTheme::MarkdownSymbols;

    SyntaxReveal(const EditorManner &manner, const TextStore &store, const LiveStructure &lines, const DrawnBlocks &blocks, const QString &folder);

    Mode mode() const { return m_mode; }
    /// The inline spans that are opened up because the caret is in them.
    const QList<TextRange> &revealedSpans() const { return m_revealedSpans; }
    /// The start of the line that holds the caret.
    std::optional<qsizetype> activeLine() const { return m_activeLine; }
    bool isFocused() const { return m_caret.isFocused; }

    LineSyntax syntax(const StructureLine &line) const { return syntax(line, m_revealedSpans); }
    /// The same under other revealed spans.
    LineSyntax syntax(const StructureLine &line, const QList<TextRange> &revealed) const;
    /// The spans behind the line's marker; in the order of their precedence, not of their places.
    QList<InlineSpan> inlineSpans(const StructureLine &line) const;
    bool isRevealed(const InlineSpan &span) const { return isRevealed(span, m_revealedSpans); }
    bool isRevealed(const InlineSpan &span, const QList<TextRange> &revealed) const;
    /// Whether a span of a line shows its markers to a caret in it. Backslashes in a link's text belong to the link.
    bool opensAtCaret(const InlineSpan &span, const QList<InlineSpan> &line) const;
    /// Whether the marker of a heading, a footnote or a callout shows as text.
    bool showsLineMarker(const StructureLine &line) const { return m_mode == Mode::Always || isOpen(line); }
    /// The block that the line is drawn as; none while it shows as text.
    const PlacedBlock *drawnBlock(const StructureLine &line) const;
    bool showsFence(qsizetype line) const;
    /// The span at an offset that a click opens.
    std::optional<InlineSpan> linkAt(qsizetype offset) const;
    /// "[!note]" in the first line of a callout.
    std::optional<TextRange> calloutMarker(const StructureLine &line) const;

    // For the editor that owns it. Each answers what looks otherwise now.
    /// `changed`: what was edited or is read otherwise.
    QList<TextRange> textEdited(const TextEdit &edit, QList<TextRange> changed);
    bool setMode(Mode mode);
    QList<TextRange> caretMoved(const CaretState &caret);

private:
    /// Its markup shows because the caret is there.
    bool isOpen(const StructureLine &line) const { return m_mode != Mode::Hidden && m_caret.isFocused && m_activeLine == line.start; }

    /// A run of plain lines with emphasis that goes on from one to the next.
    struct Paragraph {
        TextRange range;
        QList<InlineSpan> spans; ///< from its start
        QList<InlineSpan> placedSpans() const;
    };

    QList<TextRange> spansAround(qsizetype offset) const;
    QSet<qsizetype> fencesFor(const CaretState &caret) const;
    /// The start of the line with the caret, if its look depends on that.
    bool dependsOnCaret(qsizetype lineStart) const;
    qsizetype prefixLength(const StructureLine &line) const;
    void moveMarks(const TextEdit &edit);
    std::optional<TextRange> plainLinesAround(qsizetype line) const;
    const Paragraph *paragraphAt(qsizetype lineStart) const;

    const EditorManner &m_manner;
    const TextStore &m_store;
    const LiveStructure &m_lines;
    const DrawnBlocks &m_blocks;
    const QString &m_folder; ///< Of the note.
    Mode m_mode = Mode::Editing;
    CaretState m_caret;
    QList<TextRange> m_revealedSpans;
    std::optional<qsizetype> m_revealedLine; ///< The start of the line that has them.
    std::optional<qsizetype> m_activeLine;
    QSet<qsizetype> m_shownFences; ///< The starts of their lines.
    // Found when somebody asks.
    mutable QList<Paragraph> m_paragraphs; ///< In order.
    mutable TextRange m_plainText;         ///< Where none was found last.

    /// By the line's start, for one generation.
    mutable QHash<qsizetype, QList<InlineSpan>> m_spans;
    mutable int m_spansGeneration = -1;
};
