#pragma once

#include "core/markdown/FormatState.h"
#include "core/markdown/MarkdownLine.h"
#include "core/markdown/EditResult.h"
#include "ui/editor-next/EditorTextView.h"

#include <QStringList>

/// The text of a note as people write it: what keys and formatting commands do to Markdown.
class NextNoteTextView : public EditorTextView {
    Q_OBJECT
public:
    explicit NextNoteTextView(MarkdownEditor &editor, bool hasTitleLine, QWidget *parent = nullptr);

    /// The formats in force at the selection, those included that wait for the next letter.
    FormatState formatState() const;

    /// The result of an editing command, as one undo step.
    void apply(const EditResult &result, bool scrolls = true);

    bool performCommand(const QString &command) override;
    std::optional<CommandState> commandState(const QString &command) const override;

    void setSelectedRange(TextRange range, TextAffinity affinity = TextAffinity::Downstream, bool stillSelecting = false) override;
    void insertText(const QString &text, std::optional<TextRange> replacementRange = {}) override;
    void insertNewline() override;
    void insertTab() override;
    void insertBacktab() override;

private:
    /// Styles switched on where nothing is written yet: they enclose what is typed there next.
    struct PendingStyles {
        qsizetype location = 0;
        QStringList markers; ///< In the order in which they were chosen.
    };

    void insertTyped(const QString &text, std::optional<TextRange> replacementRange);
    void insertStyled(const QString &text, const QStringList &markers, std::optional<TextRange> replacementRange);
    bool needsSpace(qsizetype place) const;
    bool closeFence(const QString &text);
    void addMissingFootnote();
    void toggleStyle(const QString &marker);
    void togglePending(const QString &marker);
    void insertFootnote();
    bool canMoveLines(bool up) const;

    const bool m_hasTitleLine;
    std::optional<PendingStyles> m_pending;
    mutable std::optional<QList<MarkdownLine>> m_lines; ///< Of the text as it is now; read when a format is asked for.
};
