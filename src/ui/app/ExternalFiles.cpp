/*
 * Keeps one window for each outside file, from opening to saving and closing, with the canonical
 * path as its key. A file that is shown gets its existing window, or a new session whose requests
 * are wired up before its window is registered; the window's destruction takes the entry out
 * again. `requests` and `fillMenus` have to be set before the first file is shown, because opening
 * copies the one and calls the other. The methods for all windows just go through the same table.
 */
#include "ui/app/ExternalFiles.h"

#include "base/AskDrive.h"
#include "base/InterfaceText.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/AttachmentStore.h"
#include "core/notes/NotePaths.h"
#include "core/session/Standstill.h"
#include "core/workspace/MovedLinks.h"
#include "ui/app/ExternalFileWindow.h"
#include "ui/app/WindowQuestions.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QMenuBar>

using namespace Qt::StringLiterals;

namespace {

/// What is put into the text lies beside the file.
void fill(EditorSources &sources, const DocumentSession &session)
{
    // The file's name is read at each call, not kept: /docs/a.md gives /docs/_Attachments. The
    // session is held by reference, so these functions must not outlive it.
    sources.attachments = [&session] {
        return EditorSources::Attachments{AttachmentStore(QFileInfo(session.file()).path() + u"/_Attachments"_s), session.file()};
    };
    sources.brought = [&session](const QStringList &texts, const QString &fromNote) {
        return MovedLinks::broughtAtOnce({}, {}, texts, fromNote, session.file());
    };
}

/// The note beside a file that a link there means.
std::optional<QString> noteBeside(const QString &file, const QString &target)
{
    const QDir folder = QFileInfo(file).dir();
    // Sorted by name, so that the same note wins each time when several have the same key.
    for (const QString &name : folder.entryList(QDir::Files, QDir::Name)) {
        if (NotePaths::isNote(name) && WikiLinks::key(NotePaths::baseName(name)) == WikiLinks::key(target))
            return folder.filePath(name);
    }
    return {};
}

// Resolves symbolic links, so that two ways to one file find the same window. A file that doesn't
// exist has no canonical path and keeps the one given.
QString truePath(const QString &file)
{
    const Standstill standstill;
    const QString canonical = QFileInfo(file).canonicalFilePath();
    return canonical.isEmpty() ? file : canonical;
}

} // namespace

ExternalFiles::ExternalFiles(NoteEditorFactory forMarkdown, NoteEditorFactory forPlainText)
    : m_forMarkdown(std::move(forMarkdown))
    , m_forPlainText(std::move(forPlainText))
{
}

ExternalFiles::~ExternalFiles()
{
    const QSignalBlocker nobodyHears(this);
    // Each deletion removes its entry from `m_windows` through the destroyed signal, so the loop
    // needs a copy. The blocker holds back only `closed`, not that removal.
    for (ExternalFileWindow *window : QHash(m_windows))
        delete window;
}

void ExternalFiles::show(const QString &file, const QString &heading)
{
    const QString path = truePath(file);
    ExternalFileWindow *window = m_windows.value(path);
    if (!window)
        window = open(path);
    if (!window)
        return;
    window->bringForward();
    if (!heading.isEmpty())
        window->session().outline().reveal(heading);
}

ExternalFileWindow *ExternalFiles::open(const QString &path)
{
    const QString extension = QFileInfo(path).suffix().toLower();
    const bool isMarkdown = extension != u"txt" && markdownExtensions().contains(extension);
    auto session = DocumentSession::open(path, false, isMarkdown ? m_forMarkdown : m_forPlainText);
    if (!session) {
        WindowQuestions(QApplication::activeWindow())
            .ask({.message = interfaceText(u"「%1」を開けませんでした").arg(QFileInfo(path).fileName()), .detail = session.error().text(), .buttons = {interfaceText(u"OK")}},
                 [](int) {});
        return nullptr;
    }
    EditorRequests &asked = (*session)->requests();
    fill((*session)->sources(), **session);
    // This replaces all requests at once, so the ones special to this file have to be set after
    // it. `asked` stays valid when the session moves into the window, as only the pointer moves.
    asked = requests;
    asked.openWikiLink = [this, path, context = session->get()](const QString &link) {
        // Looking for the note reads the folder, so it goes through askDrive with copies of the
        // path and the target. A note found there opens at the link's heading; otherwise the link
        // is passed on unchanged.
        const auto find = [path, target = WikiLinks::parts(link).target] { return noteBeside(path, target); };
        askDrive(find, context, [this, link](const std::optional<QString> &note) {
            if (note)
                requests.openNote(*note, WikiLinks::parts(link).heading);
            else
                requests.openWikiLink(link);
        }).isThere();
    };
    auto *window = new ExternalFileWindow(std::move(*session));
    fillMenus(*window->menuBar());
    asked.tellNotAttached = [window](const FileError &error) { WindowQuestions(window).tell(u"取り込めませんでした"_s, error); };
    // Before the window is registered, or it would find its own place taken.
    window->keepApartFrom(m_windows.values());
    m_windows.insert(path, window);
    // The window is already half destroyed here, so only the path is used. The entry goes first:
    // whoever hears `closed` finds the file no longer in `files()`.
    connect(window, &QObject::destroyed, this, [this, path] {
        m_windows.remove(path);
        emit closed();
    });
    return window;
}

bool ExternalFiles::leave(const QString &file)
{
    // Without windows the drive isn't asked for the path at all.
    ExternalFileWindow *const window = m_windows.isEmpty() ? nullptr : m_windows.value(truePath(file));
    if (!window)
        return true;
    window->session().keepSafe(); // the drive may fall silent just now
    window->session().saveNow();
    // The work has to be finished before failure and conflict are read, and the window is closed
    // only when there is neither. It is deleted later, from the event loop, so `files()` may still
    // name it after a true answer.
    window->session().finishWork();
    const bool isSaved = !window->session().saveFailed() && !window->session().conflict() && window->close();
    // This also takes back a closing that has begun.
    if (!isSaved)
        window->bringForward();
    return isSaved;
}

void ExternalFiles::saveAll()
{
    for (const ExternalFileWindow *window : std::as_const(m_windows))
        window->session().saveNow();
}

void ExternalFiles::lookForChanges()
{
    for (ExternalFileWindow *window : std::as_const(m_windows))
        window->lookForChanges();
}

QStringList ExternalFiles::saveOrPreserveAll()
{
    QStringList lost;
    for (const ExternalFileWindow *window : std::as_const(m_windows)) {
        if (!window->session().saveOrPreserve())
            lost.append(window->session().file());
    }
    return lost;
}

bool ExternalFiles::keepSafe()
{
    bool isSafe = true;
    // `&=` doesn't stop at the first failure, so the remaining texts are still kept.
    for (const ExternalFileWindow *window : std::as_const(m_windows))
        isSafe &= window->session().keepSafe();
    return isSafe;
}

bool ExternalFiles::rescueAll()
{
    // All texts are kept before the first save, which may wait for a disk. The answer needs one
    // way to have worked for all windows: one text only kept and another only saved gives false.
    bool isSafe = keepSafe(), isSaved = true;
    for (const ExternalFileWindow *window : std::as_const(m_windows)) {
        const QSignalBlocker nobodyHears(window->session()); // there may be no display any more
        window->session().saveNow();
        window->session().finishWork();
        isSaved &= !window->session().hasUnsavedProblem();
    }
    return isSafe || isSaved;
}
