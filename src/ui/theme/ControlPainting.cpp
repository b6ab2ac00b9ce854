/*
 * Draws the shapes of controls and whole menu rows from the state in their style options. Filled
 * shapes and lines are fitted to device pixels first, and controls are built by laying such shapes
 * over each other: a ground, a faint layer for the mouse, a mark or a focus ring. Nothing is
 * remembered between calls, and changes to pen, brush, font and transform stand between save and
 * restore, so callers get their painter back as it was.
 */
#include "ui/theme/ControlPainting.h"

#include "ui/text/WholeSigns.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QIcon>

#include <algorithm>
#include <cmath>

namespace {

// The width of a menu row is summed up from these three in menuItemWidth and used up again in
// menuItem, so both must go on counting alike.
constexpr int menuInset = 4;
constexpr int menuPadding = 8;
constexpr int menuMarkWidth = 22; ///< for a check mark or an icon, and for the chevron of a submenu

/// Check marks and icons stand in one column, so that all texts begin there.
bool hasMarks(const QStyleOptionMenuItem &option)
{
    return option.menuHasCheckableItems || option.maxIconWidth > 0;
}

QColor over(QColor colour, qreal alpha)
{
    // Replaces the alpha that the colour had; it does not multiply it.
    colour.setAlphaF(alpha);
    return colour;
}

QColor inkFor(const QStyleOption &option, QPalette::ColorRole role)
{
    // Only Active and Disabled are told apart, so a control keeps its colours when its window goes
    // to the background.
    return option.palette.color(option.state & QStyle::State_Enabled ? QPalette::Active : QPalette::Disabled, role);
}

/// What is switched on: the colour of marks, or grey.
QColor onColour(const QStyleOption &option)
{
    return inkFor(option, QPalette::Highlight);
}

} // namespace

// Rounds the edges, not the size, so the right edge of one shape and the left edge of the next
// come out the same. At scale 1.5 a rectangle from 1 to 4 covers 1.5 to 6 on the device, becomes 2
// to 6, and goes back as 1.33 to 4. The extra 0.01 sends 1.4999 the way of 1.5. mapRect gives
// bounding rectangles, so this suits painters that are moved or scaled, not turned.
QRectF ControlPainting::onPixels(const QPainter &painter, const QRectF &rect)
{
    const QTransform toDevice = painter.deviceTransform();
    const QRectF device = toDevice.mapRect(rect);
    // Enlarged by half, edges lie in the middle of a pixel, and two that meet must go the same way.
    const auto rounded = [](qreal place) { return std::floor(place + 0.5 + 0.01); };
    const QPointF topLeft(rounded(device.left()), rounded(device.top()));
    const QPointF bottomRight(rounded(device.right()), rounded(device.bottom()));
    return toDevice.inverted().mapRect(QRectF(topLeft, bottomRight));
}

void ControlPainting::box(QPainter &painter, const QRectF &rect, qreal radius, const QColor &fill, const QColor &border, qreal width)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // Only a default-made QColor counts as no colour. Qt::transparent is valid, and as a border it
    // would still take its width from the fill.
    painter.setPen(border.isValid() ? QPen(border, width) : QPen(Qt::NoPen));
    painter.setBrush(fill.isValid() ? QBrush(fill) : QBrush(Qt::NoBrush));
    // A pen runs along the middle of its path, so the path moves in by half its width: with width
    // 2 and radius 6 it lies 1 inside the edge and has a radius of 5.
    const qreal inset = border.isValid() ? width / 2 : 0;
    // Blurred edges would reach into the neighbours, and stay there once only this place is painted anew.
    painter.drawRoundedRect(onPixels(painter, rect).adjusted(inset, inset, -inset, -inset), radius - inset, radius - inset);
    painter.restore();
}

void ControlPainting::rule(QPainter &painter, const QRectF &rect)
{
    const QTransform toDevice = painter.deviceTransform();
    QRectF line = toDevice.mapRect(rect);
    // Whole device pixels, rounded down but never none: a line of 1 gets 1 pixel at scale 1.5, 2
    // at scale 2, and still 1 at scale 0.5.
    const qreal strength = std::max(1.0, std::floor(std::min(line.width(), line.height()) + 0.01));
    line.moveTopLeft({std::round(line.left()), std::round(line.top())});
    // The direction is judged by the rectangle as given; a square counts as upright. Only the
    // thickness is made whole, the length stays as mapped.
    line.setSize(rect.width() > rect.height() ? QSizeF(line.width(), strength) : QSizeF(strength, line.height()));
    painter.fillRect(toDevice.inverted().mapRect(line), Palette::rule());
}

void ControlPainting::frame(QPainter &painter, const QRectF &rect)
{
    // The horizontal scale serves for both directions, so the painter has to be scaled evenly.
    const qreal scale = painter.deviceTransform().m11();
    const qreal thin = std::max(1.0, std::floor(scale + 0.01)) / scale; // what a rule is on the screen: none of the ground shows outside
    rule(painter, {rect.left(), rect.top(), rect.width(), thin});
    rule(painter, {rect.left(), rect.bottom() - thin, rect.width(), thin});
    rule(painter, {rect.left(), rect.top(), thin, rect.height()});
    rule(painter, {rect.right() - thin, rect.top(), thin, rect.height()});
}

// The first match wins: disabled controls never react, and pressed goes before hovered. State_On
// counts as pressed, so a button that is switched on keeps the stronger layer without the mouse.
QColor ControlPainting::touch(const QStyleOption &option)
{
    if (!(option.state & QStyle::State_Enabled))
        return Qt::transparent;
    if (option.state & (QStyle::State_Sunken | QStyle::State_On))
        return over(Palette::text(), 0.12);
    return option.state & QStyle::State_MouseOver ? over(Palette::text(), 0.06) : QColor(Qt::transparent);
}

void ControlPainting::focusRing(QPainter &painter, const QRectF &rect, qreal radius)
{
    box(painter, rect, radius, {}, Palette::accent(), 2);
}

void ControlPainting::button(QPainter &painter, const QStyleOptionButton &option)
{
    const bool isFlat = option.features & QStyleOptionButton::Flat;
    // A disabled default button loses its colour and looks like any other.
    const bool isDefault = option.features & QStyleOptionButton::DefaultButton && option.state & QStyle::State_Enabled;
    if (isDefault)
        box(painter, option.rect, radius, option.palette.color(QPalette::Highlight));
    else if (!isFlat)
        box(painter, option.rect, radius, Palette::raised(), Palette::rule());
    // Lies over the ground, and is all that a flat button shows of itself besides its ring.
    box(painter, option.rect, radius, touch(option));
    // Having the focus is not enough: the ring also waits for the state that tells of moving by
    // keyboard.
    if (option.state & QStyle::State_HasFocus && option.state & QStyle::State_KeyboardFocusChange)
        focusRing(painter, option.rect, radius);
}

void ControlPainting::toolButton(QPainter &painter, const QStyleOption &option)
{
    // With State_AutoRaise there is no ground, and the button shows up only when touched or
    // switched on.
    if (!(option.state & QStyle::State_AutoRaise))
        box(painter, option.rect, radius, Palette::raised(), Palette::rule());
    box(painter, option.rect, radius, touch(option));
    if (option.state & QStyle::State_HasFocus && option.state & QStyle::State_KeyboardFocusChange)
        focusRing(painter, option.rect, radius);
}

void ControlPainting::field(QPainter &painter, const QRectF &rect, const QStyleOption &option)
{
    const bool isEnabled = option.state & QStyle::State_Enabled;
    const bool isFocused = option.state & QStyle::State_HasFocus;
    // The thicker border of a focused field grows inwards, as box keeps it within the rectangle,
    // so nothing around it moves. A disabled field lets the ground behind it show.
    box(painter, rect, radius, isEnabled ? option.palette.color(QPalette::Base) : QColor(Qt::transparent),
        isFocused ? Palette::accent() : Palette::rule(), isFocused ? 2 : 1);
}

void ControlPainting::checkBox(QPainter &painter, const QStyleOption &option)
{
    const QRectF rect = option.rect;
    if (option.state & (QStyle::State_On | QStyle::State_NoChange)) {
        box(painter, rect, 4, onColour(option));
        const QColor ink = inkFor(option, QPalette::HighlightedText);
        if (option.state & QStyle::State_On)
            checkMark(painter, rect, ink);
        else
            box(painter, QRectF(rect.center() - QPointF(4, 1), QSizeF(8, 2)), 1, ink);
    } else {
        box(painter, rect, 4, Palette::raised(), inkFor(option, QPalette::PlaceholderText));
    }
    // A ticked box is left out, because touch takes State_On for pressed and would darken it for
    // good.
    if (!(option.state & QStyle::State_On))
        box(painter, rect, 4, touch(option));
}

void ControlPainting::radioButton(QPainter &painter, const QStyleOption &option)
{
    const QRectF rect = option.rect;
    // Half the width makes a circle only of a square rectangle, which the indicator metrics of the
    // style provide.
    const qreal round = rect.width() / 2;
    if (option.state & QStyle::State_On) {
        box(painter, rect, round, onColour(option));
        box(painter, QRectF(rect.center() - QPointF(3, 3), QSizeF(6, 6)), 3, inkFor(option, QPalette::HighlightedText));
    } else {
        box(painter, rect, round, Palette::raised(), inkFor(option, QPalette::PlaceholderText));
        box(painter, rect, round, touch(option));
    }
}

void ControlPainting::chevron(QPainter &painter, const QRectF &rect, Qt::ArrowType direction, const QColor &colour, qreal size)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(colour, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.translate(rect.center());
    // The points below form an arrow down, and Qt turns clockwise: 90 degrees bring the tip to the
    // left, 180 to the top. Whatever is left over points right.
    painter.rotate(direction == Qt::DownArrow ? 0 : direction == Qt::LeftArrow ? 90 : direction == Qt::UpArrow ? 180 : 270);
    // With size 8 the sign is 8 wide and 4 high, from (-4, -2) over (0, 2) to (4, -2).
    const qreal half = size / 2, depth = size / 4;
    const QPointF points[]{{-half, -depth}, {0, depth}, {half, -depth}};
    painter.drawPolyline(points, 3);
    painter.restore();
}

void ControlPainting::checkMark(QPainter &painter, const QRectF &rect, const QColor &colour)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(colour, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.translate(rect.center());
    // Measured from the centre, 7.6 by 6, whatever the size of the rectangle: it fits boxes of
    // about 16.
    const QPointF points[]{{-3.8, 0.3}, {-1.2, 3}, {3.8, -3}};
    painter.drawPolyline(points, 3);
    painter.restore();
}

int ControlPainting::menuItemWidth(const QStyleOptionMenuItem &option, int textWidth)
{
    const int marks = hasMarks(option) ? menuMarkWidth : 0;
    // Behind the text: air before the keys, and the chevron of a submenu.
    return 2 * (menuInset + menuPadding) + marks + textWidth + 2 * menuMarkWidth;
}

void ControlPainting::menuItem(QPainter &painter, const QStyleOptionMenuItem &option)
{
    QRect row = option.rect.adjusted(menuInset, 0, -menuInset, 0);
    if (option.menuItemType == QStyleOptionMenuItem::Separator) {
        row.adjust(menuPadding, 0, -menuPadding, 0);
        rule(painter, QRectF(row.left(), row.center().y(), row.width(), 1));
        return;
    }
    const bool isEnabled = option.state & QStyle::State_Enabled;
    if (isEnabled && option.state & QStyle::State_Selected)
        box(painter, row, radius - 1, Palette::selectedRowOf(2)());

    const QColor ink = inkFor(option, QPalette::Text);
    QRect rest = row.adjusted(menuPadding, 0, -menuPadding, 0);
    if (hasMarks(option)) {
        // Places are reckoned from left to right and mirrored last, within the whole option, so
        // `rest` must stay unmirrored until the text is placed. In a row 26 high the centre is at
        // 12, and 16 pixels from 5 on leave 5 above and below.
        const QRect place = QStyle::visualRect(option.direction, option.rect, QRect(rest.left(), rest.center().y() - 7, 16, 16));
        // With an icon of its own, it is ticked at the other side.
        const bool hasIcon = !option.icon.isNull();
        if (hasIcon)
            option.icon.paint(&painter, place, Qt::AlignCenter, isEnabled ? QIcon::Normal : QIcon::Disabled);
        if (option.checked)
            checkMark(painter, hasIcon ? QStyle::visualRect(option.direction, option.rect, QRect(rest.right() - 15, rest.center().y() - 7, 16, 16)) : place, ink);
        // Items without a mark of their own move in as well, as long as their menu has marks.
        rest.setLeft(rest.left() + menuMarkWidth);
    }

    // Qt puts the keys behind a tab in the same text: the part before it is drawn as the title,
    // the part after it at the far end of the same rectangle.
    const qsizetype tab = option.text.indexOf(u'\t');
    const QRect text = QStyle::visualRect(option.direction, option.rect, rest);
    const int leading = option.direction == Qt::RightToLeft ? Qt::AlignRight : Qt::AlignLeft;
    const int trailing = option.direction == Qt::RightToLeft ? Qt::AlignLeft : Qt::AlignRight;
    // With TextDontClip a title that is too long runs on and isn't cut off.
    constexpr int flags = Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextDontClip;
    painter.save();
    painter.setFont(option.font);
    painter.setPen(ink);
    painter.drawText(text, flags | Qt::TextShowMnemonic | leading, WholeSigns::joined(tab < 0 ? option.text : option.text.first(tab)));
    if (tab >= 0) {
        painter.setFont(Fonts::interface()); // a title may be shown as what it stands for, its keys are keys
        painter.setPen(isEnabled ? Palette::secondaryText() : ink);
        painter.drawText(text, flags | trailing, option.text.sliced(tab + 1));
    }
    painter.restore();
    if (option.menuItemType == QStyleOptionMenuItem::SubMenu) {
        const bool mirrored = option.direction == Qt::RightToLeft;
        const QRect place(mirrored ? text.left() : text.right() - 10, text.top(), 10, text.height());
        chevron(painter, place, mirrored ? Qt::LeftArrow : Qt::RightArrow, isEnabled ? Palette::secondaryText() : ink);
    }
}
