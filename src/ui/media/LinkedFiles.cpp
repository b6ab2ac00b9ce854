#include "ui/media/LinkedFiles.h"

#include "core/markdown/LinkPath.h"
#include "core/notes/EmbeddedFile.h"
#include "ui/media/Patience.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPointer>
#include <QSemaphore>

struct LinkedFiles::Search {
    Question question;
    File file; ///< there when `done` is released
    QSemaphore done;
    bool isTaken = false;
    bool isAwaited = false; ///< somebody got no answer yet
    bool isLate = false; ///< the file may have come after it was looked for
};

LinkedFiles &LinkedFiles::shared()
{
    static QPointer<LinkedFiles> files;
    if (!files)
        files = new LinkedFiles(qApp);
    return *files;
}

LinkedFiles::LinkedFiles(QObject *parent) : QObject(parent) { m_threads.setMaxThreadCount(1); }

LinkedFiles::~LinkedFiles()
{
    m_threads.clear();
    m_threads.waitForDone();
}

std::optional<LinkedFiles::File> LinkedFiles::find(const QString &target, Kind kind, const QString &folder)
{
    const Question question{target, kind, folder};
    const auto known = m_known.constFind(question);
    if (known != m_known.constEnd() && known->exists == QFileInfo::exists(known->path))
        return *known;
    const auto search = start(question);
    if (!Patience::wait(search->done)) {
        search->isAwaited = true;
        return {};
    }
    take(*search);
    return m_known.value(question);
}

void LinkedFiles::lookAgain()
{
    for (const auto &search : std::as_const(m_running))
        search->isLate = true;
    for (auto known = m_known.cbegin(); known != m_known.cend(); ++known)
        if (!known->exists)
            start(known.key());
}

LinkedFiles::File LinkedFiles::search(const Question &question)
{
    const auto path = question.kind == Kind::Embed ? EmbeddedFile::find(question.target, question.folder)
                                                   : LinkPath::resolve(question.target, question.folder);
    return path ? File{*path, QFileInfo::exists(*path)} : File();
}

std::shared_ptr<LinkedFiles::Search> LinkedFiles::start(const Question &question)
{
    std::shared_ptr<Search> &running = m_running[question];
    if (running) {
        running->isLate = true;
        return running;
    }
    running = std::make_shared<Search>();
    running->question = question;
    m_threads.start([this, search = running] {
        search->file = LinkedFiles::search(search->question);
        search->done.release();
        QMetaObject::invokeMethod(this, [this, search] { take(*search); }, Qt::QueuedConnection);
    });
    return running;
}

void LinkedFiles::take(Search &search)
{
    if (search.isTaken)
        return;
    search.isTaken = true;
    const auto known = m_known.constFind(search.question);
    const bool isNews = search.isAwaited || (known != m_known.constEnd() && *known != search.file);
    m_known.insert(search.question, search.file);
    const auto kept = m_running.take(search.question); // may be the last to hold it
    if (search.isLate && !search.file.exists)
        start(search.question);
    // Later: who asks just now may be laying out the very line that has to be laid out again.
    if (isNews)
        QMetaObject::invokeMethod(this, [this, target = search.question.target] { emit found(target); }, Qt::QueuedConnection);
}
