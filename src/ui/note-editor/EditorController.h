#pragma once

#include "core/session/NoteEditorFactory.h"
#include "ui/note-editor/MarkdownEditor.h"
#include "ui/writing/EditorView.h"
#include "ui/writing/NoteSurroundings.h"

#include <QObject>
#include <QPointer>

class EditorTextView;
class Embeds;
class FilePaste;
class FindBar;
class MarkdownSurface;
class SearchMarks;
class TableEditor;
class TextScrollArea;

/// What a session and a window have of an editor: the engine, the view that people type into with all its tools, the ways to
/// bring a place into sight, the report of what is being read, the find bar.
class EditorController : public QObject, public EditorView {
    Q_OBJECT
public:
    /// Asked again whenever the settings change.
    using Manner = const EditorManner &(*)();

    explicit EditorController(const NoteEditorSetup &setup, Manner manner = EditorManner::next);
    ~EditorController() override;

    QString displayedText() const override { return m_editor.context().store.text(); }
    QString committedMarkdownText() const override { return m_editor.context().store.committedText(); }
    void replaceWholeText(const QString &markdown, const Change &again = {}) override;
    void flushPendingEdits() override;
    bool awaitsFiles() const override;
    void finishFiles() override;

    QAbstractScrollArea *editorScrollView() const override;
    TextSurface *textSurface() const override;
    void selectFound(TextRange range) override;
    FormatState formatState() const override;

    bool isComposingText() const override;
    TextRange caretSelection() const override;
    bool isInWindow() const override;
    void setPlace(const QString &folder, const QString &titlePlaceholder) override;
    void replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection = {}) override;

    void revealText(TextRange range) override;
    void focusEditor() override;
    void scrollToTopIfFirstShown() override;
    void placeCaretAt(qsizetype offset) override;

    void toggleFoldAtCaret() override;
    void toggleFoldAtLine(qsizetype lineStart) override;
    QSet<qsizetype> foldedHeadings() const override { return m_editor.context().folds.foldedHeadings(); }
    void foldAll() override;
    void unfoldAll() override;

    void setSearchTerms(const QStringList &terms, const QSet<QString> &matchingAttachments) override;
    bool revealAttachment(const QSet<QString> &names) override;
    void find(FindAction action) override;
    void flash(TextRange range) override;

    TableEditor &tables() { return *m_tables; }

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void addTools();
    void connectAll();
    /// Changes what is folded, with the caret's line staying where it is on the screen.
    void changeFolds(const std::function<void()> &change);
    void reloadSettings();
    /// What has the input: the note, or a table's open cell.
    MarkdownSurface &writtenText() const;
    bool isInText(TextRange range) const;
    qreal caretLineTop() const;
    void scheduleViewportReport();
    void reportViewport();

    const NoteEditorEvents m_events;
    NoteSurroundings m_surroundings;
    const Manner m_manner;
    EditorTheme m_theme;
    MarkdownEditor m_editor;
    // Whoever shows the view may take it along when he goes.
    QPointer<TextScrollArea> m_area;
    QPointer<EditorTextView> m_view;
    // Tools of the view.
    FilePaste *m_files = nullptr;
    TableEditor *m_tables = nullptr;
    Embeds *m_embeds = nullptr;
    SearchMarks *m_searchMarks = nullptr;
    FindBar *m_findBar = nullptr; ///< In the area, once it was asked for.
    bool m_shownOnce = false; ///< It was scrolled to a place, and isn't thrown back to the top.
    bool m_reportScheduled = false;
};
