#include "ui/writing/FilePaste.h"

#include "base/InterfaceText.h"
#include "base/SerialQueue.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/media/Patience.h"
#include "ui/text/TextSurface.h"

#include <QBuffer>
#include <QFileDialog>
#include <QImage>
#include <QMimeData>
#include <QSemaphore>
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

/// Files on their way into the note.
struct FilePaste::Import {
    TextRange place;
    QMetaObject::Connection moves; ///< The place, with the text.
    AttachmentStore::Imported imported;
    QSemaphore done;
    bool isFinished = false;
};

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
    const auto import = std::make_shared<Import>();
    import->place = surface.selectedRange();
    import->moves = QObject::connect(&surface.store(), &TextStore::moved, &surface, [held = std::weak_ptr(import)](const TextEdit &edit) {
        if (const auto import = held.lock())
            import->place = TextRange::between(edit.moved(import->place.location), edit.moved(import->place.end()));
    });
    queue.async([import, work = std::move(work)] {
        import->imported = work();
        import->done.release();
    }, &surface, [this, import] { finish(*import); });
    if (Patience::wait(import->done))
        finish(*import);
}

void FilePaste::finish(Import &import)
{
    QObject::disconnect(import.moves);
    if (std::exchange(import.isFinished, true))
        return;
    const auto &[markdown, error] = import.imported;
    const auto &tell = m_host.surroundings().requests->tellNotAttached;
    if (error && tell) // not in the middle of a drop
        QMetaObject::invokeMethod(&m_host.surface(), [tell, error = *error] { tell(error); }, Qt::QueuedConnection);
    if (markdown.isEmpty())
        return;
    m_host.surface().unmarkText();
    const EditResult result = insertedBlock(m_host, import.place, markdown);
    // Whoever went on writing elsewhere stays there.
    if (m_host.surface().selectedRange() == import.place)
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
