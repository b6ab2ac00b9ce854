#pragma once

#include <QByteArray>
#include <QString>

class QWidget;

/// Asks for a printer over the window, and sends it the pages of a PDF. `title` is what the printer's queue shows.
namespace PaperPrinting {

void print(const QByteArray &pdf, const QString &title, QWidget *window);

} // namespace PaperPrinting
