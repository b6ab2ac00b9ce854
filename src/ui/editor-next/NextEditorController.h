/*
 * Joins the Markdown engine to the session's controller interface. The engine is a member and
 * holds the text; tables and embeds belong to the view and are only pointed to here. Text and
 * folds are read from the engine, while edits pending in a table have to be flushed before the
 * text is complete.
 */
#pragma once

#include "ui/editor-next/MarkdownEditor.h"
#include "ui/editor/EditorController.h"
#include "ui/editor/embeds/Embeds.h"
#include "ui/editor/table/TableEditor.h"

/// The editor of a session: the engine, the view that people type into, and what passes between them and the session.
class NextEditorController : public EditorController {
    Q_OBJECT
public:
    explicit NextEditorController(const NoteEditorSetup &setup);
    ~NextEditorController() override;

    QString markdownText() const override;
    QString committedMarkdownText() const override;
    QString displayedText() const override { return markdownText(); }

    void replaceWholeText(const QString &markdown) override;
    // Commits what is being edited in a table, which until then may not be in the Markdown text.
    void flushPendingEdits() override { m_tables->commit(); }
    void setPlace(const QString &folder, const QString &titlePlaceholder) override;

    void toggleFoldAtCaret() override;
    void toggleFoldAtLine(qsizetype lineStart) override;
    QSet<qsizetype> foldedHeadings() const override;
    void foldAll() override;
    void unfoldAll() override;

    void setSearchTerms(const QStringList &terms, const QSet<QString> &matchingAttachments) override;
    bool revealAttachment(const QSet<QString> &names) override;

    void selectFound(TextRange range) override;
    void focusEditor() override;
    FormatState formatState() const override;
    bool isComposingText() const override;

    TableEditor &tables() { return *m_tables; }

protected:
    void setStyle(const EditorStyle &style) override { m_editor.setStyle(style); }
    void setSyntaxMode(EditorTheme::MarkdownSymbols mode) override { m_editor.setSyntaxMode(mode); }

private:
    MarkdownEditor m_editor;
    // Tools of the view.
    TableEditor *m_tables = nullptr;
    Embeds *m_embeds = nullptr;
};
