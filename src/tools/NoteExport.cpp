#include "tools/NoteExport.h"

#include "base/FileWriter.h"
#include "core/interchange/HtmlRenderer.h"
#include "tools/NoteOperand.h"
#include "ui/print/PagePictures.h"
#include "ui/print/PdfLayout.h"

#include <QEventLoop>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// The note as a page; nothing when it can't be read.
std::optional<QString> page(const QFileInfo &note)
{
    const auto text = NoteOperand::open(note.filePath());
    return text ? std::optional(HtmlRenderer::document(note.completeBaseName(), *text)) : std::nullopt;
}

int write(const QString &file, const QByteArray &data)
{
    return FileWriter::write(QFileInfo(file).absoluteFilePath(), data) ? 0 : 1;
}

} // namespace

int NoteExport::html(const QStringList &operands)
{
    const QFileInfo note(operands[0]);
    const auto page = ::page(note);
    return page ? write(operands[1], PagePictures::embedded(*page, note.absolutePath()).toUtf8()) : 1;
}

int NoteExport::pdf(const QStringList &operands)
{
    const QFileInfo note(operands[0]);
    const auto page = ::page(note);
    if (!page)
        return 1;
    QEventLoop loop;
    PdfLayout::start(*page, note.absolutePath(), {}, &loop, [&](const std::optional<QByteArray> &pdf) {
        loop.exit(pdf ? write(operands[1], *pdf) : 1);
    });
    return loop.exec();
}
