/*
 * Runs a program on one file and reports its output through `finished`. `start` ends a run that
 * still goes on, then sets the clock, the time limit and a new process; the process's signals lead
 * to `end`, which emits the result. `stop` drops the process without one.
 */
#include "core/notes/WordReader.h"

#include "base/EndedProgram.h"
#include "base/ProgramFiles.h"

#include <QProcessEnvironment>

#include <csignal>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// Even a long scan on a busy machine is done by then; what takes longer never ends.
constexpr std::chrono::minutes patience{10};

} // namespace

WordReader::WordReader(const QString &program, QObject *parent) : QObject(parent), m_path(program)
{
    m_patience.setSingleShot(true);
    m_patience.setInterval(patience);
    // The kill makes the process finish as crashed, so a result still comes, with empty lines.
    connect(&m_patience, &QTimer::timeout, this, [this] { m_program->kill(); });
}

WordReader::~WordReader() { stop(); }

void WordReader::start(const QString &file)
{
    stop();
    m_isReading = true;
    m_time.start();
    m_patience.start();
    m_program = new QProcess;
    m_program->setStandardErrorFile(QProcess::nullDevice());
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // Holds OpenMP in the program to a single thread.
    environment.insert(u"OMP_THREAD_LIMIT"_s, u"1"_s);
    m_program->setProcessEnvironment(environment);
    connect(m_program, &QProcess::finished, this, [this](int code, QProcess::ExitStatus status) {
        const bool isExit = status == QProcess::NormalExit;
        end({.lines = isExit && code == read ? m_program->readAllStandardOutput() : QByteArray(),
             .isEngineMissing = isExit && code == engineMissing,
             .isKilled = !isExit && code == SIGKILL && m_patience.isActive()}); // else by ourselves
    });
    connect(m_program, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        // A process that never started emits no `finished`; after a crash that signal does come,
        // and handling it here too would report twice.
        if (error == QProcess::FailedToStart)
            end({.isEngineMissing = true});
    });
    m_program->setProgram(ProgramFiles::shared().usable(m_path));
    m_program->setArguments({file});
    m_program->start(QIODevice::ReadOnly);
}

void WordReader::stop()
{
    m_patience.stop();
    m_isReading = false;
    if (m_program)
        endWithoutWaiting(std::exchange(m_program, nullptr));
}

void WordReader::end(Result result)
{
    m_patience.stop();
    result.took = std::chrono::milliseconds(m_time.elapsed());
    // Cleared before the signal, so that a receiver can start the next file right away.
    m_isReading = false;
    emit finished(result);
}
