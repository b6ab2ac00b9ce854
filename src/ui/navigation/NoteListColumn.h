#pragma once

#include "core/notes/SearchToken.h"
#include "core/notes/SidebarItem.h"
#include "core/notes/ViewOptions.h"

#include <QPointer>
#include <QWidget>

#include <optional>

class ListMessage;
class NoteListView;
class QLabel;
class QToolButton;
class RowNameField;
class SearchField;
class SuggestionPanel;
class Workspace;

/// The notes of the chosen place: its name, the search, and the list.
class NoteListColumn : public QWidget {
    Q_OBJECT
public:
    explicit NoteListColumn(Workspace &workspace, QWidget *parent = nullptr);
    ~NoteListColumn() override;

    /// What stands in the place of the notes while the files are shown.
    void setFileList(QWidget *files);
    /// Puts the keyboard into the list.
    void focusList();

protected:
    void paintEvent(QPaintEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void connectSearch();
    void connectList();

    void showPlace();
    void showSearch();
    void showNotes();
    void showSelection();
    void showMessage();
    void offerSuggestions();
    void makeRoom();
    void select(const QStringList &notes);
    void showNaming();
    void focusEditor();

    Workspace &m_workspace;
    QLabel *m_title;
    QToolButton *m_options;
    SearchField *m_search;
    NoteListView *m_notes;
    QWidget *m_files = nullptr;
    ListMessage *m_message;
    SuggestionPanel *m_suggestions;
    QWidget *m_room; ///< Of the suggestions, above the notes.
    QList<SearchToken> m_offered; ///< in the rows of the suggestions
    QPointer<RowNameField> m_name; ///< of the note that gets another one
    /// What the rows were last the answer to.
    struct Request {
        std::optional<SidebarItem> place;
        QString text;
        QList<SearchToken> tokens;
        ViewOptions order;
        friend bool operator==(const Request &, const Request &) = default;
    };
    std::optional<Request> m_shown;
};
