#pragma once

#include "ui/print/PdfLayout.h"

#include <QStringList>

class QWidget;

/// Pages that go to a printer, or into a file in its place.
namespace PaperPrinting {

/// What somebody chose.
struct Choice {
    PdfLayout::Paper paper;
    QString file;        ///< empty for a printer
    QStringList printer; ///< its name and how it prints, as the printing system's command wants them
};
/// Asks over the window. `title` is what the printer's queue and a new file are called.
std::optional<Choice> ask(const QString &title, QWidget *window);

/// Gives a PDF with just the chosen pages to the printer, and tells `done` whether the printing system took it.
void send(const QByteArray &pdf, const Choice &choice, const std::function<void(bool isSent)> &done);

/// Waits until the printing system has all that was sent. For when the program ends.
void finish();

} // namespace PaperPrinting
