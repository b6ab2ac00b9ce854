#include "ui/writing/FilePaste.h"

#include "base/Answer.h"
#include "base/InterfaceText.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/text/TextSurface.h"

#include <QBuffer>
#include <QFileDialog>
#include <QImage>
#include <QMimeData>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

const QString attachFile = u"mdAttachFile"_s;
const QString pngType = u"image/png"_s;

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
bool isPicture(const QMimeData &data) { return !data.hasFormat(u"text/plain"_s) && (data.hasFormat(pngType) || data.hasImage()); }

QByteArray pngData(const QImage &image)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    image.save(&buffer, "PNG");
    return bytes;
}

} // namespace

bool FilePaste::canPaste(const QMimeData &data) const
{
    return m_host.surroundings().sources->attachments && (!localFiles(data).isEmpty() || isPicture(data));
}

std::optional<QString> FilePaste::pasted(const QMimeData &data, bool)
{
    if (!canPaste(data))
        return {};
    const EditorSources::Attachments to = m_host.surroundings().sources->attachments();
    if (const QStringList files = localFiles(data); !files.isEmpty()) {
        import([to, files] { return to.store.importFiles(files, to.note); });
        return QString();
    }
    const QByteArray png = data.data(pngType);
    const QImage image = png.isEmpty() ? qvariant_cast<QImage>(data.imageData()) : QImage();
    if (png.isEmpty() && image.isNull())
        return {};
    import([to, png, image] { return to.store.importImage(png.isEmpty() ? pngData(image) : png, u"png"_s, to.note); });
    return QString();
}

void FilePaste::import(Work work)
{
    static SerialQueue queue(u"attachments"_s);
    TextSurface &surface = m_host.surface();
    // The place moves with the text meanwhile.
    const auto place = std::make_shared<TextRange>(surface.selectedRange());
    const auto moves = QObject::connect(&surface.store(), &TextStore::moved, &surface, [place](const TextEdit &edit) {
        *place = TextRange::between(edit.moved(place->location), edit.moved(place->end()));
    });
    const Answer imported([](auto import) { queue.async(std::move(import)); }, std::move(work), &surface,
                          [this, place, moves](const AttachmentStore::Imported &imported) {
        QObject::disconnect(moves);
        insert(imported, *place);
    });
    imported.isThere();
}

void FilePaste::insert(const AttachmentStore::Imported &imported, TextRange place)
{
    const auto &[markdown, error] = imported;
    const auto &tell = m_host.surroundings().requests->tellNotAttached;
    if (error && tell) // not in the middle of a drop
        QMetaObject::invokeMethod(&m_host.surface(), [tell, error = *error] { tell(error); }, Qt::QueuedConnection);
    if (markdown.isEmpty())
        return;
    m_host.surface().unmarkText();
    const EditResult result = insertedBlock(m_host, place, markdown);
    // Whoever went on writing elsewhere stays there.
    if (m_host.surface().selectedRange() == place)
        m_host.apply(result);
    else
        m_host.surface().changeText(result.edit->range, result.edit->text);
}

std::optional<CommandState> FilePaste::commandState(const QString &command) const
{
    return command == attachFile ? std::optional(CommandState{.enabled = bool(m_host.surroundings().sources->attachments)}) : std::nullopt;
}

bool FilePaste::performCommand(const QString &command)
{
    if (command != attachFile)
        return false;
    if (m_host.surroundings().sources->attachments)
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
        m_host.surface().takeInput();
        const EditorSources::Attachments to = m_host.surroundings().sources->attachments();
        import([to, files] { return to.store.importFiles(files, to.note); });
    });
    panel->open();
}
