/*
 * Asks how to print, and hands a finished PDF to the system's `lp` command. The answer holds the
 * paper for laying out the PDF, and either a file name or the arguments for the command, never
 * both. Sending returns at once and reports through a callback when the command has ended.
 * Commands on their way are children of the application under a common name, by which they are
 * found again when the program ends.
 */
#include "ui/print/PaperPrinting.h"

#include <QCoreApplication>
#include <QDir>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QProcess>

using namespace Qt::StringLiterals;

namespace {

// Both the program to run and the object name that finish() searches for.
const QString commandName = u"lp"_s;

/// Where Qt's dialog puts what only the printing system knows, as name after value: sheets with several pages, odd pages alone.
constexpr auto furtherOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);

QString sides(const QPrinter &printer)
{
    switch (printer.duplex()) {
    case QPrinter::DuplexNone:
        return u"one-sided"_s;
    case QPrinter::DuplexShortSide:
        return u"two-sided-short-edge"_s;
    case QPrinter::DuplexLongSide:
        return u"two-sided-long-edge"_s;
    case QPrinter::DuplexAuto:
        break;
    }
    // Left to choose, a sheet turns over its left or right side, which is the short edge when the
    // page lies across.
    return printer.pageLayout().orientation() == QPageLayout::Landscape ? u"two-sided-short-edge"_s : u"two-sided-long-edge"_s;
}

QStringList arguments(const QPrinter &printer)
{
    // The number of copies goes to the command, since the PDF holds each page once.
    QStringList arguments{u"-d"_s, printer.printerName(), u"-t"_s, printer.docName(), u"-n"_s, QString::number(printer.copyCount())};
    const auto add = [&arguments](const QString &name, const QString &value) { arguments << u"-o"_s << name + u'=' + value; };
    add(u"media"_s, printer.pageLayout().pageSize().key());
    add(u"sides"_s, sides(printer));
    add(u"collate"_s, printer.collateCopies() ? u"true"_s : u"false"_s);
    if (printer.pageOrder() == QPrinter::LastPageFirst)
        add(u"outputorder"_s, u"reverse"_s);
    if (printer.colorMode() == QPrinter::GrayScale)
        add(u"print-color-mode"_s, u"monochrome"_s);
    // Names and values take turns in one flat list. A last name without a value is dropped: five
    // entries give two options.
    const QStringList further = printer.printEngine()->property(furtherOptions).toStringList();
    for (qsizetype i = 0; i + 1 < further.size(); i += 2)
        add(further[i], further[i + 1]);
    return arguments;
}

} // namespace

std::optional<PaperPrinting::Choice> PaperPrinting::ask(const QString &title, QWidget *window)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(title);
    const PdfLayout::Paper usual;
    printer.setPageLayout({QPageSize(QPageSize::A4), QPageLayout::Portrait, usual.margins, QPageLayout::Point});
    // Only on X11 does Qt's dialog think of a name by itself. It takes one for the wish to have a file, which nobody has said yet.
    const QPrinter::OutputFormat format = printer.outputFormat();
    printer.setOutputFileName(QDir::home().filePath(title + u".pdf"_s));
    // Has to come after the name, whose ending has just switched the printer to PDF.
    printer.setOutputFormat(format);
    QPrintDialog dialog(&printer, window);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    const QPageLayout layout = printer.pageLayout();
    // The full size already has the direction in it: A4 across is 842 by 595. The page ranges go
    // with the paper and not to the command, which would otherwise choose among pages already
    // chosen.
    const PdfLayout::Paper paper{layout.fullRect(QPageLayout::Point).size(), layout.margins(QPageLayout::Point), printer.pageRanges()};
    const bool isFile = printer.outputFormat() == QPrinter::PdfFormat;
    return Choice{paper, isFile ? printer.outputFileName() : QString(), isFile ? QStringList() : arguments(printer)};
}

void PaperPrinting::send(const QByteArray &pdf, const Choice &choice, const std::function<void(bool isSent)> &done)
{
    // Belongs to the application and not to a window, so that closing one doesn't break off the
    // printing.
    auto *command = new QProcess(QCoreApplication::instance());
    command->setObjectName(commandName);
    const auto finish = [command, done](bool isSent) {
        // Disconnected first, so that `done` is called only once. The command may be in the midst
        // of its own signal, so it is deleted later.
        command->disconnect();
        command->deleteLater();
        done(isSent);
    };
    QObject::connect(command, &QProcess::finished, QCoreApplication::instance(), [finish](int status, QProcess::ExitStatus exit) { finish(exit == QProcess::NormalExit && status == 0); });
    QObject::connect(command, &QProcess::errorOccurred, QCoreApplication::instance(), [finish](QProcess::ProcessError error) {
        // After other errors the process still ends with finished(); only one that never started
        // doesn't.
        if (error == QProcess::FailedToStart)
            finish(false);
    });
    command->start(commandName, choice.printer);
    command->write(pdf);
    // The command reads until its input ends, so without this it would wait for more.
    command->closeWriteChannel();
}

void PaperPrinting::finish()
{
    // Each wait ends after Qt's usual 30 seconds at the latest.
    for (QProcess *command : QCoreApplication::instance()->findChildren<QProcess *>(commandName, Qt::FindDirectChildrenOnly))
        command->waitForFinished();
}
