#pragma once

#include "base/TextRange.h"
#include "core/session/NoteEditorHandle.h"

#include <QTimer>
#include <QWidget>

#include <optional>

class EditorView;
class FindField;
class TextSurface;

/// Searches and replaces in the note being edited, whichever editor it is: a bar above its text.
///
/// Case, width and the two kana scripts make no difference to a search. The found places are marked as long as the bar is
/// open; the one that was gone to is selected, so that the keyboard goes on from there when the bar closes.
class FindBar : public QWidget {
    Q_OBJECT
public:
    /// Belongs to the editor's scroll area, and takes room from its text while it is open.
    explicit FindBar(EditorView &editor);

    void perform(FindAction action);
    /// All places where the text is found that was searched last.
    const QList<TextRange> &places();

protected:
    void paintEvent(QPaintEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QList<TextRange>::const_iterator placeFrom(qsizetype offset) const;
    enum class Direction { Backward, Forward };

    void addRows();
    void open(bool replaces);
    void close();
    /// Gives the bar its room. What is being read stays where it is, as far as the text's margin allows.
    void takeRoom(int height);

    void searchTextChanged();
    void takeLastWanted();
    void step(Direction direction);
    /// To the nearest place in that direction, around the ends of the text.
    void goFrom(qsizetype offset, Direction direction);
    void goTo(TextRange place);
    /// The place that was gone to last, as long as the user hasn't gone elsewhere.
    std::optional<TextRange> current();
    bool canReplace(TextRange place) const;
    void tellReplaced(qsizetype count);
    void replace();
    void replaceAll();
    void showPlaces();

    EditorView &m_editor;
    TextSurface &m_surface;
    FindField *m_search;
    FindField *m_replacement;
    QWidget *m_replaceButtons;
    QTimer m_refresh; ///< Marks the places anew once the user stops typing.

    QString m_wanted;
    QList<TextRange> m_places;
    bool m_isStale = true; ///< The text is another one than `m_places` were found in.
    std::optional<TextRange> m_current;
    TextRange m_selected; ///< What the text made of the selection of `m_current`.
    qsizetype m_origin = 0; ///< Where the search began: the first place behind it is shown while its text is typed.
    int m_room = 0;
    int m_shift = 0; ///< How far the text was scrolled to make room.
};
