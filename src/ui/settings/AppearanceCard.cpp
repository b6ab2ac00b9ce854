/*
 * Paints a checkable button as a miniature window with its name beneath it. The picture comes
 * first, clipped to a rounded shape, then the frame over its edge, then the focus ring, and the
 * name last. The picture takes its colours from the light or dark set that the card's mode calls
 * for, while frame, ring and name use the palette's own functions. Whether the card is chosen is
 * the button's checked state, which is only read here.
 */
#include "ui/settings/AppearanceCard.h"

#include "core/colour/ThemeColors.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QPainter>
#include <QPainterPath>

namespace {

constexpr int previewHeight = 56;
constexpr int sidebarWidth = 24;
constexpr int labelGap = 6;
constexpr int labelHeight = 16;
constexpr qreal radius = 8;

struct Bar {
    SRGB colour;
    qreal opacity;
    int width, height;
};

QColor colour(const SRGB &value, qreal opacity = 1)
{
    // fromRgb() ignores any alpha in the number, so the opacity has to be set afterwards.
    QColor colour = QColor::fromRgb(value.hex());
    colour.setAlphaF(float(opacity));
    return colour;
}

/// From the upper left corner downwards.
void paintBars(QPainter &painter, QPointF place, qreal spacing, std::initializer_list<Bar> bars)
{
    for (const Bar &bar : bars) {
        ControlPainting::box(painter, QRectF(place, QSizeF(bar.width, bar.height)), 2, colour(bar.colour, bar.opacity));
        // `place` is a copy that moves down: the sidebar's bars, from 10 with heights 5 and 3 and
        // spacing 4, start at 10, 19 and 26.
        place.ry() += bar.height + spacing;
    }
}

void paintWindow(QPainter &painter, const QRectF &rect, const ThemeColors::Roles &roles)
{
    const QRectF sidebar(rect.topLeft(), QSizeF(sidebarWidth, rect.height()));
    painter.fillRect(rect, colour(roles.paper));
    painter.fillRect(sidebar, colour(roles.sidebarBackground));
    paintBars(painter, sidebar.topLeft() + QPointF(5, 10), 4, {{roles.selectedRow, 1, 14, 5}, {roles.rule, 1, 12, 3}, {roles.rule, 1, 10, 3}});
    paintBars(painter, sidebar.topRight() + QPointF(8, 10), 5,
              {{roles.accent, 1, 28, 4}, {roles.text, 0.65, 52, 3}, {roles.secondaryText, 0.5, 40, 3}, {roles.secondaryText, 0.4, 46, 3}});
}

} // namespace

AppearanceCard::AppearanceCard(AppearanceMode mode, QWidget *parent) : QAbstractButton(parent), m_mode(mode)
{
    setCheckable(true);
    setText(Choices::label(mode));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setFocusPolicy(Qt::StrongFocus);
}

// 56 + 6 + 16 gives a height of 78. The fixed vertical policy holds it there, which the constants
// in paintEvent() rely on; only the width stretches.
QSize AppearanceCard::sizeHint() const { return {110, previewHeight + labelGap + labelHeight}; }

void AppearanceCard::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF preview(0, 0, width(), previewHeight);
    QPainterPath shape;
    shape.addRoundedRect(preview.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.save();
    painter.setClipPath(shape);
    paintWindow(painter, preview, m_mode == AppearanceMode::Light ? Palette::colors().light : Palette::colors().dark);
    if (m_mode == AppearanceMode::System) {
        // For System the dark window is already painted whole, and the light one now covers its
        // left half: x from 0 to 55 on a card 110 wide. Intersecting keeps the rounded corners,
        // which a replaced clip would lose.
        painter.setClipRect(QRectF(0, 0, width() / 2.0, previewHeight), Qt::IntersectClip);
        paintWindow(painter, preview, Palette::colors().light);
    }
    // Ends the clip, which would otherwise cut off the outer part of the frame.
    painter.restore();
    ControlPainting::box(painter, preview, radius, {}, isChecked() ? Palette::accent() : Palette::rule(), isChecked() ? 2 : 1);
    if (hasFocus()) { // apart from the frame of the chosen one
        // The radii shrink with the insets, 8, 6 and 4, so that the corners stay parallel.
        ControlPainting::box(painter, preview.adjusted(2, 2, -2, -2), radius - 2, {}, Palette::raised(), 2);
        ControlPainting::focusRing(painter, preview.adjusted(4, 4, -4, -4), radius - 4);
    }

    painter.setFont(Fonts::interface(12, isChecked() ? QFont::DemiBold : QFont::Normal));
    painter.setPen(isChecked() ? Palette::text() : Palette::secondaryText());
    painter.drawText(QRectF(0, previewHeight + labelGap, width(), labelHeight), Qt::AlignCenter, text());
}
