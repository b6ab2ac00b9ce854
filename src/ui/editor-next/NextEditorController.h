#pragma once

#include "core/notes/NoteEditorFactory.h"
#include "ui/editor-next/MarkdownEditor.h"
#include "ui/editor/EditorView.h"

#include <QPointer>

#include <memory>

class TextScrollArea;
class TextSurface;

/// The editor of a session: the engine, the view that people type into, and what passes between them and the session.
class NextEditorController : public QObject, public EditorView {
    Q_OBJECT
public:
    explicit NextEditorController(const NoteEditorSetup &setup);
    ~NextEditorController() override;

    QAbstractScrollArea *editorScrollView() const override;

    QString markdownText() const override { return m_editor.context().store.text(); }
    QString committedMarkdownText() const override { return m_editor.context().store.committedText(); }
    QString displayedText() const override { return markdownText(); }
    bool isComposingText() const override { return m_editor.context().store.hasMarkedText(); }
    TextRange caretSelection() const override;
    bool isInWindow() const override;

    void replaceWholeText(const QString &markdown) override;
    void replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection) override;
    void flushPendingEdits() override {}
    void setPlace(const QString &folder, const QString &titlePlaceholder) override;

    void revealText(TextRange range) override;
    void focusEditor() override;
    void scrollToTopIfFirstShown() override {}
    void placeCaretAt(qsizetype offset) override;

    void toggleFoldAtCaret() override;
    void toggleFoldAtLine(qsizetype lineStart) override;
    QSet<qsizetype> foldedHeadings() const override;
    void foldAll() override { m_editor.folds().foldAll(); }
    void unfoldAll() override { m_editor.folds().unfoldAll(); }

    void find(FindAction) override {}
    void setSearchTerms(const QStringList &, const QSet<QString> &) override {}
    void flash(TextRange range) override { revealText(range); }
    bool revealAttachment(const QSet<QString> &) override { return false; }

private:
    void applyStyle();

    NoteEditorEvents m_events;
    MarkdownEditor m_editor;
    QPointer<TextScrollArea> m_area;
    QPointer<TextSurface> m_surface;
};
