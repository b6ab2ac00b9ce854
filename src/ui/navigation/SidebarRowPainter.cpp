/*
 * Draws a sidebar row from a rectangle, a SidebarRow and a Look, and answers where its parts lie,
 * without asking the model or the view. Headers have a layout of their own; for other rows Parts
 * computes the places of toggler, icon, title and count. Painting, hit testing, the name field and
 * the check for a cut title share Parts, so a changed measure reaches them together. Only the
 * fonts outlive a call.
 */
#include "ui/navigation/SidebarRowPainter.h"

#include "ui/navigation/SelectedRow.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/NamePainting.h"
#include "ui/theme/SymbolIcon.h"

#include <QFontMetrics>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int padding = 8; ///< within the background of a selected row
constexpr int togglerWidth = 18;
constexpr int iconSize = 18;
constexpr int gap = 6;
constexpr int indentation = 12;
constexpr int headerHeight = 20; ///< the rest is the distance to the section above

// Made at the first call rather than at program start, when there is no application object yet,
// and then kept. Measuring and painting must use the same font, or counts and titles would not fit
// the room reckoned for them.
const QFont &titleFont() { static const QFont font = Fonts::interface(13); return font; }
const QFont &countFont() { static const QFont font = Fonts::interface(12); return font; }
const QFont &headerFont() { static const QFont font = Fonts::interface(11, QFont::DemiBold); return font; }

struct Icon {
    QString symbol;
    // Kept as something to call: paint() asks it for the colour at each drawing, and leaves it
    // unasked when the row is turned.
    ThemedColor colour;

    static Icon of(const SidebarItem &place)
    {
        using Kind = SidebarItem::Kind;
        switch (place.kind) {
        case Kind::AllNotes: return {u"vantu.sidebar.allnotes"_s, Palette::sidebarPlaceIcon(0)};
        case Kind::Unfiled: return {u"vantu.sidebar.unfiled"_s, Palette::sidebarPlaceIcon(1)};
        case Kind::Files: return {u"vantu.sidebar.files"_s, Palette::sidebarPlaceIcon(2)};
        case Kind::Tasks: return {u"vantu.sidebar.tasks"_s, Palette::sidebarPlaceIcon(3)};
        case Kind::Pinned: return {u"vantu.sidebar.pinned"_s, Palette::sidebarPlaceIcon(4)};
        case Kind::Templates: return {u"vantu.sidebar.templates"_s, Palette::sidebarPlaceIcon(5)};
        case Kind::Archive: return {u"vantu.sidebar.archive"_s, Palette::sidebarNeutralIcon};
        case Kind::Trash: return {u"vantu.sidebar.trash"_s, Palette::sidebarNeutralIcon};
        case Kind::Folder: return {u"vantu.sidebar.folder"_s, Palette::sidebarFolderIcon};
        case Kind::Tag: return {u"vantu.sidebar.tag"_s, Palette::link};
        }
        // Reached by a kind without a case above; the row then has an empty symbol.
        return {{}, Palette::text};
    }
};

/// Where the parts of a row stand.
struct Parts {
    QRect box, toggler, icon, title, count;

    Parts(const QRect &rect, const SidebarRow &row, int depth) : box(rect.adjusted(SelectedRow::margin, 0, -SelectedRow::margin, 0))
    {
        // In a narrow column the names of deep folders would have no room left.
        const int indent = std::min(depth * indentation, box.width() / 3);
        // QRect::right() is the last pixel inside, hence the + 1 wherever the next part begins. In
        // a box 180 wide, depth 2 indents by 24, while depth 6 would give 72 and is held at 60.
        toggler = QRect(box.left() + indent, box.top(), togglerWidth, box.height());
        icon = QRect(toggler.right() + 1, box.top() + (box.height() - iconSize) / 2, iconSize, iconSize);
        const int countWidth = row.count > 0 ? QFontMetrics(countFont()).horizontalAdvance(QString::number(row.count)) : 0;
        // Reckoned from the right edge, so that counts line up whatever the indentation. Without a
        // count the width is 0 and the title may reach up to the padding.
        count = QRect(box.right() + 1 - padding - countWidth, box.top(), countWidth, box.height());
        title = QRect(icon.right() + 1 + gap, box.top(), 0, box.height());
        // The title gets what the other parts leave. In a very narrow box its width can fall below
        // zero, which isElided() then takes as cut short.
        title.setRight(count.left() - 1 - (countWidth > 0 ? gap : 0));
    }
};

QRect headerTitle(const QRect &rect)
{
    // The title keeps to the bottom: in a row 28 high it fills the lower 20 pixels and leaves 8
    // above.
    return QRect(rect.left() + SelectedRow::margin + padding, rect.bottom() + 1 - headerHeight, rect.width() - 2 * (SelectedRow::margin + padding), headerHeight);
}

void paintHeader(QPainter &painter, const QRect &rect, const SidebarRow &row, const SidebarRowPainter::Look &look)
{
    const QRect title = headerTitle(rect);
    const QColor ink = Palette::secondaryText();
    painter.setFont(headerFont());
    painter.setPen(ink);
    painter.drawText(title, Qt::AlignVCenter | Qt::AlignLeft, row.title);
    if (look.hasChildren) {
        ControlPainting::chevron(painter, QRectF(title.right() + 1 - 10, title.top(), 10, title.height()),
                                 look.isOpen ? Qt::DownArrow : Qt::RightArrow, ink);
    }
}

} // namespace

void SidebarRowPainter::paint(QPainter &painter, const QRect &rect, const SidebarRow &row, const Look &look)
{
    if (row.isHeader())
        return paintHeader(painter, rect, row, look);
    const Parts parts(rect, row, look.depth);
    // Contents change to the colours for a strong background only when the row is selected and has
    // the keyboard. Selected without it, the row keeps its ordinary ink, and only the fainter
    // parts become as dark as the text.
    const bool isTurned = look.selected && look.emphasised;
    if (look.selected)
        ControlPainting::box(painter, parts.box, SelectedRow::radius, SelectedRow::background(look.emphasised));
    else if (look.marked)
        SelectedRow::mark(painter, parts.box.adjusted(0, 1, 0, -1), 0.08f);
    const QColor ink = isTurned ? Palette::onSelectedContent() : Palette::text();
    const QColor faint = isTurned ? Palette::onSelectedContentSub() : look.selected ? Palette::text() : Palette::secondaryText();

    if (look.hasChildren)
        ControlPainting::chevron(painter, parts.toggler, look.isOpen ? Qt::DownArrow : Qt::RightArrow, faint);
    const Icon icon = Icon::of(row.place);
    SymbolIcon::paint(painter, parts.icon, icon.symbol, isTurned ? ink : icon.colour());
    painter.setFont(titleFont());
    painter.setPen(ink);
    paintName(painter, parts.title, row.title);
    if (row.count > 0) {
        painter.setFont(countFont());
        painter.setPen(faint);
        painter.drawText(parts.count, Qt::AlignVCenter | Qt::AlignRight, QString::number(row.count));
    }
}

QRect SidebarRowPainter::toggler(const QRect &rect, const SidebarRow &row, int depth)
{
    return row.isHeader() ? rect : Parts(rect, row, depth).toggler;
}

QRect SidebarRowPainter::nameField(const QRect &rect, const SidebarRow &row, int depth)
{
    // The field begins 4 pixels left of the title and ends 4 before the right edge of the box, so
    // it covers the count as well. In a row 28 high it starts 3 pixels down.
    constexpr int height = 22, outset = 4;
    const Parts parts(rect, row, depth);
    return QRect(QPoint(parts.title.left() - outset, rect.top() + (rect.height() - height) / 2), QSize(parts.box.right() + 1 - parts.title.left(), height));
}

bool SidebarRowPainter::isElided(const QRect &rect, const SidebarRow &row, int depth)
{
    return !row.isHeader() && QFontMetrics(titleFont()).horizontalAdvance(row.title) > Parts(rect, row, depth).title.width();
}
