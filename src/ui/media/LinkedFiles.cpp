#include "ui/media/LinkedFiles.h"

#include "base/AskDrive.h"
#include "base/LocalFile.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/LinkedFile.h"
#include "core/notes/SystemFolders.h"
#include "ui/media/SeenFiles.h"

#include <QCoreApplication>
#include <QPointer>
#include <QUrl>

struct LinkedFiles::Search {
    Answer answer;
    bool isLate = false; ///< the file may have come after it was looked for
};

LinkedFiles &LinkedFiles::shared()
{
    static QPointer<LinkedFiles> files;
    if (!files)
        files = new LinkedFiles(qApp);
    return *files;
}

LinkedFiles::LinkedFiles(QObject *parent) : QObject(parent)
{
    connect(&SeenFiles::shared(), &SeenFiles::changed, this, [this](const QString &path) {
        const bool isMissing = SeenFiles::shared().isMissing(path);
        for (auto known = m_known.cbegin(); known != m_known.cend(); ++known) {
            if (known->path != path)
                continue;
            if (known->exists == isMissing)
                start(known.key());
            else
                tellLater(known.key().target); // its drive may fail now, or no longer
        }
    });
}

std::optional<LinkedFiles::File> LinkedFiles::find(const QString &target, Kind kind, const QString &folder)
{
    // Most links lead to the web.
    if (kind == Kind::Link && LinkPath::hasScheme(target) && !localFile(QUrl(target)))
        return File{};
    const Question question{target, kind, folder};
    const auto known = m_known.constFind(question);
    if (known != m_known.constEnd() && known->exists != SeenFiles::shared().isMissing(known->path))
        return *known;
    const auto search = start(question);
    return search->answer.isThere() ? std::optional(m_known.value(question)) : std::nullopt;
}

void LinkedFiles::lookAgain()
{
    for (const auto &search : std::as_const(m_running))
        search->isLate = true;
    for (auto known = m_known.cbegin(); known != m_known.cend(); ++known)
        if (mayChange(known.key(), *known))
            start(known.key());
}

/// A missing file may come, one that is nearer to the note than that which an embed has found, or one in the place of what was archived.
bool LinkedFiles::mayChange(const Question &question, const File &file)
{
    return !file.exists || question.kind == Kind::Embed || file.path.contains(SystemFolders::path({}, SystemFolders::archive));
}

QString LinkedFiles::search(const Question &question)
{
    const auto find = question.kind == Kind::Embed ? EmbeddedFile::find : LinkedFile::find;
    return find(question.target, question.folder).value_or(QString());
}

std::shared_ptr<LinkedFiles::Search> LinkedFiles::start(const Question &question)
{
    std::shared_ptr<Search> &running = m_running[question];
    if (running) {
        running->isLate = true;
        return running;
    }
    running = std::make_shared<Search>();
    running->answer = askDrive([question] {
        const QString path = search(question);
        return std::pair(path, SeenFiles::look(path));
    }, this, [this, question](const auto &found) {
        const auto &[path, seen] = found;
        // While the drive refuses to say, what was known holds; and what nobody knows is looked for again when it answers.
        take(question, seen ? File{path, seen->exists} : m_known.value(question, {path, true}));
        SeenFiles::shared().tell(path, seen);
    }, DriveUse::Painting);
    return running;
}

void LinkedFiles::take(const Question &question, const File &file)
{
    const auto search = m_running.take(question);
    const auto known = m_known.constFind(question);
    const bool isNews = search->answer.wasMissed() || (known != m_known.constEnd() && *known != file);
    m_known.insert(question, file);
    if (search->isLate && mayChange(question, file))
        start(question);
    if (isNews)
        tellLater(question.target);
}

/// Who asks just now may be laying out the very line that has to be laid out again.
void LinkedFiles::tellLater(const QString &target)
{
    QMetaObject::invokeMethod(this, [this, target] { emit found(target); }, Qt::QueuedConnection);
}
