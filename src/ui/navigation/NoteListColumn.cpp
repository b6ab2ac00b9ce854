/*
 * Joins the title, search field, suggestions, notes and messages of the middle column to the
 * workspace's `NoteList`. Input goes to the `NoteList`, and its signals come back to the `show…`
 * methods, which read the present state again instead of keeping their own. The column itself
 * remembers only the last request, to know when to scroll, and the offered tokens, to know what a
 * chosen row means. A file list can take the place of the notes; `showPlace` switches between them
 * and moves the focus proxy along.
 */
#include "ui/navigation/NoteListColumn.h"

#include "base/FileError.h"
#include "base/InterfaceText.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NoteNames.h"
#include "core/workspace/Workspace.h"
#include "ui/navigation/ListDropArea.h"
#include "ui/navigation/ListMessage.h"
#include "ui/navigation/ListOptionsMenu.h"
#include "ui/navigation/NoteListView.h"
#include "ui/navigation/NoteMenu.h"
#include "ui/navigation/PlaceTitle.h"
#include "ui/navigation/RowNameField.h"
#include "ui/navigation/SearchField.h"
#include "ui/navigation/SearchSuggestions.h"
#include "ui/navigation/TrashBar.h"
#include "ui/navigation/UnreadableNotes.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/MenuButton.h"
#include "ui/theme/NamePainting.h"
#include "ui/theme/SuggestionPanel.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace {

constexpr int widestTitle = 220;

/// One line that gives way in its middle.
class Title : public QLabel {
public:
    Title()
    {
        setFont(Fonts::interface(14, QFont::DemiBold));
        setMaximumWidth(widestTitle);
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    }
    // Without a minimum width the layout may make the label narrower than its text, which is then
    // shortened while painting.
    QSize minimumSizeHint() const override { return {0, QLabel::minimumSizeHint().height()}; }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(Palette::text());
        paintName(painter, rect(), text(), Qt::ElideMiddle);
    }
};

QToolButton *makeOptionsButton(NoteList &list)
{
    auto *button = new MenuButton(u"ellipsis"_s, interfaceText(u"並び順と表示"), [&list](QMenu &menu) { fillListOptionsMenu(menu, list); });
    button->setIconSize({18, 18});
    button->setFixedSize(28, 28);
    QSizePolicy policy = button->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // all below it stays where it is
    button->setSizePolicy(policy);
    return button;
}

/// The folder whose notes needn't say where they lie.
QString homeFolder(const std::optional<SidebarItem> &place, const QString &root)
{
    if (place && place->kind == SidebarItem::Kind::Folder)
        return place->value;
    if (place && place->kind == SidebarItem::Kind::Trash)
        return SystemFolders::path(root, SystemFolders::trash);
    if (place && place->kind == SidebarItem::Kind::Archive)
        return SystemFolders::path(root, SystemFolders::archive);
    // Also for places that are no folder, such as all notes or the tasks, and when there is no
    // place.
    return root;
}

/// Why nobody knows what lies in a folder; empty when somebody does.
QString whyUnknown(const QString &folder, const NoteLibrary &library)
{
    for (const auto &[place, error] : library.unreadable().asKeyValueRange()) {
        // The folder is looked for inside the unreadable place, not the other way round: an
        // unreadable parent explains an empty subfolder, but an unreadable subfolder doesn't
        // explain its parent. Entries with error 0 are passed over.
        if (error != 0 && NotePaths::isWithin(folder, place))
            return FileError{error, place}.text();
    }
    return {};
}

} // namespace

NoteListColumn::NoteListColumn(Workspace &workspace, QWidget *parent)
    : QWidget(parent)
    , m_workspace(workspace)
    , m_title(new Title)
    , m_options(makeOptionsButton(workspace.list()))
    , m_search(new SearchField)
    , m_notes(new NoteListView)
    , m_message(new ListMessage(this))
    , m_suggestions(new SuggestionPanel(this))
    , m_room(new QWidget(this))
{
    setBackgroundRole(QPalette::AlternateBase);
    m_room->setFixedHeight(0);
    // The filters tell when the panel hides, so that its room closes, and when the notes move, so
    // that the line above them is painted anew.
    m_suggestions->installEventFilter(this);
    m_notes->installEventFilter(this);
    auto *header = new QHBoxLayout;
    header->setContentsMargins(NoteRowPainter::margin, 12, NoteRowPainter::boxMargin, 6);
    header->setSpacing(8);
    header->addWidget(m_title, 1);
    header->addStretch();
    header->addWidget(m_options);
    auto *search = new QHBoxLayout;
    search->setContentsMargins(NoteRowPainter::boxMargin, 0, NoteRowPainter::boxMargin, 8);
    search->addWidget(m_search);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addLayout(header);
    column->addLayout(search);
    column->addWidget(m_room);
    column->addWidget(new TrashBar(workspace));
    column->addWidget(m_notes, 1);
    column->addWidget(new UnreadableNotes(workspace.library()));

    new ListDropArea(*this, workspace);
    connectSearch();
    connectList();
    // The signals connected above only tell of changes, so the state that is there already is
    // shown once by hand.
    showPlace();
    showNotes();
}

NoteListColumn::~NoteListColumn()
{
    m_search->disconnect(this); // it loses the focus when the rest of this is gone
}

void NoteListColumn::setFileList(QWidget *files)
{
    m_files = files;
    auto *column = static_cast<QVBoxLayout *>(layout());
    // Directly below the notes and with the same stretch. Only one of the two is visible at a
    // time, so each gets the full height.
    column->insertWidget(column->indexOf(m_notes) + 1, files, 1);
    // The present place may be one of files already.
    showPlace();
}

void NoteListColumn::connectSearch()
{
    NoteList &list = m_workspace.list();
    connect(m_search, &QLineEdit::textChanged, &list, &NoteList::setSearchText);
    connect(&list, &NoteList::searchChanged, this, &NoteListColumn::showSearch);
    connect(&list, &NoteList::searchFocusRequested, this, [this] {
        // Selecting everything again would let the next key replace what is being typed.
        if (m_search->hasFocus())
            return;
        m_search->setFocus(Qt::ShortcutFocusReason);
        m_search->selectAll();
    });
    connect(m_search, &SearchField::focusChanged, this, [this, &list](bool hasFocus) {
        // Getting the focus opens the search. Losing it closes the search only when neither text
        // nor tokens are left, so that results stay while the user goes through them.
        if (hasFocus && !list.isSearching())
            list.showSearch();
        else if (!hasFocus && list.searchText().isEmpty() && list.searchTokens().isEmpty())
            list.closeSearch();
        offerSuggestions();
    });
    connect(m_search, &SearchField::composingChanged, this, &NoteListColumn::offerSuggestions);
    connect(m_search, &SearchField::closed, this, [this, &list] {
        list.closeSearch();
        focusList();
    });
    connect(m_search, &SearchField::removed, this, [&list](const SearchToken &token) {
        QList<SearchToken> tokens = list.searchTokens();
        tokens.removeOne(token);
        list.setSearchTokens(tokens);
    });

    const auto choose = [this, &list](int row) {
        // A copy, because the change of text below can come back through `showSearch` and
        // `offerSuggestions`, which replace `m_offered`. The row is an index into that list, as
        // the panel was given one row for each token in the same order.
        const SearchToken token = m_offered[row];
        list.setSearchText({}); // it asked for this condition
        list.setSearchTokens(list.searchTokens() + QList{token});
    };
    connect(m_suggestions, &SuggestionPanel::chosen, this, choose);
    connect(m_search, &SearchField::stepped, this, [this](int direction) {
        // Visible suggestions have the arrows first. Without them Down goes to the first note, and
        // Up does nothing.
        if (m_suggestions->isVisible())
            m_suggestions->step(direction);
        else if (direction > 0 && m_notes->selectFirst())
            focusList();
    });
    connect(m_search, &SearchField::confirmed, this, [this, choose] {
        // Return takes the highlighted suggestion. With none highlighted it only hides the panel,
        // and the next Return selects the first note and goes to the editor.
        if (const auto row = m_suggestions->highlighted())
            choose(*row);
        else if (m_suggestions->isVisible())
            m_suggestions->hide();
        else if (m_notes->selectFirst())
            focusEditor();
    });
}

void NoteListColumn::connectList()
{
    NoteList &list = m_workspace.list();
    const OpenNotes &open = m_workspace.openNotes();
    connect(&open, &OpenNotes::unsavedProblemsChanged, this, [this, &open] {
        // The whole list each time, so that a note whose problem is over loses its mark.
        QStringList files;
        for (const DocumentSession *note : open.withUnsavedProblem())
            files.append(note->file());
        m_notes->setUnsaved(files);
    });
    connect(&list, &NoteList::placeChanged, this, &NoteListColumn::showPlace);
    connect(&m_workspace, &Workspace::rootChanged, this, &NoteListColumn::showPlace);
    connect(&m_workspace.library(), &NoteLibrary::foldersChanged, this, &NoteListColumn::showPlace); // it may be getting a name
    connect(&list, &NoteList::displayedChanged, this, &NoteListColumn::showNotes);
    connect(&list, &NoteList::selectionChanged, this, &NoteListColumn::showSelection);
    connect(&m_workspace.library(), &NoteLibrary::loadingChanged, this, &NoteListColumn::showMessage);
    connect(&m_workspace.library(), &NoteLibrary::notesChanged, this, &NoteListColumn::showMessage); // its folder may have become unreadable
    // The line above the notes belongs to this column and depends on the scroll position, but
    // scrolling repaints only the notes. One row of pixels is enough.
    connect(m_notes->verticalScrollBar(), &QScrollBar::valueChanged, this, [this] { update(0, m_notes->y() - 1, width(), 1); });
    connect(m_notes, &NoteListView::notesSelected, this, &NoteListColumn::select);
    connect(m_notes, &NoteListView::editorRequested, this, &NoteListColumn::focusEditor);
    connect(m_notes, &NoteListView::deletionRequested, &m_workspace.files(), &FileOperations::trashNotes);
    m_notes->fillMenu = [this](QMenu &menu, const QStringList &notes) { fillNoteMenu(menu, m_workspace, notes); };
    connect(&m_workspace.naming(), &ItemNaming::noteChanged, this, &NoteListColumn::showNaming);
    connect(m_notes, &NoteListView::pinnedToggled, &list, [&list] { list.setPinnedExpanded(!list.isPinnedExpanded()); });
}

void NoteListColumn::showPlace()
{
    const auto &place = m_workspace.list().place();
    // A folder that is just getting its name is shown with the coming one; otherwise the title is
    // made from the place.
    const QString coming = place ? m_workspace.library().comingFolderName(place->value) : QString();
    const QString title = coming.isEmpty() ? placeTitle(place) : coming;
    m_title->setText(title);
    m_notes->setAccessibleName(title);
    m_search->setPrompt(place ? interfaceText(u"%1から検索").arg(title) : interfaceText(u"検索"));
    m_options->setVisible(!m_workspace.list().isAboutFiles());
    const bool showsFiles = m_files && m_workspace.list().isAboutFiles();
    m_notes->setHidden(showsFiles);
    if (m_files)
        m_files->setVisible(showsFiles);
    setFocusProxy(showsFiles ? m_files : m_notes);
    m_notes->setHomeFolder(homeFolder(place, m_workspace.root()));
    // Last, since it says nothing while the notes are hidden, which was decided above.
    showMessage();
}

void NoteListColumn::showSearch()
{
    const NoteList &list = m_workspace.list();
    // Text typed here comes back by this way. Setting it again would move the cursor to the end,
    // also when somebody types in the middle.
    if (m_search->text() != list.searchText())
        m_search->setText(list.searchText());
    m_search->setTokens(list.searchTokens());
    offerSuggestions();
    showMessage();
}

void NoteListColumn::offerSuggestions()
{
    const NoteList &list = m_workspace.list();
    const auto tags = [this] { return NoteNames::tags(m_workspace.library().contents()); };
    // The input method has its own list there.
    const bool isWanted = m_search->hasFocus() && !m_search->isComposing();
    // The tags are passed as a function, so the library's contents are not gone through before
    // `make` asks for them.
    m_offered = isWanted ? SearchSuggestions::make(list.searchText(), list.searchTokens(), list.place(), tags) : QList<SearchToken>();
    QList<SuggestionPanel::Suggestion> rows;
    for (const SearchToken &token : std::as_const(m_offered))
        rows.append({SearchSuggestions::symbol(token), SearchSuggestions::label(token)});
    m_suggestions->offer(rows);
    // The number of rows may have changed the panel's height, which no event watched here reports.
    makeRoom();
}

/// What is found stands below the suggestions, not behind them.
void NoteListColumn::makeRoom()
{
    const NoteList &list = m_workspace.list();
    const bool isFinding = !list.searchText().isEmpty() || !list.searchTokens().isEmpty();
    // Without a search the panel lies over the ordinary list and takes no room. `isHidden` asks
    // about the panel alone, so the answer is the same while the column itself isn't on the
    // screen.
    m_room->setFixedHeight(isFinding && !m_suggestions->isHidden() ? m_suggestions->height() : 0);
}

bool NoteListColumn::eventFilter(QObject *watched, QEvent *event)
{
    // The panel can also be hidden without a new offer, as Return does; its room has to go then
    // too.
    if (watched == m_suggestions && event->type() == QEvent::Hide)
        makeRoom();
    if (watched == m_notes && event->type() == QEvent::Move)
        update(); // the line above the notes goes with them
    return QWidget::eventFilter(watched, event);
}

void NoteListColumn::showNotes()
{
    const NoteList &list = m_workspace.list();
    const Request request{list.place(), list.searchText(), list.searchTokens(), list.order()};
    const std::optional<Request> shown = std::exchange(m_shown, request);
    // Hits are read from the top. Among all notes people look for the open one.
    const bool isSearch = !request.text.isEmpty() || !request.tokens.isEmpty();
    // Only a new place, text, token or order scrolls. When the notes merely change, the request is
    // equal and the list stays where the user left it; the first call has nothing to compare with.
    if (shown && *shown != request)
        m_notes->scrollToStart(!isSearch);
    m_notes->setShownDate(request.order.key);
    // Asked before the list is replaced. Sorted by title, typing a new title can move the note
    // from the top to the bottom: if it was in sight, it is revealed again below, but a note that
    // the user had scrolled away doesn't pull the list back.
    const bool followsTitle = request.order.key == SortKey::Title && m_notes->isInSight(list.selectedNote());
    m_notes->showList(list.displayed(), shown && shown->place == request.place);
    showSelection();
    if (followsTitle && !m_notes->isInSight(list.selectedNote()))
        m_notes->revealNote(list.selectedNote());
    showMessage();
}

void NoteListColumn::showSelection()
{
    const NoteList &list = m_workspace.list();
    // `selectedNotes` is empty when just one note is selected, and `selectedNote` steps in: three
    // marked notes give three paths, a single one gives a list of one.
    m_notes->setSelectedNotes(list.selectedNotes().isEmpty() ? QStringList(list.selectedNote()) : list.selectedNotes());
}

void NoteListColumn::showMessage()
{
    const NoteList &list = m_workspace.list();
    // The order matters. While the library is loading, an empty result proves nothing yet, so that
    // comes before "not found"; and a folder that can't be read must not be called empty, so its
    // reason comes before the last two texts.
    if (m_workspace.root().isEmpty() || list.displayed().noteCount() > 0 || m_notes->isHidden())
        m_message->say({});
    else if (m_workspace.library().isLoading())
        m_message->say(interfaceText(u"メモを読み込み中…"), true);
    else if (!list.searchText().isEmpty() || !list.searchTokens().isEmpty())
        m_message->say(interfaceText(u"見つかりません"));
    else if (const QString reason = whyUnknown(homeFolder(list.place(), m_workspace.root()), m_workspace.library()); !reason.isEmpty())
        m_message->say(reason);
    else if (list.place() && list.place()->kind == SidebarItem::Kind::Tasks)
        m_message->say(interfaceText(u"未完了の項目はありません"));
    else
        m_message->say(interfaceText(u"メモがありません"));
}

void NoteListColumn::select(const QStringList &notes)
{
    // Several notes are only selected, and the editor keeps what it has. `notes` must not be
    // empty, since `first` needs an element.
    if (notes.size() > 1)
        return m_workspace.list().selectNotes(notes);
    m_workspace.list().selectNote(notes.first());
    m_workspace.openNotes().open(notes.first());
    const DocumentSession *const open = m_workspace.openNotes().active();
    // The hit is looked for in the active note, so this one must really have become active.
    if (open && open->file() == notes.first())
        m_workspace.revealSearchHit();
}

void NoteListColumn::showNaming()
{
    // Before anything else: when the naming is over, `note` is empty and this is all there is to
    // do.
    if (m_name)
        m_name->dismiss();
    const QString note = m_workspace.naming().note();
    const NoteSummary *const summary = m_workspace.library().note(note);
    m_notes->revealNote(note);
    // An earlier renaming may end meanwhile, and the list hears of it later.
    const auto place = [this, note] {
        // The present path is tried first, then the one the field began with, which the list may
        // still show. Both can be missing for a while, and the rectangle is empty then.
        const QRect field = m_notes->nameField(m_workspace.naming().note());
        return field.isEmpty() ? m_notes->nameField(note) : field;
    };
    // The field needs both a known note and a row to lie on. If either is missing, the naming is
    // ended without a name, so that it doesn't wait for a field that never comes.
    if (!summary || place().isEmpty()) {
        if (!note.isEmpty())
            m_workspace.naming().finishNote(note, {}, {}); // nobody can type it
        return;
    }
    const QString shown = (*summary)->title.isEmpty() ? NotePaths::baseName(note) : (*summary)->title;
    m_name = new RowNameField(*m_notes, shown, place);
    m_name->setFont(Fonts::interface(13, QFont::DemiBold));
    connect(m_name, &RowNameField::finished, this, [this, shown](const std::optional<QString> &name) {
        // Asks for the path again instead of using `note`, which may be out of date after an
        // earlier renaming. The text shown at the start goes along with the typed name.
        m_workspace.naming().finishNote(m_workspace.naming().note(), name, shown);
    });
}

// Through the proxy, so that the file list gets the focus when it stands in for the notes.
void NoteListColumn::focusList() { focusProxy()->setFocus(Qt::OtherFocusReason); }

void NoteListColumn::focusEditor()
{
    if (DocumentSession *session = m_workspace.openNotes().active())
        session->editor().focusEditor();
}

void NoteListColumn::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // The geometries read below would otherwise be those from before the resize.
    layout()->activate();
    m_message->setGeometry(m_notes->geometry());
    const QRect search = m_search->geometry();
    // The panel floats outside the layout and keeps its own height. `bottom` is the last row
    // inside the field: with y 40 and height 28 it is 67, so the panel begins at 72 and four rows
    // stay free.
    m_suggestions->setGeometry(search.x(), search.bottom() + 5, search.width(), m_suggestions->height());
}

void NoteListColumn::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Palette::listBackground());
    // Rows that are scrolled away go below something.
    if (m_notes->isVisible() && m_notes->verticalScrollBar()->value() > 0)
        ControlPainting::rule(painter, QRect(0, m_notes->y() - 1, width(), 1));
}
