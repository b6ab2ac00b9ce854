#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/FormatState.h"
#include "core/markdown/MarkdownLine.h"
#include "ui/writing/EditorHost.h"
#include "ui/writing/OppositeStep.h"
#include "ui/writing/TextColumn.h"
#include "ui/writing/WaitingStyles.h"
#include "ui/text/TextSurface.h"

class Jump;

/// What was copied, with its markup, where other programs get mere text.
inline const QString markdownType = QStringLiteral("application/x-vantu-markdown");
/// The notes that copied text cites.
inline const QString footnotesType = QStringLiteral("application/x-vantu-footnotes");

/// A text in which people write Markdown: a note in either editor, or a table's cell. It knows what keys and formatting
/// commands do to it. An editor derives from it for what comes from the way in which it shows the text.
class MarkdownSurface : public TextSurface, public EditorHost {
    Q_OBJECT
public:
    /// Both must outlive the surface.
    MarkdownSurface(TextStore &store, TextFlow &flow, QWidget *parent = nullptr);

    TextSurface &surface() override { return *this; }
    const NoteSurroundings &surroundings() const override { return m_surroundings; }
    void setSurroundings(const NoteSurroundings &surroundings) { m_surroundings = surroundings; }
    void jumpTo(qsizetype place) override;
    std::optional<InlineSpan> linkUnder(QPointF point) const override;
    std::optional<int> calloutIconAt(QPointF point) const override;
    std::optional<QString> footnoteNumberAt(QPointF point) const override;
    std::optional<CodeBlock> codeBlockAt(QPointF point) const override;
    /// The formats in force at the selection, those included that wait for the next letter.
    FormatState formatState() const;
    Piece piece(TextRange selection) const override;
    void replacePiece(TextRange range, const QString &markdown) override;
    void putInLate(TextRange place, const Fitting &fitting) override;
    /// The result of an editing command, as one undo step.
    void apply(const EditResult &result, bool scrolls = true) override;

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;

    void scrollRangeToVisible(TextRange range) override;
    void insertText(const QString &text, std::optional<TextRange> replacementRange = {}) override;
    void finishComposing() override;
    void insertNewline() override;
    void insertTab() override;
    void insertBacktab() override;
    std::unique_ptr<QMimeData> writeSelection() const override;
    bool readSelection(const QMimeData &data, bool asPlainText = false) override;

    bool hasWaitingStyles() const { return m_waiting.isAt(selectedRange()); }
    /// No style waits any longer: the text is another one.
    void forgetWaitingStyles() { m_waiting.clear(); }
    /// What is written next at the caret has these styles.
    void goOnWith(const FormatState &formats);

protected:
    QString textToPaste(const QMimeData &data, bool asPlainText) const override;
    /// The notes that come along with what is being pasted, unless it comes from this very note.
    const QString &pastedNotes() const { return m_pastedNotes; }
    /// For the editor, as soon as it has a style and whenever it has another.
    void applyStyle();
    /// Puts typed text in as it is to stand, with all that belongs to it.
    virtual void insertFinished(const QString &text, std::optional<TextRange> replacementRange);
    /// Whether marks always show: then they are text that can become code.
    virtual bool seesMarks() const { return true; }

private:
    FormatState writtenFormats() const;
    bool closeFence(const QString &text);
    std::optional<TextRange> selectedCode() const;
    void toggleStyle(const QString &marker);
    void styleTyped(const QString &typed, const QStringList &markers);
    void insertFootnote();
    bool canMoveLines(bool up) const;
    void applyStep(Command command, Command opposite, const std::function<std::optional<EditResult>()> &edit);

    NoteSurroundings m_surroundings;
    TextColumn m_column;
    WaitingStyles m_waiting;
    OppositeStep m_step;
    Jump *m_jump = nullptr; ///< Made for the first one.
    QString m_pastedNotes;
    mutable std::optional<QList<MarkdownLine>> m_lines; ///< Of the text as it is now; read when a format is asked for.
};
