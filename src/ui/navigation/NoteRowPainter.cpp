/*
 * Paints one row of the note list, either a note or a header, and answers how high a row is and
 * where its title can be edited. All three work from the same constants and font heights, so a
 * change to the layout in one place has to be matched in the others. What varies from row to row
 * comes in through the item and its Look; nothing is remembered between calls but the fonts and
 * the line heights.
 */
#include "ui/navigation/NoteRowPainter.h"

#include "base/DateText.h"
#include "base/InterfaceText.h"
#include "core/notes/SearchHits.h"
#include "ui/navigation/HitWriting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/WarningColor.h"

#include <QFontMetricsF>
#include <QPainter>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int padding = 12;    ///< above and below what a note's row shows
constexpr int lineGap = 4;
constexpr int mostHits = 20;
constexpr qreal radius = SelectedRow::radius;
constexpr int thumbnailGap = 8;
constexpr int markSide = 15; ///< of the symbols before a title
constexpr int warningGap = 4, pinGap = 2;

// These fonts are made on first use and not at program start, since a QFont needs the application
// object to exist.
const QFont &titleFont() { static const QFont font = Fonts::interface(13, QFont::DemiBold); return font; }
const QFont &snippetFont() { static const QFont font = Fonts::interface(12); return font; }
const QFont &detailFont() { static const QFont font = Fonts::interface(11); return font; }
const QFont &headerFont() { static const QFont font = Fonts::interface(12, QFont::DemiBold); return font; }

/// The heights of a note's lines, the same in every row.
struct Lines {
    int title, snippet, detail;

    static const Lines &get()
    {
        const auto height = [](const QFont &font) { return int(std::ceil(Fonts::naturalLineHeight(font))); };
        // Rounded up to whole pixels and given a minimum: a title font of 14.2 gives 15, which is
        // then raised to 16. This is worked out once, for the whole run.
        static const Lines lines{std::max(height(titleFont()), 16), std::max(height(snippetFont()), 15), std::max(height(detailFont()), 14)};
        return lines;
    }
    // Room for two snippet lines is kept even when the text fills one, which makes all notes
    // equally high. With the minimum heights it is 12 + 16 + 4 + 30 + 4 + 14 + 12 = 92.
    int row() const { return padding + title + lineGap + 2 * snippet + lineGap + detail + padding; }
};

struct Inks {
    QColor text, detail, pin, warning;

    static Inks of(const NoteRowPainter::Look &look)
    {
        if (look.selected && look.emphasised)
            return {Palette::onSelectedContent(), Palette::onSelectedContentSub(), Palette::onSelectedContent(), Palette::onSelectedContent()};
        // A row that is selected while the keyboard is elsewhere keeps the usual pin and warning
        // colours, but its details take the full text colour.
        return {Palette::text(), look.selected ? Palette::text() : Palette::secondaryText(), Palette::sidebarPlaceIcon(4)(), warningColor()};
    }
};

void paintDetails(QPainter &painter, QRectF line, const NoteListItem &item, const NoteRowPainter::Look &look, const QColor &ink)
{
    const HitWriting writing(painter, detailFont(), ink);
    const QString date = DateText::list((look.showsCreation ? item.note->created : item.note->modified).dateTime());
    writing.draw(line, date);
    if (look.folder.isEmpty())
        return;
    // Measured for the device that is painted on, as the text itself is. A date 40 wide puts the
    // symbol at 47 and the folder's name at 61 from the left.
    line.setLeft(line.left() + QFontMetricsF(detailFont(), painter.device()).horizontalAdvance(date) + 7);
    SymbolIcon::paint(painter, QRectF(line.x(), line.center().y() - 5.5, 11, 11), u"vantu.sidebar.folder"_s, ink);
    line.setLeft(line.left() + 11 + 3);
    // In a narrow column the date and the symbol can use up the line; then there is no width left
    // for a name.
    if (line.width() > 0)
        writing.drawElided(line, look.folder, Qt::ElideMiddle);
}

/// Selected rows that touch are one shape.
void paintSelection(QPainter &painter, const QRectF &row, const NoteRowPainter::Look &look)
{
    painter.save();
    painter.setClipRect(row, Qt::IntersectClip);
    painter.setPen(Qt::NoPen);
    painter.setBrush(SelectedRow::background(look.emphasised));
    // Towards a selected neighbour the box is stretched by the corner radius, and the clip cuts
    // that part off. The round corners fall outside the row and the edge there stays straight.
    const qreal above = look.isSelectedAbove ? radius : 0, below = look.isSelectedBelow ? radius : 0;
    painter.drawRoundedRect(row.adjusted(NoteRowPainter::boxMargin, -above, -NoteRowPainter::boxMargin, below), radius, radius);
    painter.restore();
}

void paintNote(QPainter &painter, const QRect &row, const NoteListItem &item, const NoteRowPainter::Look &look)
{
    // Selection wins over the mark of an open menu: a row with both shows just the selection.
    if (look.selected)
        paintSelection(painter, row, look);
    else if (look.isMarked)
        SelectedRow::mark(painter, QRectF(row).adjusted(NoteRowPainter::boxMargin, 1, -NoteRowPainter::boxMargin, -1), 0.08f);
    const Inks inks = Inks::of(look);
    const Lines &lines = Lines::get();
    const NoteSummary &note = item.note;
    QRectF content = QRectF(row).adjusted(NoteRowPainter::margin, padding, -NoteRowPainter::margin, -padding);
    // A line against a selected row would only blur its edge.
    if (!look.selected && !look.isSelectedBelow)
        ControlPainting::rule(painter, QRectF(content.x(), row.bottom(), content.width(), 1));
    // A thumbnail that is there but still has no picture takes its room too, 48 + 8 pixels, so the
    // text doesn't jump when the picture arrives.
    if (look.thumbnail) {
        const int side = NoteRowPainter::thumbnailSide;
        const QRectF box(content.right() - side, row.y() + (row.height() - side) / 2, side, side);
        look.thumbnail->paintFramed(painter, box);
        content.setRight(box.left() - thumbnailGap);
    }

    QRectF title(content.topLeft(), QSizeF(content.width(), lines.title));
    if (look.isUnsaved) {
        SymbolIcon::paint(painter, QRectF(title.x(), title.center().y() - markSide / 2.0, markSide, markSide), u"exclamationmark.triangle.fill"_s, inks.warning);
        title.setLeft(title.left() + markSide + warningGap);
    }
    if (item.pinned) {
        SymbolIcon::paint(painter, QRectF(title.x(), title.center().y() - markSide / 2.0, markSide, markSide), u"vantu.sidebar.pinned"_s, inks.pin);
        title.setLeft(title.left() + markSide + pinGap);
    }
    HitWriting(painter, titleFont(), inks.text, SearchText::ranges(note.hitTerms(), note->title, 0, mostHits)).drawElided(title, note->title);

    const QRectF snippet(content.x(), title.bottom() + lineGap, content.width(), lines.snippet);
    const QString excerpt = note.excerpt();
    const QString text = excerpt.isEmpty() ? interfaceText(u"本文なし") : excerpt;
    HitWriting(painter, snippetFont(), inks.detail, SearchText::ranges(note.hitTerms(), text, 0, mostHits, true)).drawTwoLines(snippet, text);

    paintDetails(painter, QRectF(content.x(), content.bottom() - lines.detail, content.width(), lines.detail), item, look, inks.detail);
}

void paintHeader(QPainter &painter, const QRect &row, const NoteListItem &item)
{
    // QRect::bottom() is the last row of pixels, hence the + 1. The title starts 24 above the
    // lower edge and is 16 high, which leaves 8 below it.
    const QRectF title(row.x() + NoteRowPainter::margin, row.bottom() + 1 - 24, row.width() - 2 * NoteRowPainter::margin, 16);
    const QColor ink = Palette::secondaryText();
    // The text ends 16 before the right edge and the arrow begins 13 before it, so 3 pixels stay
    // between them.
    HitWriting(painter, headerFont(), ink).drawElided(title.adjusted(0, 0, item.collapsible ? -16 : 0, 0), item.title);
    if (item.collapsible) {
        SymbolIcon::paint(painter, QRectF(title.right() - 13, title.center().y() - 7, 14, 14),
                          item.isExpanded ? u"chevron.down"_s : u"chevron.right"_s, ink);
    }
}

} // namespace

int NoteRowPainter::height(const NoteListItem &item)
{
    if (item.kind == NoteListItem::Kind::Note)
        return Lines::get().row();
    // The title hangs from the lower edge, so the greater height is all space above it: 32 pixels,
    // against 4 in the first row.
    return item.isFirst ? 28 : 56;
}

QRect NoteRowPainter::nameField(const QRect &row, const NoteListItem &item, const Look &look)
{
    constexpr int height = 22, outset = 4;
    // The same steps by which paintNote shifts the title: 19 for the warning and 17 for the pin,
    // 36 for both.
    const int marks = (look.isUnsaved ? markSide + warningGap : 0) + (item.pinned ? markSide + pinGap : 0);
    const int thumbnail = look.thumbnail ? thumbnailSide + thumbnailGap : 0;
    // The field is higher than the title and centred on it: with a title of 16 it starts 3 pixels
    // above. In a row 300 wide without marks it reaches from 12 to 288, and with a thumbnail it is
    // 56 narrower.
    return QRect(row.x() + margin + marks - outset, row.y() + padding + (Lines::get().title - height) / 2,
                 row.width() - 2 * margin - marks - thumbnail + 2 * outset, height);
}

void NoteRowPainter::paint(QPainter &painter, const QRect &row, const NoteListItem &item, const Look &look)
{
    painter.setRenderHint(QPainter::Antialiasing);
    if (item.kind == NoteListItem::Kind::Note)
        paintNote(painter, row, item, look);
    else
        paintHeader(painter, row, item);
}
