#include "ui/print/PaperPrinting.h"

#include "ui/media/VectorFile.h"

#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QTemporaryFile>

#include <algorithm>

namespace {

/// Finer than what can be told apart on paper, and a page still fits easily into the memory.
constexpr int finest = 300;

void paint(const VectorFile &pdf, QPrinter &printer)
{
    const int first = std::max(printer.fromPage(), 1);
    const int last = printer.toPage() > 0 ? std::min(printer.toPage(), pdf.pageCount()) : pdf.pageCount();
    const QRectF paper = printer.paperRect(QPrinter::DevicePixel);
    const qreal scale = std::min(1.0, qreal(finest) / printer.resolution());

    QPainter painter(&printer);
    for (int page = first; page <= last; ++page) {
        if (page > first && !printer.newPage())
            return;
        const QSizeF size = pdf.pageSize(page - 1).scaled(paper.size(), Qt::KeepAspectRatio);
        painter.drawImage(QRectF(paper.topLeft(), size), pdf.image(page - 1, (size * scale).toSize()));
    }
}

} // namespace

bool PaperPrinting::print(const QByteArray &pdf, const QString &title, QWidget *window)
{
    QTemporaryFile file;
    if (!file.open() || file.write(pdf) != pdf.size() || !file.flush())
        return false;
    const auto pages = VectorFile::open(file.fileName());
    if (!pages)
        return false;

    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(title);
    printer.setPageSize(QPageSize(QPageSize::A4));
    printer.setFullPage(true); // the pages have their margins
    QPrintDialog dialog(&printer, window);
    dialog.setMinMax(1, pages->pageCount());
    if (dialog.exec() == QDialog::Accepted)
        paint(*pages, printer);
    return true;
}
