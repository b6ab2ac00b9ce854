/*
 * Has the separate program `vantu-paper` turn a web page into a PDF. The page goes in through its
 * standard input, and the PDF is collected from its standard output once it has ended well. Each
 * process is a child of the given context, whose end therefore ends it too.
 */
#include "ui/print/PdfLayout.h"

#include "base/ProgramFiles.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTimer>

#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString engineName = u"PdfLayout"_s;
/// Nothing takes so long; whoever sees it last sooner can stop it.
constexpr std::chrono::milliseconds longest = 10min;

} // namespace

void PdfLayout::start(const QString &page, const QString &place, const Paper &paper, QObject *context, const std::function<void(const std::optional<QByteArray> &pdf)> &done)
{
    auto *engine = new QProcess(context);
    engine->setObjectName(engineName);
    const auto finish = [=](bool isDone) {
        engine->disconnect();
        engine->deleteLater();
        // Output counts only after a clean end; a part of a PDF is never handed on.
        done(isDone ? std::optional(engine->readAllStandardOutput()) : std::nullopt);
    };
    QObject::connect(engine, &QProcess::finished, context,
                     [=](int status, QProcess::ExitStatus exit) { finish(exit == QProcess::NormalExit && status == 0); });
    QObject::connect(engine, &QProcess::errorOccurred, context, [=](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            finish(false);
    });
    // A killed process reports a crash, so `done` still gets its answer. The timer lapses with the
    // engine.
    QTimer::singleShot(longest, engine, &QProcess::kill);
    engine->setProgram(ProgramFiles::shared().usable(QCoreApplication::applicationDirPath() + "/vantu-paper"_L1));
    // The order is the one `vantu-paper` reads by position. Without page ranges an empty argument
    // keeps the place.
    QStringList arguments{place, paper.pages.toString()};
    const QMarginsF margins = paper.margins;
    for (const qreal length : {paper.size.width(), paper.size.height(), margins.left(), margins.top(), margins.right(), margins.bottom()})
        arguments += QString::number(length);
    engine->setArguments(arguments);
    engine->setStandardErrorFile(QProcess::nullDevice());
    engine->start();
    engine->write(page.toUtf8());
    engine->closeWriteChannel();
}

void PdfLayout::finish(const QObject &context)
{
    for (QProcess *engine : context.findChildren<QProcess *>(engineName))
        engine->waitForFinished(int(longest.count()));
}
