/*
 * Turns the chosen place, search, order and options into the list of notes on screen. Most setters
 * return early when nothing changes, otherwise store the value, emit their signal and call
 * update(), which copies all inputs into a ListSource on the main thread and lets a background
 * queue build the list. apply() then swaps in the newest result and trims the selection to it.
 * Options and orders take a detour: setters write to the settings or to the shared table, and the
 * change comes back through readOptions() or the table's callback. When files move or vanish,
 * place, selection and stored orders are adjusted here too.
 */
#include "core/workspace/NoteList.h"

#include "base/AppSettings.h"
#include "core/notes/AttachmentFile.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NotePaths.h"
#include "core/notes/OCRStore.h"
#include "core/workspace/NoteLibrary.h"
#include "core/workspace/Pins.h"

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::milliseconds searchDelay{150};
constexpr qsizetype animatedRows = 3;


} // namespace

// What a background run hands back. The comparison with a copy of the shown list happens there as
// well, so an unchanged list costs the main thread almost nothing.
struct NoteList::Update {
    std::optional<VisibleList> list; ///< nothing when the list already looks like this
    bool animated = false;

    static Update make(const ListSource &source, const VisibleList &shown, bool mayAnimate)
    {
        VisibleList list = VisibleList::make(source);
        // Equal items with another number of pinned ones still make a new list.
        if (list.items == shown.items && list.pinned.size() == shown.pinned.size())
            return {};
        const qsizetype difference = std::abs(list.noteCount() - shown.noteCount());
        // Only the totals are compared: from 10 to 12 notes may be animated, from 10 to 14 not.
        // Neither may a list that was or becomes empty, nor one whose total stays the same, as
        // after sorting.
        const bool isSmall = list.noteCount() > 0 && shown.noteCount() > 0 && difference >= 1 && difference <= animatedRows;
        return {std::move(list), mayAnimate && isSmall};
    }
};

NoteList::NoteList(const NoteLibrary &library, const Pins &pins, SerialQueue &files, QObject *parent)
    : QObject(parent)
    , m_library(library)
    , m_pins(pins)
    , m_orders(this, files, {ViewOptionsStore::name, ViewOptionsStore::update, ViewOptionsStore::entries, ViewOptionsStore::fromEntries}, [this] {
        emit optionsChanged();
        update();
    })
{
    // Without a key this only fills the members and emits nothing. The first list is asked for in
    // open(), through setPlace().
    readOptions();
    m_searchDelay.setSingleShot(true);
    m_searchDelay.setInterval(searchDelay);
    connect(&m_searchDelay, &QTimer::timeout, this, [this] {
        update();
        emit searchApplied();
    });
    m_clock.start(std::chrono::minutes(1));
    connect(&m_clock, &QTimer::timeout, this, [this] {
        const QDate before = std::exchange(m_today, QDate::currentDate());
        if (m_today != before)
            update();
    });
    connect(&library, &NoteLibrary::notesChanged, this, &NoteList::update);
    connect(&pins, &Pins::changed, this, &NoteList::update);
    connect(&OCRStore::shared(), &OCRStore::progressed, this, [this] {
        if (!m_searchText.isEmpty())
            update();
    });
    connect(&Settings::shared(), &Settings::changed, this, &NoteList::readOptions);
}

NoteList::~NoteList() = default;

void NoteList::open(const QString &root)
{
    // The root comes first, since placeKey() and update() both read it.
    m_root = root;
    m_orders.open(root);
    setPlace(SidebarItem{});
}

void NoteList::setPlace(const std::optional<SidebarItem> &place)
{
    if (place == m_place)
        return;
    m_place = place;
    // The place is stored by now, so the update that clearing the tokens starts already uses it;
    // the one at the end replaces it.
    if (isAboutFiles())
        setSearchTokens({}); // they ask for properties of notes
    // Has to be set before update(), which captures it: the step from one place to another is
    // never animated, however few notes differ.
    m_isSwitchingPlace = true;
    emit placeChanged();
    emit optionsChanged(); // each place has its own order
    update();
}

void NoteList::showTag(const QString &tag)
{
    clearSearch();
    // One spelling for all: "Work" and "work" give the same place, as do an accented letter and
    // its letter with a combining accent.
    setPlace(SidebarItem::tag(tag.normalized(QString::NormalizationForm_C).toLower()));
}

void NoteList::searchAllNotes(const QString &text)
{
    setPlace(SidebarItem{});
    showSearch();
    setSearchTokens({});
    setSearchText(text);
}

// Each new text starts the 150 ms again, so during steady typing only the last one is searched
// for. The text is stored at once, though: an update for another reason in the meantime uses it
// already. The same text again starts nothing, and searchApplied doesn't follow.
void NoteList::setSearchText(const QString &text)
{
    if (text == m_searchText)
        return;
    m_searchText = text;
    emit searchChanged();
    m_searchDelay.start();
}

void NoteList::setSearchTokens(const QList<SearchToken> &tokens)
{
    if (tokens == m_searchTokens)
        return;
    m_searchTokens = tokens;
    emit searchChanged();
    update();
}

void NoteList::showSearch()
{
    if (!std::exchange(m_isSearching, true))
        emit searchChanged();
    emit searchFocusRequested();
}

void NoteList::closeSearch()
{
    if (std::exchange(m_isSearching, false))
        emit searchChanged();
    clearSearch();
}

void NoteList::clearSearch()
{
    // The empty text waits for the timer, but if there are tokens, removing them updates at once
    // with both gone.
    setSearchText({});
    setSearchTokens({});
}

QString NoteList::placeKey() const
{
    if (!m_place)
        return u"none"_s;
    using Kind = SidebarItem::Kind;
    switch (m_place->kind) {
    case Kind::AllNotes: return u"all"_s;
    case Kind::Unfiled: return u"unfiled"_s;
    case Kind::Pinned: return u"pinned"_s;
    case Kind::Tasks: return u"tasks"_s;
    case Kind::Files: return u"files"_s;
    case Kind::Archive: return u"archive"_s;
    case Kind::Trash: return u"trash"_s;
    case Kind::Templates: return u"templates"_s;
    case Kind::Tag: return u"tag:"_s + FileNames::composed(m_place->value);
    case Kind::Folder: break;
    }
    const QString relative = NotePaths::relative(m_place->value, m_root);
    // Relative to the root, so the key doesn't depend on where the workspace lies: with root /w,
    // the folder /w/work/plans gives "folder:work/plans". A path that comes back unchanged gives
    // the bare "folder:". moveOrders() takes these keys apart again, so both must agree on the
    // form.
    return u"folder:"_s + (relative == m_place->value ? QString() : FileNames::composed(relative));
}

ViewOptions NoteList::order() const { return m_orders.get().value(placeKey()); }

void NoteList::changeOrder(const std::function<void(ViewOptions &)> &change)
{
    // The key is fixed now, so the change belongs to this place even if another one is shown when
    // it is applied.
    m_orders.change([key = placeKey(), change](ViewOptionsStore::Table &table) { ViewOptionsStore::changePlace(table, key, change); });
}

void NoteList::setSortKey(SortKey key)
{
    changeOrder([key](ViewOptions &order) {
        // Choosing the present key again keeps its direction, even if that was turned round.
        if (key != order.key)
            order = {key, key == SortKey::Title};
    });
}

void NoteList::setSortAscending(bool ascending)
{
    changeOrder([ascending](ViewOptions &order) { order.ascending = ascending; });
}

// The settings file of a workspace may change these too, so the settings are asked again, not the callers.
void NoteList::setIncludesSubfolders(bool includes) { AppSettings::includesSubfolders.set(includes); }
void NoteList::setGroupsByDate(bool groups) { AppSettings::groupsByDate.set(groups); }
void NoteList::setPinnedExpanded(bool expanded) { AppSettings::pinnedExpanded.set(expanded); }

void NoteList::readOptions(const QString &changedKey)
{
    // An empty key means the first reading, which passes this check; changes to other settings end
    // here without a new list.
    if (!changedKey.isEmpty() && changedKey != AppSettings::includesSubfolders.key && changedKey != AppSettings::groupsByDate.key
        && changedKey != AppSettings::pinnedExpanded.key)
        return;
    m_includesSubfolders = AppSettings::includesSubfolders.value();
    m_groupsByDate = AppSettings::groupsByDate.value();
    m_isPinnedExpanded = AppSettings::pinnedExpanded.value();
    if (changedKey.isEmpty())
        return;
    emit optionsChanged();
    update();
}

void NoteList::selectNote(const QString &path)
{
    // The same path still matters while several notes are selected, because choosing it ends that
    // selection.
    if (path == m_selectedNote && m_selectedNotes.isEmpty())
        return;
    m_selectedNote = path;
    m_selectedNotes.clear();
    emit selectionChanged();
}

void NoteList::selectNotes(const QStringList &paths)
{
    // A single path counts as none here and doesn't become the selected note; that is up to
    // selectNote().
    const QStringList several = paths.size() > 1 ? paths : QStringList();
    if (several == m_selectedNotes)
        return;
    m_selectedNotes = several;
    emit selectionChanged();
}

/// Nothing may happen to notes that nobody sees selected.
void NoteList::reduceSelection()
{
    if (m_selectedNotes.isEmpty())
        return;
    QStringList shown;
    for (const QString &note : std::as_const(m_selectedNotes)) {
        if (m_displayed.rows.contains(note))
            shown.append(note);
    }
    // If only one of three is still shown, selectNotes() drops that one too, and the single
    // selected note counts again.
    selectNotes(shown);
}

/// The order in which a folder's notes are listed goes with it.
void NoteList::moveOrders(const QList<FileMover::Moved> &items)
{
    const auto moved = [paths = MovedPaths(MovedPaths::composed(items)), root = FileNames::composed(m_root)](const QString &key) {
        const QString prefix = u"folder:"_s;
        // With root /w and /w/work moved to /w/jobs, "folder:work" becomes "folder:jobs". This is
        // worked out before the prefix is checked, and sliced() mustn't start behind the end:
        // hence the minimum, for short keys such as "all".
        const QString folder = root + u'/' + key.sliced(std::min(key.size(), prefix.size()));
        return key.startsWith(prefix) && paths.contains(folder) ? prefix + NotePaths::relative(paths.now(folder), root) : key;
    };
    const QStringList keys = m_orders.get().keys();
    if (std::ranges::all_of(keys, [&moved](const QString &key) { return moved(key) == key; }))
        return;
    m_orders.change([moved](ViewOptionsStore::Table &table) {
        ViewOptionsStore::Table orders;
        for (const auto &[key, order] : table.asKeyValueRange())
            orders.insert(moved(key), order);
        table = orders;
    });
}

void NoteList::moved(const QList<FileMover::Moved> &items)
{
    const MovedPaths paths(items);
    // Before the place gets its new path, since order() then looks under the new key.
    moveOrders(items);
    if (m_place && m_place->kind == SidebarItem::Kind::Folder && paths.contains(m_place->value)) {
        m_place->value = paths.now(m_place->value);
        m_isSwitchingPlace = true;
        emit placeChanged();
        emit optionsChanged();
        // As long as the library has the notes where they were, the folder would seem to be empty, and they lose their selection.
        if (m_displayed.rows.isEmpty() || !m_library.note(m_displayed.rows.begin().key()))
            update();
    }
    QStringList several;
    for (const QString &note : std::as_const(m_selectedNotes))
        several.append(paths.now(note));
    const QString single = paths.now(m_selectedNote);
    // Rows that are listed by their old names are selected, and get the new ones in a moment.
    const bool isListed = !m_selectedNotes.isEmpty() || m_displayed.rows.contains(m_selectedNote);
    // The exchange stands first so that it runs in any case: the new path is stored even when only
    // the several have changed.
    if (std::exchange(m_selectedNote, single) != single || several != m_selectedNotes) {
        m_selectedNotes = several;
        if (!isListed)
            emit selectionChanged();
    }
}

void NoteList::left(const QList<FileMover::Moved> &items)
{
    const MovedPaths paths(items);
    if (m_place && m_place->kind == SidebarItem::Kind::Folder && paths.contains(m_place->value))
        setPlace(SidebarItem{}); // the same notes, and the sidebar can show it
    // Copied before selectNote(), which clears the several. If a, b and c are selected and the
    // open note a is gone, b and c are selected again below.
    QStringList several = m_selectedNotes;
    several.removeIf([&paths](const QString &note) { return paths.contains(note); });
    if (paths.contains(m_selectedNote))
        selectNote({});
    selectNotes(several);
}

void NoteList::update()
{
    m_work.cancel();
    // A snapshot: the background work reads only this and its copy of the shown list, never the
    // members, which may change meanwhile.
    const ListSource source{.notes = m_library.notes(),
                            .root = m_root,
                            .place = m_place,
                            .pins = m_pins.all(),
                            .order = order(),
                            .query = SearchText::parse(m_searchText),
                            .fileName = AttachmentFile::key(m_searchText),
                            .tokens = m_searchTokens,
                            .recognised = OCRStore::shared().texts(),
                            .includesSubfolders = m_includesSubfolders,
                            .groupsByDate = m_groupsByDate,
                            .isPinnedExpanded = m_isPinnedExpanded};
    SerialQueue &queue = source.query.isEmpty() ? m_queue : m_searchQueue;
    m_work = queue.async(
        [source, shown = m_displayed, mayAnimate = !m_isSwitchingPlace] { return Update::make(source, shown, mayAnimate); }, this,
        [this, number = ++m_updates](Update update) {
            // Two queues can finish in either order. If search 7 is slow and update 8 is done
            // first, 7 no longer matches and is dropped.
            if (number == m_updates)
                apply(std::move(update));
        });
}

void NoteList::apply(Update update)
{
    // Reset even when the list stays as it is, or the next small change in this place wouldn't be
    // animated.
    m_isSwitchingPlace = false;
    if (!update.list)
        return;
    std::swap(m_displayed, *update.list);
    m_queue.async([released = std::move(*update.list)] {}); // freeing a long list takes its time
    // After the swap, as it looks at the new rows, and before the signal, so that listeners find
    // no hidden note among the selected ones.
    reduceSelection();
    emit displayedChanged(update.animated);
}
