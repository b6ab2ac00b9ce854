/*
 * Opens a note file and ties it to an editor made by the given factory. `open` is the only way to
 * a session, since the constructor is private: it reads the file, creates the session, and then
 * has the editor built with a pointer into that session. The text is held by the editor from then
 * on, and `text` asks for it there.
 */
#include "core/notes/DocumentSession.h"

#include "core/markdown/TitleLine.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"

#include <QDir>
#include <QFileInfo>

// So far a note opens and shows; everything about saving answers neutrally.

FileResult<std::unique_ptr<DocumentSession>> DocumentSession::open(const QString &file, bool showsFileNameTitle,
                                                                   const NoteEditorFactory &factory)
{
    // Whatever kept the note from being read, the caller gets the same "no such file" code with
    // the path.
    const auto note = NoteFile::read(file);
    if (!note)
        return FileError{ENOENT, file};
    // `std::make_unique` can't reach the private constructor. The session must exist before its
    // editor, which needs the address of `m_sources`.
    std::unique_ptr<DocumentSession> session(new DocumentSession(QDir::cleanPath(file), showsFileNameTitle));
    const QString name = showsFileNameTitle ? NotePaths::baseName(file) : QString();
    // Takes any arguments, so one lambda serves for all five events.
    const auto nothing = [](auto...) {};
    // The title line is added only for display, from the file's name; without it the text goes in
    // as read. The pointer to the sources stays valid because the session lives on the heap and a
    // `QObject` can't be copied.
    session->m_editor = factory({.text = showsFileNameTitle ? TitleLine::adding(note->text, name) : note->text,
                                 .folder = QFileInfo(file).path(),
                                 .hasTitleLine = showsFileNameTitle,
                                 .titlePlaceholder = name,
                                 .events = {nothing, nothing, nothing, nothing, nothing},
                                 .sources = &session->m_sources});
    return session;
}

// Leaves `m_editor` null. `text` and `editor` follow that pointer without a test, so a session may
// be handed out only after `open` has filled it.
DocumentSession::DocumentSession(const QString &file, bool showsFileNameTitle)
    : m_file(file), m_showsFileNameTitle(showsFileNameTitle), m_outline(showsFileNameTitle)
{
}

// Members go in reverse order of declaration, so the editor is destroyed before the sources it was
// given. Keep `m_sources` above `m_editor`.
DocumentSession::~DocumentSession() = default;

QString DocumentSession::text() const { return m_editor->committedMarkdownText(); }
void DocumentSession::syncEditorEngine() {}
bool DocumentSession::isDirty() const { return false; }
bool DocumentSession::saveFailed() const { return false; }
std::optional<DocumentSession::Conflict> DocumentSession::conflict() const { return {}; }
std::optional<FileTime> DocumentSession::lastModified() const { return {}; }
bool DocumentSession::editedSinceOpen() const { return false; }
void DocumentSession::saveNow(bool) {}
bool DocumentSession::isSaving() const { return false; }
void DocumentSession::finishSaving() {}
// Runs `then` before returning, within the caller's own call, so the caller must be ready for its
// effects by then. An empty function would throw.
void DocumentSession::afterSaving(std::function<void()> then) { then(); }
void DocumentSession::cancelPendingSave() {}
bool DocumentSession::saveOrPreserve() { return true; }
bool DocumentSession::preserveUnsaved() { return true; }
void DocumentSession::reloadIfChangedOnDisk() {}
void DocumentSession::syncWithDisk(const QString &) {}
void DocumentSession::replaceWithDiskText(const QString &) {}
void DocumentSession::resolveConflictUsingDisk() {}
bool DocumentSession::followsTitle() const { return false; }
void DocumentSession::setFollowsTitle(bool) {}
bool DocumentSession::isEditingTitle() const { return false; }
void DocumentSession::titleFromFirstLineIfUntitled() {}
void DocumentSession::didMove(const QString &) {}
std::optional<QString> DocumentSession::movedFile(const QString &) const { return {}; }
void DocumentSession::follow(const QString &) {}
void DocumentSession::rewriteUnsavedAttachmentLinks(const QString &, const QString &) {}
