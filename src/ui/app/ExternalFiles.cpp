#include "ui/app/ExternalFiles.h"

#include "core/notes/AttachmentStore.h"
#include "core/workspace/WorkspaceQuestions.h"
#include "ui/app/ExternalFileWindow.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// What is put into the text lies beside the file.
void fill(EditorSources &sources, const DocumentSession &session)
{
    sources.attachments = [&session] {
        return EditorSources::Attachments{AttachmentStore(QFileInfo(session.file()).path() + u"/_Attachments"_s), session.file()};
    };
}

} // namespace

ExternalFiles::ExternalFiles(WorkspaceQuestions &questions, NoteEditorFactory factory) : m_questions(questions), m_factory(std::move(factory)) {}

ExternalFiles::~ExternalFiles()
{
    const QSignalBlocker nobodyHears(this);
    for (ExternalFileWindow *window : QHash(m_windows))
        delete window;
}

void ExternalFiles::show(const QString &file)
{
    const QString canonical = QFileInfo(file).canonicalFilePath(), path = canonical.isEmpty() ? file : canonical;
    ExternalFileWindow *window = m_windows.value(path);
    if (!window) {
        auto session = DocumentSession::open(path, false, m_factory);
        if (!session)
            return m_questions.tell(u"ファイルを開けませんでした"_s, session.error());
        fill((*session)->sources(), **session);
        (*session)->requests() = requests;
        window = new ExternalFileWindow(std::move(*session));
        m_windows.insert(path, window);
        connect(window, &QObject::destroyed, this, [this, path] {
            m_windows.remove(path);
            emit closed();
        });
    }
    window->show();
    window->raise();
    window->activateWindow();
    window->session().editor().focusEditor();
}

void ExternalFiles::saveAll()
{
    for (const ExternalFileWindow *window : std::as_const(m_windows))
        window->session().saveNow();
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
    for (const ExternalFileWindow *window : std::as_const(m_windows))
        isSafe &= window->session().keepSafe();
    return isSafe;
}

void ExternalFiles::rescueAll()
{
    keepSafe();
    for (const ExternalFileWindow *window : std::as_const(m_windows)) {
        const QSignalBlocker nobodyHears(window->session()); // there may be no display any more
        window->session().saveNow();
        window->session().finishSaving();
    }
}
