/*
 * Tracks which note or folder is being named in place, and turns the answer into a rename, a new
 * title or nothing. New folders are made on a queue; when the drive is slow, newFolder() lists the
 * wanted path so that typing can begin. finishFolder() and takeNew() may then come in either
 * order, and m_fresh passes between them the typed name or the path that was really made.
 */
#include "core/workspace/ItemNaming.h"

#include "base/Answer.h"
#include "base/FolderMaking.h"
#include "base/InterfaceText.h"
#include "base/Trim.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/FollowedItems.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"

using namespace Qt::StringLiterals;

namespace {

/// In one line, and nothing when nothing was typed.
QString typed(const std::optional<QString> &name)
{
    return Trim::blanks(QString(name.value_or(QString())).replace(u'\n', u' ')).toString();
}

} // namespace

ItemNaming::ItemNaming(Workspace &workspace, WorkspaceQuestions &questions)
    : m_workspace(workspace)
    , m_questions(questions)
{
}

void ItemNaming::setNote(const QString &note)
{
    // exchange() gives back the old value, so the signal comes only with a real change, and the
    // new value is in place by then.
    if (std::exchange(m_note, note) != note)
        emit noteChanged();
}

void ItemNaming::setFolder(const QString &folder)
{
    if (std::exchange(m_folder, folder) != folder)
        emit folderChanged();
}

void ItemNaming::finishNote(const QString &note, const std::optional<QString> &name, const QString &shown)
{
    setNote({});
    const QString title = typed(name);
    const QString fileName = FileNamer::sanitize(title);
    if (title == shown || fileName.isEmpty())
        return;
    // A rename that is still to come counts too, even if the file bears the typed name now. Past
    // this branch the title gives the same file name, and only the title has to be set.
    if (fileName != NotePaths::baseName(note) || !m_workspace.files().nameToCome(note).isEmpty()) {
        m_workspace.files().rename(note, fileName, title);
        return;
    }
    m_workspace.forgetFileCommands();
    m_workspace.files().setTitle(note, title);
}

void ItemNaming::moved(const QList<FileMover::Moved> &items)
{
    for (const auto &[from, to] : items) {
        m_note = NotePaths::moved(m_note, from, to); // nobody is told: the typing goes on
        m_folder = NotePaths::moved(m_folder, from, to);
    }
}

void ItemNaming::finishFolder(const QString &folder, const std::optional<QString> &name)
{
    // By now another folder may be edited, and that must go on.
    if (m_folder == folder)
        setFolder({});
    const QString fileName = FileNamer::sanitize(typed(name));
    const auto fresh = m_fresh.find(folder);
    // An entry without a path means that the drive isn't done: the name is kept for takeNew(), and
    // the sidebar shows it already. An empty name leaves the folder as it will be made.
    if (fresh != m_fresh.end() && fresh->folder.isEmpty()) {
        fresh->name = fileName;
        m_workspace.library().folderRenamed(folder, fileName);
        return;
    }
    const bool isFresh = fresh != m_fresh.end();
    // Taking the entry out makes only this first naming final; the next one can be undone. The
    // path in it may differ from `folder`, under which the sidebar knows it.
    const QString made = isFresh ? m_fresh.take(folder).folder : folder;
    if (!fileName.isEmpty())
        m_workspace.files().rename(made, fileName, {}, isFresh ? FileOperations::Undo::Never : FileOperations::Undo::Possible);
}

void ItemNaming::newFolder(const QString &parent)
{
    const auto &place = m_workspace.list().place();
    const bool isInFolder = place && place->kind == SidebarItem::Kind::Folder;
    const QString around = !parent.isEmpty() ? parent : isInFolder ? place->value : m_workspace.root();
    if (around.isEmpty())
        return;
    const auto start = [this](auto work) { m_queue.async(std::move(work)); };
    const QString wanted = around + u'/' + interfaceText(u"新規フォルダ");
    const auto make = [wanted] { return std::optional(makeNewFolder(wanted)); };
    // Shared, because `take` is built before the path is known. If it runs while this is still
    // empty, takeNew() treats the folder as one that came quickly.
    const auto listed = std::make_shared<QString>();
    const FollowedItems placeBefore({place ? place->value : QString()});
    const auto take = [this, listed, root = m_workspace.root(), before = place, placeBefore](const std::optional<FileResult<QString>> &folder) {
        std::optional<SidebarItem> same = before;
        if (same)
            same->value = placeBefore.now().first(); // it may be a folder that has just got its own name
        // If another workspace was opened meanwhile, the result is dropped. The folder is selected
        // only if the list is still where it was.
        if (folder && root == m_workspace.root())
            takeNew(*listed, *folder, same == m_workspace.list().place());
    };
    if (Answer(start, make, this, take).isThere())
        return;
    // People type the name at once.
    *listed = m_workspace.library().folderIsComing(wanted);
    if (listed->isEmpty())
        return;
    m_fresh.insert(*listed, {});
    setFolder(*listed);
}

QHash<QString, QString> ItemNaming::comingFolders() const
{
    QHash<QString, QString> names;
    for (const auto &[folder, fresh] : m_fresh.asKeyValueRange()) {
        if (fresh.folder.isEmpty() && !fresh.name.isEmpty())
            names.insert(folder, fresh.name);
    }
    return names;
}

void ItemNaming::takeNew(const QString &listed, const FileResult<QString> &folder, bool selects)
{
    const Fresh fresh = m_fresh.take(listed);
    if (listed.isEmpty()) {
        m_workspace.library().reloadFolders();
    } else {
        m_workspace.library().folderHasCome(listed, bool(folder));
        m_workspace.library().folderRenamed(listed, {});
    }
    if (!folder) {
        if (m_folder == listed)
            setFolder({});
        m_questions.tell(u"フォルダを作成できませんでした"_s, folder.error());
        return;
    }
    if (selects)
        m_workspace.list().setPlace(SidebarItem::folder(*folder));
    m_workspace.forgetFileCommands();
    // While the name is still being typed, the folder stays known by its listed path and the entry
    // notes the real one. If the typing ended earlier, the kept name is applied now.
    if (listed.isEmpty() || m_folder == listed) {
        const QString named = listed.isEmpty() ? *folder : listed;
        m_fresh.insert(named, {*folder});
        setFolder(named);
    } else if (!fresh.name.isEmpty()) {
        m_workspace.files().rename(*folder, fresh.name, {}, FileOperations::Undo::Never);
    }
}

void ItemNaming::ask(const QString &file)
{
    // The answer may come late: the pointer tells whether this object still exists, and
    // FollowedItems where the file lies by then.
    m_questions.askName(interfaceText(u"名前を変更"), NotePaths::baseName(file), [self = QPointer(this), file, chosen = FollowedItems({file})](const QString &name) {
        QString fileName = FileNamer::sanitize(name);
        // The file keeps its ending, which some type, too.
        const QString ending = file.sliced(file.lastIndexOf(u'/') + 1 + NotePaths::baseName(file).size());
        // For "a.pdf" the ending is ".pdf", so a typed "b.PDF" becomes "b". A name that is nothing
        // but the ending is left whole.
        if (fileName.size() > ending.size() && fileName.endsWith(ending, Qt::CaseInsensitive))
            fileName.chop(ending.size());
        if (self && !fileName.isEmpty())
            self->m_workspace.files().rename(chosen.now().first(), fileName);
    });
}
