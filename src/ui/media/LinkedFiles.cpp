#include "ui/media/LinkedFiles.h"

#include "base/Answer.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/EmbeddedFile.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPointer>

struct LinkedFiles::Search {
    Answer answer;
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
    if (search->answer.isThere())
        return m_known.value(question);
    search->isAwaited = true;
    return {};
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
    running->answer = Answer([this](auto work) { m_threads.start(std::move(work)); }, [question] { return search(question); }, this,
                             [this, question](const File &file) { take(question, file); });
    return running;
}

void LinkedFiles::take(const Question &question, const File &file)
{
    const auto search = m_running.take(question);
    const auto known = m_known.constFind(question);
    const bool isNews = search->isAwaited || (known != m_known.constEnd() && *known != file);
    m_known.insert(question, file);
    if (search->isLate && !file.exists)
        start(question);
    // Later: who asks just now may be laying out the very line that has to be laid out again.
    if (isNews)
        QMetaObject::invokeMethod(this, [this, target = question.target] { emit found(target); }, Qt::QueuedConnection);
}
