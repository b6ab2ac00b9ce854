#include "tools/NoteExport.h"

#include "base/FileContents.h"
#include "base/FileWriter.h"
#include "core/interchange/HtmlRenderer.h"
#include "core/notes/NoteEncoding.h"

#include <QFileInfo>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

/// The note as a page; nothing, and a line on standard error, when it can't be read.
std::optional<QString> page(const QFileInfo &note)
{
    const auto bytes = FileContents::read(note.absoluteFilePath());
    const auto text = bytes ? NoteEncoding::decode(*bytes) : std::nullopt;
    if (!text) {
        std::fputs((u"読み込めません: "_s + note.absoluteFilePath() + u'\n').toUtf8().constData(), stderr);
        return {};
    }
    return HtmlRenderer::document(note.completeBaseName(), *text);
}

} // namespace

int NoteExport::html(const QStringList &operands)
{
    const auto page = ::page(QFileInfo(operands[0]));
    return page && FileWriter::write(QFileInfo(operands[1]).absoluteFilePath(), page->toUtf8()) ? 0 : 1;
}
