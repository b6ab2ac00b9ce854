/*
 * Turns one note into an HTML page or a PDF and writes it to the named file. Both commands check
 * the two names first and then render the note to HTML; after that one embeds the pictures and
 * writes, while the other waits for a layout that answers through a callback. The status is 2 for
 * wrong names, 1 when reading, making or writing fails, and 0 otherwise.
 */
#include "tools/NoteExport.h"

#include "base/FileWriter.h"
#include "core/interchange/HtmlRenderer.h"
#include "core/notes/NotePaths.h"
#include "tools/NoteOperand.h"
#include "ui/print/PagePictures.h"
#include "ui/print/PdfLayout.h"

#include <QEventLoop>
#include <QFileInfo>

#include <cstdio>
#include <filesystem>

using namespace Qt::StringLiterals;

namespace {

constexpr int wrongNames = 2;

void say(const QString &what, const QString &file) { std::fputs((what + u": "_s + file + u'\n').toUtf8().constData(), stderr); }

struct Names {
    QFileInfo note;
    QString target;
};

/// Whoever writes "*.md" would get the page of one note in place of another note. Says what is wrong.
std::optional<Names> namesIn(QStringList operands)
{
    // The list must hold at least one operand here, as first() doesn't allow for an empty one.
    if (operands.first() == u"--")
        operands.removeFirst();
    if (operands.size() != 2) {
        say(u"メモと書き出し先を1つずつ指定してください"_s, operands.join(u' '));
        return {};
    }
    const QFileInfo note(operands[0]), target(operands[1]);
    std::error_code none;
    // With an error code, equivalent answers false in place of throwing, so a target that doesn't
    // exist yet gets through.
    const bool isSame = std::filesystem::equivalent(note.filesystemFilePath(), target.filesystemFilePath(), none);
    // The canonical path follows links, so a link is judged by the file that it leads to.
    if (isSame || (target.isFile() && NotePaths::isNote(target.canonicalFilePath()))) {
        say(u"書き出し先がメモです"_s, target.absoluteFilePath());
        return {};
    }
    return Names{note, target.absoluteFilePath()};
}

/// The note as a page; nothing when it can't be read.
std::optional<QString> page(const QFileInfo &note)
{
    const auto text = NoteOperand::open(note.filePath());
    return text ? std::optional(HtmlRenderer::document(note.completeBaseName(), *text)) : std::nullopt;
}

int write(const QString &file, const QByteArray &data)
{
    const auto written = FileWriter::write(file, data);
    if (!written)
        say(u"書き込めません"_s, file + u' ' + written.error().text());
    return written ? 0 : 1;
}

} // namespace

int NoteExport::html(const QStringList &operands)
{
    const auto names = namesIn(operands);
    if (!names)
        return wrongNames;
    // The leading :: reaches the function, which the new variable of the same name hides.
    const auto page = ::page(names->note);
    return page ? write(names->target, PagePictures::embedded(*page, names->note.absolutePath()).toUtf8()) : 1;
}

int NoteExport::pdf(const QStringList &operands)
{
    const auto names = namesIn(operands);
    if (!names)
        return wrongNames;
    const auto page = ::page(names->note);
    if (!page)
        return 1;
    QEventLoop loop;
    PdfLayout::start(*page, names->note.absolutePath(), {}, &loop, [&](const std::optional<QByteArray> &pdf) {
        if (!pdf)
            say(u"PDFにできません"_s, names->note.absoluteFilePath());
        loop.exit(pdf ? write(names->target, *pdf) : 1);
    });
    // Blocks until the callback hands its status to exit(). Until then `names` and `loop`, which
    // the callback holds by reference, stay alive.
    return loop.exec();
}
