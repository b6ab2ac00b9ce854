#pragma once

#include "base/FileMover.h"
#include "core/notes/ViewOptionsStore.h"
#include "core/workspace/SharedValue.h"
#include "core/workspace/VisibleList.h"

#include <QDate>
#include <QObject>
#include <QStringList>
#include <QTimer>

#include <optional>

class NoteLibrary;
class Pins;

/// What the note list shows and why: the place chosen in the sidebar, the search, the order, and the selection.
///
/// The list is made in the background: `displayed` follows a moment after what it depends on, and always the newest request.
class NoteList : public QObject {
    Q_OBJECT
public:
    /// All three live longer than the list.
    NoteList(const NoteLibrary &library, const Pins &pins, SerialQueue &files, QObject *parent = nullptr);
    ~NoteList() override;

    const VisibleList &displayed() const { return m_displayed; }

    // The place.
    const std::optional<SidebarItem> &place() const { return m_place; }
    void setPlace(const std::optional<SidebarItem> &place);
    /// Whether that is the place of the attachments, which has no notes.
    bool isAboutFiles() const { return m_place && m_place->kind == SidebarItem::Kind::Files; }
    /// Ends the search and shows the notes with a tag, given in any case.
    void showTag(const QString &tag);

    // The search. Text filters when typing pauses, tokens at once.
    const QString &searchText() const { return m_searchText; }
    void setSearchText(const QString &text);
    const QList<SearchToken> &searchTokens() const { return m_searchTokens; }
    void setSearchTokens(const QList<SearchToken> &tokens);
    /// Whether the search field is open.
    bool isSearching() const { return m_isSearching; }
    /// Searches all notes for a text, as if somebody had typed it.
    void searchAllNotes(const QString &text);
    /// Opens the search field and asks it to take the focus.
    void showSearch();
    void closeSearch();
    /// Searches for nothing, and leaves the field as it is.
    void clearSearch();

    // Order and options.
    /// The order of the present place.
    ViewOptions order() const;
    /// Another key starts in its usual direction: titles upwards, dates downwards.
    void setSortKey(SortKey key);
    void setSortAscending(bool ascending);
    bool includesSubfolders() const { return m_includesSubfolders; }
    void setIncludesSubfolders(bool includes);
    bool groupsByDate() const { return m_groupsByDate; }
    void setGroupsByDate(bool groups);
    bool isPinnedExpanded() const { return m_isPinnedExpanded; }
    void setPinnedExpanded(bool expanded);

    // The selection.
    /// The note whose row is selected unless several are: the open one. The list may show no row for it.
    const QString &selectedNote() const { return m_selectedNote; }
    /// Ends a selection of several notes.
    void selectNote(const QString &path);
    /// The selected notes when there are several, else empty. Notes that the list doesn't show any more are never among them.
    const QStringList &selectedNotes() const { return m_selectedNotes; }
    void selectNotes(const QStringList &paths);

    /// Notes or folders lie elsewhere now: the place and the selection go with them.
    void moved(const QList<FileMover::Moved> &items);
    /// Notes or folders are gone from their places: nothing there is shown or selected any more.
    void left(const QList<FileMover::Moved> &items);
    /// Another workspace was opened: everything starts with all its notes.
    void open(const QString &root);
    /// Reads again in which order places are shown.
    void reloadOrders() { m_orders.reload(); }
    /// Those that a drive hasn't taken yet are kept for the next start.
    void keepOrdersSafe() { m_orders.keepSafe(); }

signals:
    /// `animated`: a few notes came or went while the place stayed the same.
    void displayedChanged(bool animated);
    void placeChanged();
    void searchChanged();
    void searchFocusRequested();
    /// The text that was typed filters the list now, and is to be marked in the open note.
    void searchApplied();
    void optionsChanged();
    void selectionChanged();

private:
    struct Update;

    void update();
    void apply(Update update);
    void reduceSelection();
    void readOptions(const QString &changedKey = {});
    void moveOrders(const QList<FileMover::Moved> &items);
    void changeOrder(const std::function<void(ViewOptions &)> &change);
    /// Under which name the order of the present place is stored.
    QString placeKey() const;

    const NoteLibrary &m_library;
    const Pins &m_pins;
    SharedValue<ViewOptionsStore::Table> m_orders;
    QString m_root;

    VisibleList m_displayed;
    std::optional<SidebarItem> m_place;
    bool m_isSwitchingPlace = false;
    QString m_searchText;
    QList<SearchToken> m_searchTokens;
    QTimer m_searchDelay;
    /// Asks whether a new day has begun, which computers also sleep into: "today" then stands above other notes.
    QTimer m_clock;
    QDate m_today = QDate::currentDate();
    bool m_isSearching = false;
    bool m_includesSubfolders = true;
    bool m_groupsByDate = true;
    bool m_isPinnedExpanded = true;
    QString m_selectedNote;
    QStringList m_selectedNotes;

    int m_updates = 0;
    SerialQueue::Work m_work;
    SerialQueue m_queue{QStringLiteral("NoteList")};
    /// Apart, since a search may have to wait until the notes' texts are read.
    SerialQueue m_searchQueue{QStringLiteral("NoteList.search")};
};
