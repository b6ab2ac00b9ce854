#include "base/AskDrive.h"
#include "base/FileWriter.h"
#include "base/FolderMaking.h"
#include "base/Lines.h"
#include "base/PortableName.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/TemplateText.h"
#include "core/markdown/WikiLinks.h"
#include "core/markdown/WrittenTag.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/NoteNames.h"
#include "core/workspace/Workspace.h"

#include <QDateTime>
#include <QFileInfo>
#include <QTimer>

#include <cerrno>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// Also the name on computers with another language, so that all of them see that the note has no title yet.
const QString untitled = u"無題のメモ"_s;
const QString emptyTitle = u"# "_s;

/// The tag as it is written in the notes.
QString writtenTag(const QString &key, const QList<NoteSummary> &notes)
{
    for (const NoteSummary &note : notes) {
        if (const qsizetype position = note->tagKeys.indexOf(key); position >= 0)
            return note->tags.at(position);
    }
    return key;
}

/// What makes a new note belong to the place in which it is made.
QString firstText(const std::optional<SidebarItem> &place, const QList<NoteSummary> &notes)
{
    if (place && place->kind == SidebarItem::Kind::Tag) {
        const QString tag = writtenTag(place->value, notes);
        return WrittenTag::fitsText(tag) ? u"# \n\n#"_s + tag : WrittenTag::frontMatter({tag}) + u"\n# "_s;
    }
    if (place && place->kind == SidebarItem::Kind::Tasks)
        return u"# \n\n- [ ] "_s;
    return emptyTitle;
}

/// Reads a note, in any thread. An open one says what was typed, though a slow drive may have yet to take it.
std::function<FileResult<QString>()> reading(const QString &note, const OpenNotes &notes)
{
    for (const DocumentSession *session : notes.all()) {
        if (session->file() == note)
            return [text = session->isDirty() ? session->text() : session->known().text] { return text; };
    }
    return [note]() -> FileResult<QString> {
        const auto file = NoteFile::read(note);
        return file ? FileResult<QString>(file->text) : FileError{errno != 0 ? errno : FileError::NotText, note};
    };
}

/// The text of a note for another folder, where its links still reach the same files. Waits for the drive.
QString textFor(const QString &folder, const QString &text, const QString &note, const QString &root, const QList<NoteSummary> &notes)
{
    return MovedLinks(root, {}, notes).brought(text, note, folder + u'/' + QFileInfo(note).fileName()).value_or(text);
}

qsizetype titleEnd(QStringView text)
{
    const auto title = FileNamer::shownTitle(text);
    return title ? Lines::lineBounds(text, {title->range.location, 0}).contentEnd : 0;
}

/// Of a template that comes late: what was written into the new note meanwhile stays below it.
void putAbove(DocumentSession &note, const QString &text)
{
    NoteEditorHandle &editor = note.editor();
    if (editor.isComposingText()) {
        QTimer::singleShot(1s, &note, [&note, text] { putAbove(note, text); });
        return;
    }
    const QString old = editor.displayedText();
    const QString written = old.startsWith(emptyTitle) ? old.sliced(emptyTitle.size()) : old;
    const QString between = written.isEmpty() || text.endsWith(u'\n') ? QString() : u"\n"_s;
    const auto caret = written.isEmpty() ? std::optional(TextRange{titleEnd(text), 0}) : std::nullopt;
    editor.replaceCharacters({0, old.size()}, text + between + written, caret);
}

} // namespace

QString Workspace::currentFolder() const
{
    const auto &place = m_list.place();
    if (place && place->kind == SidebarItem::Kind::Folder)
        return place->value;
    if (place && place->kind == SidebarItem::Kind::Templates && !m_root.isEmpty())
        return SystemFolders::path(m_root, SystemFolders::templates);
    return m_root;
}

QString Workspace::placeForNew(const QString &folder, const QString &name)
{
    forgetFileCommands();
    return folder + u'/' + name + u".md"_s;
}

void Workspace::openAt(const QString &file, const QString &heading)
{
    m_openNotes.open(file);
    if (!heading.isEmpty() && m_openNotes.active() && m_openNotes.active()->file() == file)
        m_openNotes.active()->outline().reveal(heading);
}

void Workspace::openToWrite(const QString &file, const QString &heading)
{
    openAt(file, heading);
    if (DocumentSession *const note = m_openNotes.active(); note && note->file() == file)
        note->editor().focusEditor();
}

bool Workspace::openLinkedNote(const QString &link)
{
    const auto [target, heading] = WikiLinks::parts(link);
    // A file can't have every name: a note that was made for such a link is found by the one that it got.
    const QString name = WikiLinks::name(target), fileName = FileNamer::sanitize(name);
    const QString from = m_openNotes.active() ? m_openNotes.active()->file() : QString();
    const NoteSummary *note = NoteNames::target(target, m_library.notes(), from);
    if (!note && fileName != name)
        note = NoteNames::target(fileName, m_library.notes(), from);
    if (const QString portable = portableName(fileName); !note && portable != fileName)
        note = NoteNames::target(portable, m_library.notes(), from);
    if (note)
        openAt((*note)->path, heading);
    return note;
}

void Workspace::openWikiLink(const QString &link)
{
    const QString name = WikiLinks::name(WikiLinks::parts(link).target), fileName = FileNamer::sanitize(name);
    if (m_root.isEmpty() || fileName.isEmpty() || openLinkedNote(link))
        return;
    m_openNotes.create(placeForNew(m_root, fileName), u"# "_s + name + u"\n\n"_s);
}

void Workspace::newNote()
{
    if (m_root.isEmpty() && !enterUnseen()) {
        if (m_missingRoot.isEmpty()) // else the window says so, and opens the folder once it is there
            chooseFolder(false);
        return;
    }
    const QString text = firstText(m_list.place(), m_library.notes());
    m_list.clearSearch();
    m_openNotes.createEmpty(placeForNew(currentFolder(), untitled), text);
}

void Workspace::newNote(const NoteSummary &fromTemplate)
{
    if (m_root.isEmpty())
        return;
    using Kind = SidebarItem::Kind;
    const Kind place = m_list.place() ? m_list.place()->kind : Kind::AllNotes;
    const QString folder = place == Kind::Templates ? m_root : currentFolder(); // a note from a template is none itself
    const QString note = fromTemplate->path; // the list may change now
    m_list.clearSearch();
    if (place == Kind::Templates || place == Kind::Files || place == Kind::Archive || place == Kind::Trash)
        m_list.setPlace(SidebarItem{Kind::Unfiled});

    const auto fill = [read = reading(note, m_openNotes), note, folder, root = m_root, notes = m_library.notes()]() -> std::optional<FileResult<QString>> {
        const auto text = read();
        return text ? textFor(folder, TemplateText::fill(*text, QDateTime::currentDateTime()), note, root, notes) : text;
    };
    // People write on at once, and not into the note before: while a slow drive is asked, the new one is there already.
    const auto begun = std::make_shared<std::optional<QPointer<DocumentSession>>>();
    const Answer filled = askDrive(fill, m_events.get(), [this, folder, begun](const std::optional<FileResult<QString>> &text) {
        if (!text)
            return;
        if (!*text)
            m_questions.tell(u"メモを作成できませんでした"_s, text->error());
        else if (!begun->has_value())
            createFilled(folder, **text);
        else if (DocumentSession *const note = begun->value())
            putAbove(*note, **text);
    });
    if (!filled.isThere(200ms))
        begun->emplace(&createFilled(folder, emptyTitle));
}

DocumentSession &Workspace::createFilled(const QString &folder, const QString &text)
{
    const auto heading = FileNamer::shownTitle(text);
    const QString title = heading ? FileNamer::sanitize(heading->title) : QString();
    DocumentSession &note = m_openNotes.create(placeForNew(folder, title.isEmpty() ? untitled : title), text);
    note.setNew();
    note.editor().placeCaretAt(titleEnd(text));
    QTimer::singleShot(0, this, [this] { // the menu still has the keyboard
        if (m_openNotes.active())
            m_openNotes.active()->editor().focusEditor();
    });
    return note;
}

void Workspace::newTemplate()
{
    if (!m_root.isEmpty())
        showTemplates();
    newNote();
}

void Workspace::showTemplates()
{
    m_list.clearSearch();
    m_list.setPlace(SidebarItem{SidebarItem::Kind::Templates});
    emit listRequested();
}

void Workspace::saveAsTemplate(const QString &note)
{
    if (m_root.isEmpty())
        return;
    forgetFileCommands();
    const auto copy = [read = reading(note, m_openNotes), note, root = m_root, notes = m_library.notes()]() -> FileResult<FileWriter::Created> {
        const auto text = read();
        if (!text)
            return text.error();
        const QString folder = SystemFolders::path(root, SystemFolders::templates);
        makeFolder(folder); // if this fails, the write says why
        QString name = NotePaths::baseName(note);
        if (FileNamer::isUntitled(name)) // a new note's file may have yet to get its own
            name = FileNamer::desiredBaseName(*text, name).value_or(name);
        return withPortableName(folder + u'/' + name + u".md"_s, [contents = textFor(folder, *text, note, root, notes).toUtf8()](const QString &file) {
            return FileWriter::create(file, contents, NameTaken::Number);
        });
    };
    m_files.async(copy, m_events.get(), [this](const FileResult<FileWriter::Created> &created) {
        if (created)
            m_library.reread({created->file});
        else
            m_questions.tell(u"テンプレートにできませんでした"_s, created.error());
    });
}
