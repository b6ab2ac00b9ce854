/*
 * Turns a point on the surface into what a click, the cursor or the menu does with the picture or
 * card there. Clicks and the cursor ask pictureAt() first and fall back to cardAction(), so the
 * hand appears where a plain single click opens something. The menu is for pictures whose file is
 * there. Actions are returned as functions that run later, so they carry copies of what they need
 * or look at the point again.
 */
#include "ui/writing/embeds/EmbedClicks.h"

#include "base/InterfaceText.h"
#include "core/markdown/FileExtensions.h"
#include "ui/commands/FileClipboard.h"
#include "ui/desktop/FileManager.h"
#include "ui/desktop/OtherPrograms.h"
#include "ui/media/PictureCopy.h"
#include "ui/text/TextSurface.h"
#include "ui/writing/embeds/DrawnPictures.h"
#include "ui/writing/embeds/FileCardBlock.h"
#include "ui/writing/embeds/LinkCardBlock.h"

#include <QFileInfo>
#include <QMenu>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// The keypad flag isn't among them, so it doesn't keep a click from working.
constexpr Qt::KeyboardModifiers anyModifier = Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;

/// What the menu calls a file, and how it opens.
struct Wording {
    QString show, open, copy, remove;
    bool isImage = false;
};

Wording wording(const QString &file)
{
    const QString extension = QFileInfo(file).suffix().toLower();
    if (videoExtensions().contains(extension))
        return {u"動画を再生"_s, u"開く"_s, u"動画をコピー"_s, u"動画を削除"_s};
    if (extension == u"pdf")
        return {u"PDFを表示"_s, u"プレビューで開く"_s, u"PDFをコピー"_s, u"PDFを削除"_s};
    return {u"画像を表示"_s, u"プレビューで開く"_s, u"画像をコピー"_s, u"画像を削除"_s, true};
}

} // namespace

std::optional<EmbedClicks::Picture> EmbedClicks::pictureAt(QPointF point) const
{
    // The blocks are placed relative to the origin of the text, the point relative to the surface.
    const QPointF place = point - m_host.surface().textOrigin();
    const auto hit = m_host.blocks().hit(m_host.surface().flow(), place);
    const auto *row = hit ? dynamic_cast<const DrawnPictures *>(hit->placed.block.get()) : nullptr;
    if (!row)
        return {};
    const EmbedLine::Picture &picture = row->pictures()[hit->item];
    // At most a quarter of the width on each side, so that the middle stays clickable: 200 wide
    // leaves strips of 24, while 40 wide leaves strips of 10 with 20 between them.
    const qreal edge = std::min(hit->rect.width() * 0.25, 24.0);
    // Atoms count from the start of their block: an atom at 3 in a block at 120 stands at 123 in
    // the text.
    return Picture{row->atoms()[hit->item].shifted(hit->placed.range.location), picture.missing ? QString() : picture.file,
                   place.x() <= hit->rect.left() + edge || place.x() >= hit->rect.right() - edge};
}

void EmbedClicks::preview(const QString &file) const
{
    // A missing picture has an empty file, so a double click on it ends here without effect.
    if (const auto &previewFile = m_host.surroundings().requests->previewFile; previewFile && !file.isEmpty())
        previewFile(file);
}

std::function<void()> EmbedClicks::cardAction(QPointF point) const
{
    const auto hit = m_host.blocks().hit(m_host.surface().flow(), point - m_host.surface().textOrigin());
    const DrawnBlock *block = hit ? hit->placed.block.get() : nullptr;
    // The path is copied, so the function doesn't depend on the block still being there when it
    // runs.
    if (const auto *card = dynamic_cast<const FileCardBlock *>(block))
        return [this, file = card->file().path] { preview(file); };
    const auto &openAddress = m_host.surroundings().requests->openAddress;
    // Without a handler for addresses a link card has no action, and so no hand over it either.
    if (const auto *card = dynamic_cast<const LinkCardBlock *>(block); card && openAddress)
        return [openAddress, address = QUrl(card->page().address)] { openAddress(address); };
    return {};
}

std::function<void()> EmbedClicks::clickAction(const Click &click)
{
    if (click.modifiers & anyModifier)
        return {};
    const auto picture = pictureAt(click.point);
    if (!picture)
        return click.count == 1 ? cardAction(click.point) : std::function<void()>();
    // Comes before the test for the edge, so a double click opens the picture there too.
    if (click.count > 1)
        return [this, file = picture->file] { preview(file); };
    if (picture->isAtEdge)
        return {};
    return [this, point = click.point] {
        // Looked up anew, because the text may have changed since the click was asked about. If
        // the picture is gone, nothing is selected.
        if (const auto still = pictureAt(point)) {
            m_host.surface().takeInput();
            m_host.surface().setSelectedRange(still->range);
        }
    };
}

std::optional<Qt::CursorShape> EmbedClicks::cursorAt(QPointF point)
{
    if (const auto picture = pictureAt(point))
        return picture->isAtEdge ? std::nullopt : std::optional(Qt::ArrowCursor);
    return cardAction(point) ? std::optional(Qt::PointingHandCursor) : std::nullopt;
}

std::optional<TextRange> EmbedClicks::menuTarget(QPointF point)
{
    const auto picture = pictureAt(point);
    return picture && !picture->file.isEmpty() ? std::optional(picture->range) : std::nullopt;
}

void EmbedClicks::addMenuItems(QMenu &menu, QPointF point)
{
    const auto picture = pictureAt(point);
    if (!picture || picture->file.isEmpty())
        return;
    const QString file = picture->file;
    const Wording words = wording(file);
    // Null in an empty menu, and Qt then appends. Otherwise each item goes before this one, which
    // keeps them in the order of the calls below.
    QAction *first = menu.actions().value(0);
    const auto add = [&](const QString &title, const std::function<void()> &action) {
        auto *item = new QAction(interfaceText(title), &menu);
        // The surface is the context of the connection, so the action can't run once it is
        // destroyed.
        QObject::connect(item, &QAction::triggered, &m_host.surface(), action);
        menu.insertAction(first, item);
    };
    add(words.show, [this, file] { preview(file); });
    add(words.open, [file] { OtherPrograms::open(file); });
    add(u"Finderで表示"_s, [file] { FileManager::show({file}); });
    add(u"パス名をコピー"_s, [file] { FileClipboard::copyPaths({file}); });
    add(words.copy, [file, words] { words.isImage ? copyPicture(file) : FileClipboard::copyFiles({file}); });
    // Meanwhile, another version of the note may have come from outside.
    const QString source = m_host.surface().text().sliced(picture->range.location, picture->range.length);
    add(words.remove, [this, range = picture->range, source] {
        // Unlike sliced(), mid() accepts a range beyond the end, so a text that has become shorter
        // merely fails the comparison.
        if (m_host.surface().text().mid(range.location, range.length) == source)
            m_host.apply({{{range, {}}}, {range.location, 0}});
    });
    menu.insertSeparator(first);
}
