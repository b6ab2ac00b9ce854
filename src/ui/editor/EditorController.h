#pragma once

#include "core/session/NoteEditorFactory.h"
#include "ui/editor/EditorView.h"
#include "ui/editor/NoteSurroundings.h"
#include "ui/theme/EditorTheme.h"

#include <QObject>
#include <QPointer>
#include <QPropertyAnimation>

class FindBar;
class MarkdownSurface;
class TextScrollArea;
struct EditorStyle;

/// What a session and a window have of an editor, whichever it is: the note in its scroll area, the ways to bring a place into
/// sight, the report of what is being read, the find bar. An editor derives from it for its text and its folds.
class EditorController : public QObject, public EditorView {
    Q_OBJECT
public:
    explicit EditorController(const NoteEditorSetup &setup);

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
    void find(FindAction action) override;
    void flash(TextRange range) override;

protected:
    /// Once, before anything else is asked of it: the view belongs to the scroll area from then on.
    void setView(MarkdownSurface *view);
    /// It stands on the editor's engine, and has to go before that. Whoever shows it may have taken it along already.
    void deleteView();

    /// At the beginning, and whenever the user has chosen otherwise.
    virtual void setStyle(const EditorStyle &style) = 0;
    virtual void setSyntaxMode(EditorTheme::MarkdownSymbols mode) = 0;

    /// Changes what is folded, with the caret's line staying where it is on the screen.
    void changeFolds(const std::function<void()> &change);

    bool eventFilter(QObject *watched, QEvent *event) override;

    const NoteEditorEvents m_events;

private:
    void reloadTheme();
    bool isInText(TextRange range) const;
    qreal caretLineTop() const;
    int positionAtTop(qsizetype offset) const;
    void scheduleViewportReport();
    void reportViewport();

    NoteSurroundings m_surroundings;
    EditorTheme m_theme;
    QPointer<TextScrollArea> m_area;
    QPointer<MarkdownSurface> m_view;
    FindBar *m_findBar = nullptr; ///< In the area, once it was asked for.
    QPropertyAnimation m_scrolling;
    TextRange m_revealed; ///< Shown when the scrolling ends.
    bool m_shownOnce = false; ///< It was scrolled to a place, and isn't thrown back to the top.
    bool m_reportScheduled = false;
};
