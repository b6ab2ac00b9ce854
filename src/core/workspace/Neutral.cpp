// Neutral answers until the workspace is built; each file that is written takes its part from here.
#include "base/UndoManager.h"
#include "core/workspace/Workspace.h"

bool operator==(const NoteListItem &left, const NoteListItem &right)
{
    return left.kind == right.kind && left.id == right.id;
}

NoteLibrary::NoteLibrary(QObject *parent) : QObject(parent) {}
int NoteLibrary::unfiledCount() const { return 0; }
int NoteLibrary::pinnedCount() const { return 0; }
int NoteLibrary::folderCount(const QString &, bool) const { return 0; }

NoteList::NoteList(QObject *parent) : QObject(parent) {}
void NoteList::setPlace(const std::optional<SidebarItem> &place) { m_place = place; emit placeChanged(); }
void NoteList::setSearchText(const QString &text) { m_searchText = text; emit searchChanged(); }
void NoteList::setSearchTokens(const QList<SearchToken> &tokens) { m_searchTokens = tokens; emit searchChanged(); }
void NoteList::showSearch() { m_isSearching = true; emit searchFocusRequested(); }
void NoteList::closeSearch() { m_isSearching = false; emit searchChanged(); }
ViewOptions NoteList::order() const { return {}; }
void NoteList::setSortKey(SortKey) {}
void NoteList::setSortAscending(bool) {}
void NoteList::setIncludesSubfolders(bool includes) { m_includesSubfolders = includes; emit optionsChanged(); }
void NoteList::setGroupsByDate(bool groups) { m_groupsByDate = groups; emit optionsChanged(); }
void NoteList::setPinnedExpanded(bool expanded) { m_isPinnedExpanded = expanded; emit optionsChanged(); }
void NoteList::selectNote(const QString &path) { m_selectedNote = path; m_selectedNotes.clear(); emit selectionChanged(); }
void NoteList::selectNotes(const QStringList &paths) { m_selectedNote.clear(); m_selectedNotes = paths; emit selectionChanged(); }

OpenNotes::OpenNotes(QObject *parent) : QObject(parent) {}
OpenNotes::~OpenNotes() = default;
QString OpenNotes::activeTitle() const { return {}; }
QList<DocumentSession *> OpenNotes::all() const { return {}; }
void OpenNotes::open(const QString &, bool) {}
void OpenNotes::openFromQuickOpen(const QString &) {}
void OpenNotes::goBack() {}
void OpenNotes::goForward() {}
void OpenNotes::saveAll() {}
QList<DocumentSession *> OpenNotes::withUnsavedProblem() const { return {}; }

Workspace::Workspace(WorkspaceQuestions &questions, QObject *parent) : QObject(parent), m_questions(questions) {}
Workspace::~Workspace() = default;
UndoManager &Workspace::undoManager() { static UndoManager manager; return manager; }
void Workspace::restore() {}
bool Workspace::openFolder(const QString &folder, bool) { m_root = folder; emit rootChanged(); return true; }
void Workspace::chooseFolder(bool seedWelcomeIfEmpty)
{
    if (const auto folder = m_questions.chooseFolder({}, {}))
        openChosenFolder(*folder, seedWelcomeIfEmpty);
}
void Workspace::openChosenFolder(const QString &folder, bool) { openFolder(folder); }
void Workspace::openDefaultFolder() {}
QStringList Workspace::recentFolders() const { return {}; }
void Workspace::clearRecentFolders() {}
void Workspace::refresh() {}
void Workspace::newNote() {}
void Workspace::newNote(const NoteSummary &) {}
void Workspace::newTemplate() {}
void Workspace::showTemplates() {}
bool Workspace::isPinned(const QString &) const { return false; }
void Workspace::togglePin(const QString &) {}
void Workspace::setPinned(const QStringList &, bool) {}
