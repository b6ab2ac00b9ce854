/*
 * Turns the state of the workspace into the lists of the gallery and keeps the selection in line
 * with them. A change leads to `update`, which gathers a copy of all input and has the lists made
 * on a queue; `take` then compares the result with what is there, announces it, drops selected
 * files that are no longer listed and looks up the notes that use the selected one. The selection
 * is kept as paths, so it survives new lists.
 */
#include "ui/attachments/GalleryModel.h"

#include "base/Neighbour.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/OCRStore.h"
#include "core/workspace/Workspace.h"

#include <QSet>

#include <algorithm>

GalleryModel::GalleryModel(Workspace &workspace, QObject *parent)
    : QObject(parent)
    , m_workspace(workspace)
{
    const Attachments &attachments = workspace.attachments();
    // A selected file that is renamed or moved stays selected under its new path. Those for which
    // `now` gives an empty string drop out.
    connect(&attachments, &Attachments::filesMoved, this, [this](const QList<FileMover::Moved> &items) {
        const MovedPaths paths(items);
        QStringList selection;
        for (const QString &path : std::as_const(m_selection))
            selection.append(paths.now(path));
        selection.removeAll(QString());
        select(selection);
    });
    connect(&attachments, &Attachments::changed, this, &GalleryModel::update);
    connect(&workspace.library(), &NoteLibrary::notesChanged, this, &GalleryModel::update);
    connect(&workspace.library(), &NoteLibrary::loadingChanged, this, &GalleryModel::update);
    connect(&workspace.list(), &NoteList::searchApplied, this, &GalleryModel::update);
    connect(&workspace.list(), &NoteList::optionsChanged, this, &GalleryModel::update); // also with another place
    // Newly recognised text can change the lists only through a search, so without one there is
    // nothing to do.
    connect(&OCRStore::shared(), &OCRStore::progressed, this, [this] {
        if (!m_question.query.isEmpty())
            update();
    });
    update();
}

bool GalleryModel::isOpen() const { return m_workspace.list().isAboutFiles(); }

void GalleryModel::update()
{
    if (!isOpen())
        return;
    m_work.cancel();
    const Attachments &attachments = m_workspace.attachments();
    // All input is copied here, so the job on the queue doesn't touch the workspace. `notes` stays
    // empty until all uses are known, which lets the job tell "no notes" from "not known yet".
    const AttachmentSource source{.files = attachments.files(),
                                  .trashed = attachments.trashed(),
                                  .notes = attachments.isEveryUseKnown() ? std::optional(m_workspace.library().notes()) : std::nullopt,
                                  .attachmentFolders = AttachmentFolders::all(m_workspace.root()),
                                  .order = m_workspace.list().order(),
                                  .query = SearchText::parse(m_workspace.list().searchText()),
                                  .recognised = OCRStore::shared().texts()};
    // Cancelling may come too late for a result that is already on its way, hence the number: when
    // update 5 has begun, the result of update 4 no longer matches and is dropped.
    m_work = m_queue.async([source] { return AttachmentLists::make(source); }, this,
                           [this, number = ++m_updates, question = Question{source.query, source.order}](const AttachmentLists &lists) {
                               if (number == m_updates)
                                   take(lists, question);
                           });
    // The uses can change while the lists stay equal, and then `take` returns before it would look
    // them up.
    findUsers();
}

void GalleryModel::take(const AttachmentLists &lists, const Question &question)
{
    const bool isOtherSearch = question != m_question;
    const bool isLoading = m_workspace.attachments().isLoading();
    // The exchange stands first so that the new loading state is stored in any case. When loading
    // ends with lists that are equal, perhaps both empty, the signal still goes out, and the
    // gallery can change its message.
    if (std::exchange(m_isLoading, isLoading) == isLoading && !isOtherSearch && lists == m_lists)
        return;
    m_lists = lists;
    m_question = question;
    // Views get the new rows before the selection is reduced, so they can find the remaining files
    // when `selectionChanged` arrives.
    emit listsChanged(isOtherSearch);
    reduceSelection();
    findUsers();
}

void GalleryModel::setFilter(AttachmentFilter filter)
{
    if (std::exchange(m_filter, filter) == filter)
        return;
    emit filterChanged();
    reduceSelection();
}

/// Nothing may happen to files that nobody sees selected.
void GalleryModel::reduceSelection()
{
    QStringList listed;
    for (const AttachmentFile &file : selectedFiles())
        listed.append(file.path);
    // The listed ones are part of the selection, so comparing the sizes is enough: of 3 selected
    // files 2 are still listed, and those 2 become the selection.
    if (listed.size() != m_selection.size())
        select(listed);
}

void GalleryModel::select(const QStringList &paths)
{
    // This also ends the round between view and model, in which each reports its selection to the
    // other.
    if (paths == m_selection)
        return;
    m_selection = paths;
    emit selectionChanged();
    findUsers();
}

QList<AttachmentFile> GalleryModel::selectedFiles() const
{
    const QSet<QString> selected(m_selection.begin(), m_selection.end());
    QList<AttachmentFile> found;
    if (selected.isEmpty())
        return found;
    // Going through the list instead of the selection gives the files in list order, whatever
    // order they were selected in.
    for (const ListedAttachment &listed : files()) {
        if (selected.contains(listed.file.path))
            found.append(listed.file);
    }
    return found;
}

std::optional<AttachmentFile> GalleryModel::selectedFile() const
{
    const QList<AttachmentFile> selected = selectedFiles();
    return selected.size() == 1 ? std::optional(selected.first()) : std::nullopt;
}

QString GalleryModel::fileAfterSelection() const
{
    const QSet<QString> selected(m_selection.begin(), m_selection.end());
    const ListedAttachment *const next = neighbourOf(files(), [&selected](const ListedAttachment &listed) { return selected.contains(listed.file.path); });
    return next ? next->file.path : QString();
}

qint64 GalleryModel::selectedBytes() const
{
    qint64 bytes = 0;
    for (const AttachmentFile &file : selectedFiles())
        bytes += file.bytes;
    return bytes;
}

void GalleryModel::findUsers()
{
    const auto file = selectedFile();
    // With several files selected there is no user to show, just as with none.
    const QList<NoteSummary> users = file ? m_workspace.attachments().notesUsing(file->path) : QList<NoteSummary>();
    const bool isEveryUseKnown = m_workspace.attachments().isEveryUseKnown();
    if (users == m_users && isEveryUseKnown == m_isEveryUseKnown)
        return;
    m_users = users;
    m_isEveryUseKnown = isEveryUseKnown;
    emit usersChanged();
}
