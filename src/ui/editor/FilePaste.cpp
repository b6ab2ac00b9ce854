/*
 * Turns pasted files and pictures, and files chosen in a dialog, into attachments of the note. The
 * import functions among the host's sources answer with Markdown, which insert() puts into the
 * text through the host. Either function may be absent, so canPaste(), pasted() and
 * performCommand() ask whether it is there. Files come before a picture where the data has both.
 */
#include "ui/editor/FilePaste.h"

#include "base/InterfaceText.h"
#include "ui/editor/BlockInsertion.h"
#include "ui/text/TextSurface.h"

#include <QBuffer>
#include <QFileDialog>
#include <QImage>
#include <QMimeData>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

const QString attachFile = u"mdAttachFile"_s;
const QString png = u"image/png"_s;

QStringList localFiles(const QMimeData &data)
{
    QStringList files;
    for (const QUrl &url : data.urls()) {
        if (url.isLocalFile())
            files.append(url.toLocalFile());
    }
    return files;
}

/// A picture as such, not one that comes along with a text.
bool isPicture(const QMimeData &data) { return !data.hasFormat(u"text/plain"_s) && (data.hasFormat(png) || data.hasImage()); }

// PNG bytes that are there already pass through unchanged. Another picture is encoded in memory;
// if it can't be, the bytes stay empty, and pasted() takes that as nothing to insert.
QByteArray pngData(const QMimeData &data)
{
    if (data.hasFormat(png))
        return data.data(png);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    qvariant_cast<QImage>(data.imageData()).save(&buffer, "PNG");
    return bytes;
}

} // namespace

bool FilePaste::canPaste(const QMimeData &data) const
{
    const EditorSources &sources = *m_host.surroundings().sources;
    return (sources.importFiles && !localFiles(data).isEmpty()) || (sources.importImage && isPicture(data));
}

// An empty string says that the paste was dealt with here and no text is left to put in; no value
// says that it wasn't. Files whose import brings no Markdown still leave the picture to be tried.
std::optional<QString> FilePaste::pasted(const QMimeData &data, bool)
{
    const EditorSources &sources = *m_host.surroundings().sources;
    const QStringList files = localFiles(data);
    if (!files.isEmpty() && sources.importFiles && insert(sources.importFiles(files)))
        return QString();
    if (!isPicture(data) || !sources.importImage)
        return {};
    const QByteArray picture = pngData(data);
    return !picture.isEmpty() && insert(sources.importImage(picture, u"png"_s)) ? std::optional(QString()) : std::nullopt;
}

bool FilePaste::insert(const std::optional<QString> &markdown)
{
    if (!markdown || markdown->isEmpty())
        return false;
    m_host.apply(insertedBlock(m_host, *markdown));
    return true;
}

std::optional<CommandState> FilePaste::commandState(const QString &command) const
{
    return command == attachFile ? std::optional(CommandState{.enabled = bool(m_host.surroundings().sources->importFiles)}) : std::nullopt;
}

bool FilePaste::performCommand(const QString &command)
{
    if (command != attachFile)
        return false;
    // The command counts as handled even when files can't be imported.
    if (m_host.surroundings().sources->importFiles)
        chooseFiles();
    return true;
}

void FilePaste::chooseFiles()
{
    TextSurface &surface = m_host.surface();
    auto *panel = new QFileDialog(surface.window(), interfaceText(u"メモに入れる画像・ファイルを選んでください"));
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setFileMode(QFileDialog::ExistingFiles);
    panel->setLabelText(QFileDialog::Accept, interfaceText(u"添付"));
    // The note may be gone by the time somebody has chosen.
    QObject::connect(panel, &QFileDialog::filesSelected, &surface, [this](const QStringList &files) {
        if (insert(m_host.surroundings().sources->importFiles(files)))
            m_host.surface().takeInput();
    });
    panel->open();
}
