#include "ui/media/LinkedFiles.h"

#include "base/AskDrive.h"
#include "base/LocalFile.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/LinkedFile.h"
#include "core/notes/SystemFolders.h"
#include "ui/media/SeenFiles.h"

#include <QCoreApplication>
#include <QDir>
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
            if (known->file.path != path)
                continue;
            if (known->file.exists == isMissing)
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
    if (const auto known = m_known.find(question); known != m_known.end()) {
        known->note = m_notes;
        if (std::exchange(known->isOld, false))
            start(question);
        if (known->file.exists != SeenFiles::shared().isMissing(known->file.path))
            return known->file;
    }
    const auto search = start(question);
    return search->answer.isThere() ? std::optional(m_known.value(question).file) : std::nullopt;
}

void LinkedFiles::lookAgain(int sinceNote)
{
    for (const auto &search : std::as_const(m_running))
        search->isLate = true;
    for (auto known = m_known.begin(); known != m_known.end(); ++known) {
        known->isOld = known->note < sinceNote && mayChange(known.key(), known->file);
        if (!known->isOld && mayChange(known.key(), known->file))
            start(known.key());
    }
}

/// A missing file may come, one that is nearer to the note than that which an embed has found, or one in the place of what was archived.
bool LinkedFiles::mayChange(const Question &question, const File &file)
{
    return !file.exists || question.kind == Kind::Embed || file.path.contains(SystemFolders::path({}, SystemFolders::archive));
}

/// Where its file should be, as far as that can be told without the drive.
QString LinkedFiles::placeOf(const Question &question)
{
    const QString path = LinkPath::decoded(question.target).value_or(question.target);
    const auto file = LinkPath::hasScheme(question.target) ? localFile(QUrl(question.target)) : std::nullopt;
    return QDir::cleanPath(file.value_or(QDir(question.folder).filePath(path)));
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
        take(question, seen ? File{path, seen->exists} : m_known.value(question, {{path, true}}).file);
        SeenFiles::shared().tell(path, seen);
    }, placeOf(question));
    return running;
}

void LinkedFiles::take(const Question &question, const File &file)
{
    const auto search = m_running.take(question);
    const auto known = m_known.constFind(question);
    const bool isNews = search->answer.wasMissed() || (known != m_known.constEnd() && known->file != file);
    m_known.insert(question, {file, known != m_known.constEnd() ? known->note : m_notes});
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
