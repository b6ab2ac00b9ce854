#include "ui/print/PdfLayout.h"

#include "base/ProgramFiles.h"

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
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
    // Page and PDF, for the time that the layout takes.
    const auto folder = std::make_shared<QTemporaryDir>();
    const QString source = folder->filePath(u"page.html"_s);
    const QString result = folder->filePath(u"page.pdf"_s);
    QFile file(source);
    const QByteArray html = page.toUtf8();
    const bool isWritten = file.open(QIODevice::WriteOnly) && file.write(html) == html.size() && file.flush();

    auto *engine = new QProcess(context);
    engine->setObjectName(engineName);
    const auto finish = [=](bool isDone) {
        engine->disconnect();
        engine->deleteLater();
        QFile pdf(result);
        done(isDone && pdf.open(QIODevice::ReadOnly) ? std::optional(pdf.readAll()) : std::nullopt);
        folder->remove();
    };
    QObject::connect(engine, &QProcess::finished, context,
                     [=](int status, QProcess::ExitStatus exit) { finish(exit == QProcess::NormalExit && status == 0); });
    QObject::connect(engine, &QProcess::errorOccurred, context, [=](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            finish(false);
    });
    QTimer::singleShot(longest, engine, &QProcess::kill);
    engine->setProgram(ProgramFiles::shared().usable(QCoreApplication::applicationDirPath() + "/vantu-paper"_L1));
    QStringList arguments{source, place, result, paper.pages.toString()};
    const QMarginsF margins = paper.margins;
    for (const qreal length : {paper.size.width(), paper.size.height(), margins.left(), margins.top(), margins.right(), margins.bottom()})
        arguments += QString::number(length);
    engine->setArguments(arguments);
    engine->setStandardErrorFile(QProcess::nullDevice());
    if (isWritten)
        engine->start();
    else
        QTimer::singleShot(0, engine, [=] { finish(false); });
}

void PdfLayout::finish(const QObject &context)
{
    for (QProcess *engine : context.findChildren<QProcess *>(engineName))
        engine->waitForFinished(int(longest.count()));
}
