/*
 * Has helper programs do the drawing, each reached over its own socket. `VectorFile` asks
 * `Drawers`, which takes an idle `Drawer` or starts one, and puts it back only after an answer;
 * one that fails is destroyed, which kills its program. A file version that brought no answer is
 * remembered and not asked about again. A question without pixels brings the page sizes, one with
 * pixels a picture. Several threads can draw at once, as a `Drawer` in use is out of the shared
 * list.
 */
#include "ui/media/VectorFile.h"

#include "base/FileDescriptor.h"
#include "base/ProgramFiles.h"
#include "ui/media/DrawingTalk.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QSet>

#include <algorithm>
#include <csignal>
#include <chrono>
#include <memory>
#include <mutex>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <vector>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longestDrawing = 10s;

/// One running program.
class Drawer {
public:
    /// Nothing when it can't be started.
    static std::unique_ptr<Drawer> start()
    {
        int sockets[2];
        if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets) != 0)
            return nullptr;
        FileDescriptor own(sockets[0]), other(sockets[1]);
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        // Both sockets close on exec, but the copy made here doesn't: the program gets just its
        // own end, as descriptor 0.
        posix_spawn_file_actions_adddup2(&files, *other, STDIN_FILENO);
        QByteArray program = QFile::encodeName(ProgramFiles::shared().usable(QCoreApplication::applicationDirPath() + "/vantu-drawings"_L1));
        char *arguments[] = {program.data(), nullptr};
        pid_t process = 0;
        const int error = ::posix_spawn(&process, program.constData(), &files, nullptr, arguments, environ);
        posix_spawn_file_actions_destroy(&files);
        if (error == 0)
            return std::unique_ptr<Drawer>(new Drawer(std::move(own), process));
        qWarning("%s: %s", program.constData(), strerror(error));
        return nullptr;
    }
    ~Drawer()
    {
        ::kill(m_process, SIGKILL);
        // One that waits for a silent drive ends when that answers: whoever goes next looks again.
        static std::mutex mutex;
        static std::vector<pid_t> ending;
        const std::lock_guard lock(mutex);
        ending.push_back(m_process);
        // `waitpid` gives 0 for one that is still running, which stays listed. The others are
        // collected here, so that they don't linger as zombies.
        std::erase_if(ending, [](pid_t process) { return ::waitpid(process, nullptr, WNOHANG) != 0; });
    }
    Q_DISABLE_COPY_MOVE(Drawer)

    /// Nothing when it was led astray: it can't be asked again.
    std::optional<QByteArray> ask(const DrawingTalk::Question &question, QDeadlineTimer deadline)
    {
        auto answer = DrawingTalk::send(*m_socket, DrawingTalk::packed(question)) ? DrawingTalk::receive(*m_socket, deadline) : std::nullopt;
        // Half of what the program itself waits for, so that it is dropped here before it ends by
        // itself and a question goes nowhere.
        m_rest = QDeadlineTimer(DrawingTalk::longestRest / 2);
        return answer;
    }
    bool hasRested() const { return m_rest.hasExpired(); }

private:
    Drawer(FileDescriptor socket, pid_t process) : m_socket(std::move(socket)), m_process(process) {}

    FileDescriptor m_socket;
    pid_t m_process;
    QDeadlineTimer m_rest;
};

/// All programs, and what they are spared.
class Drawers {
public:
    /// Empty when there is nothing to draw.
    QByteArray ask(const DrawingTalk::Question &question)
    {
        const QFileInfo info(question.file);
        // A file that was saved again gets another key, and so another chance.
        const QString version = question.file + u'\n' + QString::number(info.size()) + u'\n' + QString::number(info.lastModified().toMSecsSinceEpoch());
        if (isHarmful(version))
            return {};
        // Both attempts share these ten seconds: when the first takes them all, no second program
        // is started.
        const QDeadlineTimer deadline(longestDrawing);
        if (auto drawer = resting()) {
            // An empty answer counts as one, for a file with nothing to draw. Only a missing one
            // leads on to a new program.
            if (const auto answer = ask(std::move(drawer), question, deadline))
                return *answer;
        }
        // A program that has drawn before may have died of that: a new one decides.
        if (auto drawer = deadline.hasExpired() ? nullptr : Drawer::start()) {
            if (const auto answer = ask(std::move(drawer), question, deadline))
                return *answer;
        }
        const std::lock_guard lock(m_mutex);
        m_harmful.insert(version);
        return {};
    }

private:
    bool isHarmful(const QString &version)
    {
        const std::lock_guard lock(m_mutex);
        return m_harmful.contains(version);
    }
    std::unique_ptr<Drawer> resting()
    {
        const std::lock_guard lock(m_mutex);
        std::erase_if(m_resting, [](const auto &drawer) { return drawer->hasRested(); });
        if (m_resting.empty())
            return nullptr;
        // The one used last goes out first, so that surplus ones reach the end of their rest.
        auto drawer = std::move(m_resting.back());
        m_resting.pop_back();
        return drawer;
    }
    std::optional<QByteArray> ask(std::unique_ptr<Drawer> drawer, const DrawingTalk::Question &question, QDeadlineTimer deadline)
    {
        // The lock isn't held while drawing, which may take seconds and would hold up other
        // threads. Without an answer, `drawer` ends with this method and takes its program along.
        auto answer = drawer->ask(question, deadline);
        if (answer) {
            const std::lock_guard lock(m_mutex);
            m_resting.push_back(std::move(drawer));
        }
        return answer;
    }

    std::mutex m_mutex;
    std::vector<std::unique_ptr<Drawer>> m_resting;
    QSet<QString> m_harmful; ///< versions of files
};

QByteArray ask(const DrawingTalk::Question &question)
{
    static Drawers *const drawers = new Drawers; // threads may still ask when the program ends; the programs end with it
    return drawers->ask(question);
}

} // namespace

std::optional<VectorFile> VectorFile::open(const QString &file)
{
    const auto pages = DrawingTalk::unpacked<QList<QSizeF>>(ask({.file = QFileInfo(file).absoluteFilePath()}));
    return pages.isEmpty() ? std::nullopt : std::optional(VectorFile(QFileInfo(file).absoluteFilePath(), pages));
}

QImage VectorFile::image(int page, const QSize &pixels, const QRect &part) const
{
    // On the heap, because the image uses these bytes without copying them: `release` deletes them
    // with the last image that shares them, or is called by hand on the early return.
    auto *answer = new QByteArray(ask({m_file, page, pixels, part}));
    const auto release = [](void *answer) { delete static_cast<QByteArray *>(answer); };
    const auto picture = DrawingTalk::unpacked<DrawingTalk::Picture>(*answer);
    // Four bytes a pixel: 100×50 makes 20000. Widening before the multiplication keeps large sizes
    // from overflowing an `int`.
    const qsizetype bytes = 4 * qsizetype(picture.size.width()) * picture.size.height();
    // A size that claims more bytes than came would put the start of the lines before the buffer.
    if (picture.size.isEmpty() || bytes > answer->size()) {
        release(answer);
        return {};
    }
    // The lines stand at the end, and are used where they are.
    return QImage(reinterpret_cast<uchar *>(answer->data()) + answer->size() - bytes, picture.size.width(), picture.size.height(),
                  4 * qsizetype(picture.size.width()), picture.hasAlpha ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32, release, answer);
}
