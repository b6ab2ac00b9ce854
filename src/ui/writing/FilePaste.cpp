/*
 * Copies files and pictures into the note's attachments on a background queue and writes links to
 * them afterwards. pasted() and the file panel hand a piece of work to import(), which remembers
 * the selection and queues the work; finish() then takes copied imports from the front of
 * m_imports, and write() puts each at its place, which has moved along with the text meanwhile.
 * finishAll() reaches the same end by waiting. The work runs beside the text's own thread, so it
 * carries copies of what it needs and leaves the host alone.
 */
#include "ui/writing/FilePaste.h"

#include "base/AskDrive.h"
#include "base/InterfaceText.h"
#include "base/LocalFile.h"
#include "base/RescueCopy.h"
#include "base/SerialQueue.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/FilePanel.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImage>
#include <QMimeData>
#include <QSemaphore>
#include <QUrl>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString pngType = u"image/png"_s;

// URLs that localFile() has no path for are left out, so data with nothing but those counts as
// bringing no files.
QStringList localFiles(const QMimeData &data)
{
    QStringList files;
    for (const QUrl &url : data.urls()) {
        if (const auto file = localFile(url))
            files.append(*file);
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
    Brought brought;
    // Released once, right after the work and before the drive has settled, so that finishAll()
    // waits for the copying alone.
    QSemaphore done;
    bool isCopied = false; ///< What was copied may be looked at.
};

bool FilePaste::bringsFiles(const QMimeData &data) { return !localFiles(data).isEmpty() || isPicture(data); }

bool FilePaste::canPaste(const QMimeData &data) const { return m_host.surroundings().sources->attachments && bringsFiles(data); }

// Files win over a picture in the same data. An empty string comes back once an import is under
// way, as the link follows later through write(); nothing comes back without an attachment store
// or when the picture can't be read.
std::optional<QString> FilePaste::pasted(const QMimeData &data, bool)
{
    if (!canPaste(data))
        return {};
    const AttachmentStore store = m_host.surroundings().sources->attachments().store;
    if (const QStringList files = localFiles(data); !files.isEmpty()) {
        import([store, files] { return Brought{store.importFiles(files)}; });
        return QString();
    }
    const QByteArray png = data.data(pngType);
    const QImage image = png.isEmpty() ? qvariant_cast<QImage>(data.imageData()) : QImage();
    if (png.isEmpty() && image.isNull())
        return {};
    // PNG bytes go in unchanged; other pictures are encoded when this is called, on a queue and
    // not while pasting. It may be called twice, for the attachment and for the rescue copy.
    const auto contents = [png, image] { return png.isEmpty() ? pngData(image) : png; };
    importSafely([store, contents] { return Brought{store.importImage(contents(), u"png"_s)}; }, u"png"_s, contents);
    return QString();
}

void FilePaste::importSafely(Work work, const QString &ending, std::function<QByteArray()> contents)
{
    static SerialQueue queue(u"Vantu.pasted"_s);
    // Needs sources->attachments to be set, which pasted() has checked through canPaste().
    const QFileInfo note(m_host.surroundings().sources->attachments().note);
    // Beside the note and named after it: trip.2.md with the ending png gives trip.2.png, as only
    // the last suffix goes.
    const QString file = note.path() + u'/' + note.completeBaseName() + u'.' + ending;
    const auto copy = std::make_shared<RescueCopy>();
    auto keeping = queue.after(3s, [copy, file, contents = std::move(contents)] {
        if (const int error = copy->keep(file, contents()))
            qWarning().noquote() << u"貼り付けた内容を残せませんでした: "_s + file + u' ' + FileError{error, file}.text();
    });
    import([copy, keeping, work = std::move(work)]() mutable {
        Brought brought = work();
        // A copy that hasn't begun is called off. One that has is removed on the same serial
        // queue, behind keep(), so that the removal can't come first and leave the file lying
        // there.
        keeping.cancel();
        queue.async([copy] { copy->remove(); });
        return brought;
    });
}

void FilePaste::import(Work work)
{
    // One queue for all notes: files are copied one after another, in the order they were asked
    // for.
    static SerialQueue queue(u"attachments"_s);
    TextSurface &surface = m_host.surface();
    const auto import = std::make_shared<Import>();
    import->place = surface.selectedRange();
    import->moves = QObject::connect(&surface.store(), &TextStore::moved, &surface, [held = std::weak_ptr(import)](const TextEdit &edit) {
        // Both ends go through the edit: ten letters typed before a selection from 40 to 45 make
        // it 50 to 55.
        if (const auto import = held.lock())
            import->place = TextRange::between(edit.moved(import->place.location), edit.moved(import->place.end()));
    });
    m_imports.append(import);
    // The link comes when a power cut can't leave the files empty any more. Whoever closes the note doesn't wait for that.
    const auto copy = [import, work = std::move(work)](auto settle) {
        queue.async([import, work, settle = std::move(settle)]() mutable {
            import->brought = work();
            import->done.release();
            waitForDrive(std::move(settle));
        });
    };
    const auto settle = [import] {
        AttachmentStore::synchronise(import->brought.files);
        return true;
    };
    const Answer copied(copy, settle, &surface, [this, import](bool) {
        import->isCopied = true;
        finish();
    });
    copied.isThere();
}

/// Not into what is being composed, whose end brings the next chance.
void FilePaste::finish()
{
    // Stops at the first import that isn't copied, even if a later one is, so that links keep
    // their order.
    while (!m_imports.isEmpty() && m_imports.first()->isCopied && !m_host.surface().hasMarkedText())
        write(*m_imports.takeFirst());
}

void FilePaste::finishAll()
{
    // Composing has to end first, as finish() writes nothing while there is marked text.
    m_host.surface().unmarkText();
    for (const auto &import : std::as_const(m_imports)) {
        // If the work is done and only its answer is still to come, acquire() returns at once.
        // That answer later finds the import gone from the list.
        if (!import->isCopied)
            import->done.acquire();
        import->isCopied = true;
    }
    finish();
}

void FilePaste::textChanged()
{
    if (!m_imports.isEmpty() && m_imports.first()->isCopied) // not in the middle of a change
        QMetaObject::invokeMethod(&m_host.surface(), [this] { finish(); }, Qt::QueuedConnection);
}

void FilePaste::write(const Import &import)
{
    QObject::disconnect(import.moves);
    const AttachmentStore::Imported &files = import.brought.files;
    const auto &tell = m_host.surroundings().requests->tellNotAttached;
    // A failure doesn't end it here: what did come through is still written below.
    if (files.error && tell) // not in the middle of a drop
        QMetaObject::invokeMethod(&m_host.surface(), [tell, error = *files.error] { tell(error); }, Qt::QueuedConnection);
    if (!import.brought.text.isEmpty())
        return writeText(import);
    if (files.files.isEmpty())
        return;
    // Relative to where the note lies by now.
    const QString markdown = files.markdown(m_host.surroundings().sources->attachments().note);
    TextSurface &surface = m_host.surface();
    if (surface.selectedRange() == import.place) {
        m_host.putIn([&] { m_host.apply(insertedBlock(m_host, surface.selectedRange(), markdown)); });
        // Set last, because a change of selection on the way would clear it again.
        m_keepsCaretInView = true;
    } else { // whoever went on writing elsewhere stays there
        m_host.putInLate(import.place, [&](TextRange place) { return insertedBlock(m_host, place, markdown); });
    }
}

void FilePaste::laidOut()
{
    if (m_keepsCaretInView)
        m_host.surface().scrollRangeToVisible({m_host.surface().caret().offset, 0});
}

void FilePaste::writeText(const Import &import)
{
    TextSurface &surface = m_host.surface();
    if (surface.selectedRange() != import.place)
        return m_host.putInLate(import.place, [&](TextRange place) { return m_host.linesAt(place, import.brought.text); });
    QMimeData text;
    text.setText(import.brought.text);
    surface.readSelection(text, true);
    m_keepsCaretInView = true;
}

std::optional<CommandState> FilePaste::commandState(Command command) const
{
    return command == Command::mdAttachFile ? std::optional(CommandState{.enabled = bool(m_host.surroundings().sources->attachments)}) : std::nullopt;
}

bool FilePaste::performCommand(Command command)
{
    if (command != Command::mdAttachFile)
        return false;
    // Without an attachment store nothing opens, yet the command counts as handled.
    if (m_host.surroundings().sources->attachments)
        chooseFiles();
    return true;
}

void FilePaste::chooseFiles()
{
    TextSurface &surface = m_host.surface();
    auto *panel = new QFileDialog(surface.window(), interfaceText(u"メモに入れる画像・ファイルを選んでください"), panelFolder());
    QObject::connect(panel, &QDialog::finished, panel, [panel] { FilePanelEnd()(panel); }, Qt::QueuedConnection);
    panel->setFileMode(QFileDialog::ExistingFiles);
    panel->setLabelText(QFileDialog::Accept, interfaceText(u"添付"));
    // The note may be gone by the time somebody has chosen.
    QObject::connect(panel, &QFileDialog::filesSelected, &surface, [this](const QStringList &files) {
        m_host.surface().takeInput();
        const AttachmentStore store = m_host.surroundings().sources->attachments().store;
        import([store, files] { return Brought{store.importFiles(files)}; });
    });
    panel->open();
}
