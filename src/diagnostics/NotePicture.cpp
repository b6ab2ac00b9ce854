/*
 * Draws a note into a PNG file by opening it in an EditorProbe and grabbing its scroll area. The
 * environment chooses colours, tables and caret before the picture is taken. Because pictures and
 * icons load after the first painting, the area is grabbed again and again until those in sight
 * have come, and only then for the file.
 */
#include "diagnostics/NotePicture.h"

#include "base/AppIdentity.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/WaitFor.h"
#include "tools/NoteOperand.h"
#include "ui/media/FileThumbnail.h"
#include "ui/media/Pictures.h"
#include "ui/theme/Appearance.h"
#include "ui/writing/embeds/DrawnPictures.h"
#include "ui/writing/embeds/FileCardBlock.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QFileInfo>
#include <QPixmap>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Pictures and icons come a moment after they were first painted.
bool showsAllFiles(const EditorProbe &probe)
{
    EditorTextView &view = probe.view();
    // Moved from the view's coordinates into the flow's, in which the blocks' frames are given.
    const QRectF seen = view.visiblePart().translated(-view.textOrigin());
    return std::ranges::all_of(probe.context().blocks.all(), [&](const PlacedBlock &placed) {
        const auto frame = DrawnBlocks::frame(view.flow(), placed);
        // Blocks out of sight count as ready: they aren't painted, so nothing would ask for their
        // files and the wait would be in vain.
        if (!frame || !frame->intersects(seen))
            return true;
        if (const auto *card = dynamic_cast<const FileCardBlock *>(placed.block.get()))
            return !FileThumbnail::of(card->file().path, 32).image.isNull();
        const auto *row = dynamic_cast<const DrawnPictures *>(placed.block.get());
        return !row || std::ranges::all_of(row->pictures(), [](const EmbedLine::Picture &picture) {
            // A missing file will never bring a picture, so it counts as ready too.
            return picture.missing || !Pictures::shared().kept(picture.file, picture.size.toSize()).isNull();
        });
    });
}

const EditorManner &shownManner()
{
    // Made once, at the first call; a later change of the variable has no effect. Without it, or
    // with any other word, tables are grids.
    static const EditorManner manner = [] {
        EditorManner manner = EditorManner::next();
        const auto tables = AppIdentity::environment(u"TABLES"_s);
        manner.tables = tables == u"tabs" ? TableMode::Tabs : tables == u"cells" ? TableMode::Cells : TableMode::Grid;
        return manner;
    }();
    return manner;
}

} // namespace

bool NotePicture::write(const QString &note, const QString &picture)
{
    const auto text = NoteOperand::read(note);
    if (!text)
        return false;
    // Comes before the probe, so that the editor is built and painted in these colours from the
    // start.
    Appearance::shared().force({.dark = AppIdentity::environment(u"DARK"_s) == u"1"});

    EditorProbe probe(*text, {0, 0}, SyntaxReveal::Mode::Hidden, QFileInfo(note).absolutePath(), true, shownManner);
    QAbstractScrollArea *area = probe.editor().editorScrollView();
    area->resize(900, 1400);
    for (const QString &place : AppIdentity::environment(u"CARET"_s).value_or(QString()).split(u'|', Qt::SkipEmptyParts)) {
        // The first occurrence counts, and a text that isn't found leaves the caret where it was.
        // Events are handled after each place, so the editor reacts to every stop and not just to
        // the last.
        if (const qsizetype offset = text->indexOf(place); offset >= 0)
            probe.view().setSelectedRange({offset, 0});
        QCoreApplication::processEvents();
    }
    waitFor([&] {
        area->grab(); // asks for what it shows
        return showsAllFiles(probe);
    });
    QCoreApplication::processEvents();
    return area->grab().save(picture, "PNG");
}
