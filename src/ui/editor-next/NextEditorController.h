#pragma once

#include "core/session/NoteEditorFactory.h"
#include "ui/editor-next/MarkdownEditor.h"
#include "ui/editor-next/NextEditorHost.h"
#include "ui/editor/EditorView.h"

#include <QObject>
#include <QPointer>
#include <QPropertyAnimation>

class FindBar;
class NextNoteTextView;
class TextScrollArea;

/// The editor of a session: the engine, the view that people type into, and what passes between them and the session.
class NextEditorController : public QObject, public EditorView {
    Q_OBJECT
public:
    explicit NextEditorController(const NoteEditorSetup &setup);
    ~NextEditorController() override;

    QAbstractScrollArea *editorScrollView() const override;
    TextSurface *textSurface() const override;
    FormatState formatState() const override;

    QString markdownText() const override;
    QString committedMarkdownText() const override;
    QString displayedText() const override { return markdownText(); }
    bool isComposingText() const override;
    TextRange caretSelection() const override;
    bool isInWindow() const override;

    void replaceWholeText(const QString &markdown) override;
    void replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection = {}) override;
    void flushPendingEdits() override {}
    void setPlace(const QString &folder, const QString &titlePlaceholder) override;

    void revealText(TextRange range) override;
    void focusEditor() override;
    void scrollToTopIfFirstShown() override;
    void placeCaretAt(qsizetype offset) override;

    void toggleFoldAtCaret() override;
    void toggleFoldAtLine(qsizetype lineStart) override;
    QSet<qsizetype> foldedHeadings() const override;
    void foldAll() override;
    void unfoldAll() override;

    void find(FindAction action) override;
    void setSearchTerms(const QStringList &terms, const QSet<QString> &matchingAttachments) override;
    void flash(TextRange range) override;
    bool revealAttachment(const QSet<QString> &names) override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void connectEvents();
    void reloadTheme();
    bool isInText(TextRange range) const;
    /// Changes folds, with the caret's line staying where it is on the screen.
    template<typename Change> void changeFolds(Change change);
    std::optional<qreal> caretLineTop() const;
    void scrollLineToTop(qreal top);
    void scheduleViewportReport();
    void reportViewport();

    const NoteEditorEvents m_events;
    EditorTheme m_theme;
    MarkdownEditor m_editor;
    QPointer<TextScrollArea> m_area;
    QPointer<NextNoteTextView> m_view;
    NextEditorHost m_host;
    FindBar *m_findBar = nullptr; ///< In the area, once it was asked for.
    QPropertyAnimation m_scrolling;
    TextRange m_revealed; ///< Shown when the scrolling ends.
    bool m_shownOnce = false; ///< It was scrolled to a place, and isn't thrown back to the top.
    bool m_reportScheduled = false;
};
