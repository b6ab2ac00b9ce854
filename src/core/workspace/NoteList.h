#pragma once

#include "core/notes/SearchToken.h"
#include "core/notes/SidebarItem.h"
#include "core/notes/ViewOptions.h"
#include "core/workspace/VisibleList.h"

#include <QObject>
#include <QStringList>

#include <optional>

/// What the note list shows and why: the place chosen in the sidebar, the search, the order, and the selection.
class NoteList : public QObject {
    Q_OBJECT
public:
    explicit NoteList(QObject *parent = nullptr);

    const VisibleList &displayed() const { return m_displayed; }

    // The place.
    const std::optional<SidebarItem> &place() const { return m_place; }
    void setPlace(const std::optional<SidebarItem> &place);

    // The search. Text filters when typing pauses, tokens at once.
    const QString &searchText() const { return m_searchText; }
    void setSearchText(const QString &text);
    const QList<SearchToken> &searchTokens() const { return m_searchTokens; }
    void setSearchTokens(const QList<SearchToken> &tokens);
    /// Whether the search field is open.
    bool isSearching() const { return m_isSearching; }
    /// Opens the search field and asks it to take the focus.
    void showSearch();
    void closeSearch();

    // Order and options.
    ViewOptions order() const;
    void setSortKey(SortKey key);
    void setSortAscending(bool ascending);
    bool includesSubfolders() const { return m_includesSubfolders; }
    void setIncludesSubfolders(bool includes);
    bool groupsByDate() const { return m_groupsByDate; }
    void setGroupsByDate(bool groups);
    bool isPinnedExpanded() const { return m_isPinnedExpanded; }
    void setPinnedExpanded(bool expanded);

    // The selection: always what the list shows as selected.
    /// The one selected note, as a path; empty with none or several.
    const QString &selectedNote() const { return m_selectedNote; }
    void selectNote(const QString &path);
    /// Several selected notes; empty with one or none.
    const QStringList &selectedNotes() const { return m_selectedNotes; }
    void selectNotes(const QStringList &paths);

signals:
    /// `animated`: a few notes came or went while the place stayed the same.
    void displayedChanged(bool animated);
    void placeChanged();
    void searchChanged();
    void searchFocusRequested();
    void optionsChanged();
    void selectionChanged();

private:
    VisibleList m_displayed;
    std::optional<SidebarItem> m_place;
    QString m_searchText;
    QList<SearchToken> m_searchTokens;
    bool m_isSearching = false;
    bool m_includesSubfolders = true;
    bool m_groupsByDate = true;
    bool m_isPinnedExpanded = true;
    QString m_selectedNote;
    QStringList m_selectedNotes;
};
