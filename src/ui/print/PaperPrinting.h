#pragma once

#include <QByteArray>
#include <QString>

class QWidget;

/// Asks for a printer over the window, and sends it the pages of a PDF. `title` is what the printer's queue shows.
namespace PaperPrinting {

/// False when the pages can't be read. Who cancels has what he wants.
bool print(const QByteArray &pdf, const QString &title, QWidget *window);

} // namespace PaperPrinting
