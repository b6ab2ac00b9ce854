/*
 * Decides which lines of a note are drawn as pictures, file cards or page cards, and keeps those
 * blocks up to date. The block source reads a line and either goes on with the block it had, makes
 * a new one, or answers nothing, which leaves the text. What can change the kind or height of a
 * block goes through askAgain, which has the lines read anew; what changes only the look ends in a
 * repaint. Scrolling and layout lead to preparePictures, which asks for pictures near the visible
 * part ahead of time.
 */
#include "ui/writing/embeds/Embeds.h"

#include "core/notes/AttachmentFile.h"
#include "ui/writing/embeds/DrawnPictures.h"
#include "ui/writing/embeds/FileCardBlock.h"
#include "ui/writing/embeds/LinkCardBlock.h"
#include "ui/media/LinkPreviews.h"
#include "ui/media/LinkedFiles.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/Pictures.h"
#include "ui/media/SeenFiles.h"
#include "ui/text/TextSurface.h"

#include <QGuiApplication>

#include <chrono>

using namespace std::chrono_literals;

namespace {

// Refers to the host and to the marks that Embeds owns, so a source must not outlive the Embeds
// that made it.
class EmbedSource : public DrawnBlockSource {
public:
    EmbedSource(EditorHost &host, PictureMarks &marks)
        : m_host(host)
        , m_marks(marks)
    {
    }

    std::shared_ptr<DrawnBlock> block(const DocumentStructure &structure, LineSpan lines, QStringView text,
                                      const std::shared_ptr<DrawnBlock> &before) override
    {
        if (!EmbedLine::mayShowMore(structure.lines[lines.first], m_host.surface().text()))
            return {};
        const EmbedLine::Content content = EmbedLine::read(text, m_host.surroundings().folder, structure.dialect());
        if (const auto *pictures = std::get_if<QList<EmbedLine::Picture>>(&content))
            return drawn(before, *pictures, &DrawnPictures::pictures, m_marks);
        if (const auto *file = std::get_if<EmbedLine::File>(&content))
            return drawn(before, *file, &FileCardBlock::file);
        if (const auto *page = std::get_if<EmbedLine::WebPage>(&content))
            return drawn(before, *page, &LinkCardBlock::page);
        return {};
    }

private:
    /// What shows the same as before goes on, with all that it holds.
    template <typename Block, typename Content, typename... Others>
    std::shared_ptr<DrawnBlock> drawn(const std::shared_ptr<DrawnBlock> &before, const Content &content, const Content &(Block::*shown)() const,
                                      Others &...others)
    {
        // The cast gives null where there was no block or one of another kind, so a line that
        // turns from a picture into a link gets a new block. With equal content the old object
        // stays, and with it a card's button and player: a new one would lose the place in a
        // recording.
        const auto old = std::dynamic_pointer_cast<Block>(before);
        return old && (old.get()->*shown)() == content ? old : std::make_shared<Block>(m_host, content, others...);
    }

    EditorHost &m_host;
    PictureMarks &m_marks;
};

} // namespace

Embeds::Embeds(EditorHost &host)
    : m_host(host)
    , m_note(LinkedFiles::shared().noteOpened())
    , m_folder(host.surroundings().folder)
{
    connect(&MediaFacts::shared(), &MediaFacts::measured, this, &Embeds::fileMeasured);
    // What was seen half written shows as text, and as a picture once it is whole. Files often change together.
    m_fileChanged.setSingleShot(true);
    // Each change starts the timer anew, so changes at 0, 60 and 120 ms end in a single pass over
    // the lines at about 220 ms.
    m_fileChanged.setInterval(100ms);
    m_fileChanged.callOnTimeout(this, &Embeds::askLinesAgain);
    connect(&SeenFiles::shared(), &SeenFiles::changed, &m_fileChanged, qOverload<>(&QTimer::start));
    // Pictures, marks and previews that arrive late fill a place that is already laid out, so no
    // line is asked again for them.
    connect(&Pictures::shared(), &Pictures::loaded, this, [this] { m_host.surface().update(); });
    connect(&m_marks, &PictureMarks::changed, this, [this] { m_host.surface().update(); });
    connect(&LinkPreviews::shared(), &LinkPreviews::loaded, this, [this] { m_host.surface().update(); });
    // A file may have been changed in another application. A surface out of sight is passed over
    // here; it looks again when it gets the focus.
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive && m_host.surface().isVisible())
            lookAgain();
    });
}

std::unique_ptr<DrawnBlockSource> Embeds::source() { return std::make_unique<EmbedSource>(m_host, m_marks); }

void Embeds::noteMoved()
{
    const QString folder = m_host.surroundings().folder;
    // The exchange stores the new folder and compares the old one with it, so a call without a
    // change of folder costs nothing.
    if (std::exchange(m_folder, folder) != folder)
        m_host.blocks().askAgain({0, m_host.surface().text().size()});
}

void Embeds::measure(QStringView text) const
{
    MediaFacts::shared().measure(EmbedLine::pictureFiles(text, m_host.surroundings().folder));
}

/// Its line gets the right height, or shows as text after all.
void Embeds::fileMeasured(const QString &file)
{
    m_host.surface().update(); // a badge or a card may tell more now
    // The lines are gathered first and asked after the loop, so that nothing askAgain does to the
    // blocks can disturb the walk over them.
    QList<TextRange> lines;
    for (const PlacedBlock &placed : m_host.blocks().all()) {
        const auto *row = dynamic_cast<const DrawnPictures *>(placed.block.get());
        // One line can hold several pictures, even the same one twice; it is still asked only
        // once.
        if (row && std::ranges::count(row->pictures(), file, &EmbedLine::Picture::file) > 0)
            lines.append(placed.range);
    }
    for (const TextRange line : std::as_const(lines))
        m_host.blocks().askAgain(line);
}

// Compares keys of bare file names, so pictures with the same name in different folders both
// match. Lines that show as text have no block and are not found.
std::optional<TextRange> Embeds::find(const QSet<QString> &names) const
{
    for (const PlacedBlock &placed : m_host.blocks().all()) {
        const auto *row = dynamic_cast<const DrawnPictures *>(placed.block.get());
        for (const EmbedLine::Picture &picture : row ? row->pictures() : QList<EmbedLine::Picture>()) {
            if (names.contains(AttachmentFile::key(QFileInfo(picture.file).fileName())))
                return placed.range;
        }
    }
    return {};
}

void Embeds::focusChanged()
{
    if (m_host.surface().isFocused())
        lookAgain();
}

/// Whoever comes back may have put a file there meanwhile, or taken one away.
void Embeds::lookAgain()
{
    LinkedFiles::shared().lookAgain(m_note);
    askLinesAgain();
}

// Goes by the lines of the structure and not by the blocks there are: a line that shows as text
// now, because its file was missing or half written, has no block to be found by.
void Embeds::askLinesAgain()
{
    QList<TextRange> changed;
    for (const StructureLine &line : m_host.structure().lines) {
        if (EmbedLine::mayShowMore(line, m_host.surface().text()))
            changed.append(line.contentRange());
    }
    for (const TextRange line : std::as_const(changed))
        m_host.blocks().askAgain(line);
}

void Embeds::hidden()
{
    // The cards keep their players, so that a recording can be started again later.
    for (const PlacedBlock &placed : m_host.blocks().all()) {
        if (auto *card = dynamic_cast<FileCardBlock *>(placed.block.get()))
            card->stopPlaying();
    }
}

/// Those of the next screen are made before somebody scrolls there, and those of the last one after them.
void Embeds::preparePictures()
{
    TextSurface &surface = m_host.surface();
    // The shift by the text's origin turns the visible part into the coordinates that the flow
    // works in.
    const QRectF seen = surface.visiblePart().translated(-surface.textOrigin());
    const qreal scale = surface.devicePixelRatioF();
    QList<Pictures::Wanted> below, above;
    // One screen above and two below: with 1000 to 1800 in sight, the text between 200 and 3400 is
    // taken.
    const TextRange near = surface.flow().textIn(seen.top() - seen.height(), seen.bottom() + 2 * seen.height());
    for (const PlacedBlock &placed : m_host.blocks().within(near)) {
        const auto *row = dynamic_cast<const DrawnPictures *>(placed.block.get());
        const auto frame = row ? surface.flow().frameFor(placed.range.location) : std::nullopt;
        if (!frame)
            continue;
        for (qsizetype i = 0; i < row->pictures().size(); ++i) {
            // Pictures are wanted in device pixels: 300 by 200 at a ratio of 2 is asked for as 600
            // by 400. A row that begins at or above the upper edge counts as above, even when part
            // of it is in sight.
            const QSizeF size = row->itemSize(i, surface.flow().width()) * scale;
            (frame->top() > seen.top() ? below : above).append({row->pictures()[i].file, QSize(qRound(size.width()), qRound(size.height()))});
        }
    }
    // Turned round so that the nearest come first: rows at 200, 500 and 900 are asked for as 900,
    // 500, 200, after all those below.
    std::ranges::reverse(above);
    Pictures::shared().prepare(below + above);
}
