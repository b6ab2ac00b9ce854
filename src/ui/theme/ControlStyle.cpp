/*
 * Lays its own look over Qt's Fusion style. The draw functions pick out the elements they know,
 * paint them with ControlPainting and leave the others to QProxyStyle. Sizes, metrics and the
 * places of parts are answered here too, and the painting asks for those places through the same
 * virtual functions as Qt does, so that what is seen and what reacts to the mouse agree. Numbers
 * therefore depend on each other across functions: a changed size or metric has to fit the
 * rectangles cut from it and the shapes painted into them.
 */
#include "ui/theme/ControlStyle.h"

#include "ui/text/WholeSigns.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/Palette.h"
#include "ui/theme/SymbolIcon.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QDialog>
#include <QPushButton>
#include <QScrollBar>
#include <QStyleOption>
#include <QStyleOptionComplex>

#include <algorithm>

namespace {

// The least height of buttons, line edits and spin boxes, and the exact one of combo boxes. A tab
// gets 6 more, which paintTab leaves free around its shape.
constexpr int controlHeight = 28;
// Kept free beside the indicator of a check box for its focus ring. sizeFromContents adds it on
// both sides and subElementRect moves the parts by it, so the two must go together.
constexpr int ringRoom = 3;
/// Between the round edge of a field and its text, beyond what the widget leaves itself.
constexpr int fieldPadding = 5;

/// The field of a combo or spin box stands on the background of that box.
bool isInsideAnotherField(const QWidget *widget)
{
    // Only the direct parent is asked, which is where Qt puts the line edit of these boxes.
    // Without a widget the answer is no.
    return widget && (qobject_cast<const QComboBox *>(widget->parent()) || qobject_cast<const QAbstractSpinBox *>(widget->parent()));
}

// The brush of the model comes first, so that a selection lies over it. A selected row shows no
// hover.
void paintItemBackground(QPainter &painter, const QStyleOptionViewItem &option)
{
    if (option.backgroundBrush.style() != Qt::NoBrush)
        painter.fillRect(option.rect, option.backgroundBrush);
    // A row of several columns is painted cell by cell, and rounded corners would leave notches
    // between the cells. Only a cell that stands alone gets them.
    const bool stretchesOverColumns = option.viewItemPosition != QStyleOptionViewItem::OnlyOne
        && option.viewItemPosition != QStyleOptionViewItem::Invalid;
    const qreal radius = stretchesOverColumns ? 0 : ControlPainting::radius - 1;
    if (option.state & QStyle::State_Selected) {
        // The selection of a window in the background takes the colour of the inactive group.
        const auto group = option.state & QStyle::State_Active ? QPalette::Active : QPalette::Inactive;
        ControlPainting::box(painter, option.rect, radius, option.palette.color(group, QPalette::Highlight));
    } else if (option.state & QStyle::State_Enabled && option.state & QStyle::State_MouseOver) {
        ControlPainting::box(painter, option.rect, radius, Palette::selectedRowOf(0.7f)());
    }
}

void paintScrollBar(const QStyle &style, QPainter &painter, const QStyleOptionSlider &option, const QWidget *widget)
{
    // It stands beside the content and looks like a part of it.
    const auto *area = widget && widget->parentWidget() ? qobject_cast<const QAbstractScrollArea *>(widget->parentWidget()->parentWidget()) : nullptr;
    // Scroll areas put their bars into a container, hence the parent of the parent. A bar that
    // stands elsewhere takes its own background.
    const QWidget *content = area ? area->viewport() : widget;
    if (content)
        painter.fillRect(option.rect, content->palette().color(content->backgroundRole()));
    // With nothing to scroll, only the ground is painted.
    if (option.minimum == option.maximum)
        return;
    const QRectF slider = style.subControlRect(QStyle::CC_ScrollBar, &option, QStyle::SC_ScrollBarSlider, widget);
    // A press on the groove doesn't count as holding. A held slider stays dark even when the mouse
    // strays from the bar.
    const bool isHeld = option.state & QStyle::State_Sunken && option.activeSubControls & QStyle::SC_ScrollBarSlider;
    const bool isTouched = isHeld || option.state & QStyle::State_MouseOver;
    // Of the 12 pixels that pixelMetric gives a bar, 3 are left free on each side; the remaining 6
    // make round ends with a radius of 3.
    ControlPainting::box(painter, slider.adjusted(3, 3, -3, -3), 3, isTouched ? Palette::tertiaryText() : Palette::tertiaryLabel());
}

/// A scroll bar has no arrows: the groove is all of it.
QRect scrollBarPart(const QStyle &style, const QStyleOptionSlider &option, QStyle::SubControl part, const QWidget *widget)
{
    const bool isHorizontal = option.orientation == Qt::Horizontal;
    const int length = isHorizontal ? option.rect.width() : option.rect.height();
    // Reckoned in 64 bits, as the ends of the range may lie further apart than an int can tell,
    // and a page times the length may overflow as well.
    const qint64 range = qint64(option.maximum) - option.minimum;
    int slider = length;
    if (range > 0) {
        const int least = style.pixelMetric(QStyle::PM_ScrollBarSliderMin, &option, widget);
        // The slider has the share of the groove that a page has of the whole: with length 200,
        // range 300 and page 100 it is 100 * 200 / 400 = 50. Long contents would make it too small
        // to grasp, so it stops at the least size; a bar shorter than that lowers the limit, since
        // clamp needs its lower bound not above its upper.
        slider = std::clamp(int(qint64(option.pageStep) * length / (range + option.pageStep)), std::min(least, length), length);
    }
    // The start moves only over what the slider leaves free: 150 in that example, so the middle
    // value 150 puts it at 75.
    const int start = QStyle::sliderPositionFromValue(option.minimum, option.maximum, option.sliderPosition, length - slider, option.upsideDown);
    // Takes places along the bar, counted from its start, and turns them into a rectangle that is
    // mirrored for languages written from right to left.
    const auto stretch = [&](int from, int to) {
        const QRect rect = isHorizontal ? QRect(from, 0, to - from, option.rect.height()) : QRect(0, from, option.rect.width(), to - from);
        return QStyle::visualRect(option.direction, option.rect, rect.translated(option.rect.topLeft()));
    };
    switch (part) {
    case QStyle::SC_ScrollBarGroove: return option.rect;
    case QStyle::SC_ScrollBarSlider: return stretch(start, start + slider);
    case QStyle::SC_ScrollBarSubPage: return stretch(0, start);
    case QStyle::SC_ScrollBarAddPage: return stretch(start + slider, length);
    // The arrow buttons get an empty rectangle, so they can't be hit.
    default: return {};
    }
}

void paintSlider(const QStyle &style, QPainter &painter, const QStyleOptionSlider &option, const QWidget *widget)
{
    // Only the middle of this handle is used; groove and knob have sizes of their own.
    const QRectF handle = style.subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, widget);
    const bool isHorizontal = option.orientation == Qt::Horizontal;
    const QPointF middle = handle.center();
    QRectF groove = option.rect;
    // Four pixels thick, through the middle of the handle, and 2 short of each end.
    groove = isHorizontal ? QRectF(groove.left() + 2, middle.y() - 2, groove.width() - 4, 4) : QRectF(middle.x() - 2, groove.top() + 2, 4, groove.height() - 4);
    ControlPainting::box(painter, groove, 2, Palette::rule());
    QRectF filled = groove;
    // The part from the least value to the knob is filled. upsideDown means that the least value
    // is at the right or at the bottom, which is the usual case for an upright QSlider. Only the
    // edge at the knob moves.
    if (isHorizontal)
        option.upsideDown ? filled.setLeft(middle.x()) : filled.setRight(middle.x());
    else
        option.upsideDown ? filled.setTop(middle.y()) : filled.setBottom(middle.y());
    const bool isEnabled = option.state & QStyle::State_Enabled;
    ControlPainting::box(painter, filled, 2, option.palette.color(isEnabled ? QPalette::Active : QPalette::Disabled, QPalette::Highlight));
    const QRectF knob(middle - QPointF(8, 8), QSizeF(16, 16));
    ControlPainting::box(painter, knob, 8, Palette::raised(), Palette::tertiaryText());
    ControlPainting::box(painter, knob, 8, ControlPainting::touch(option));
    if (option.state & QStyle::State_HasFocus && option.state & QStyle::State_KeyboardFocusChange)
        ControlPainting::focusRing(painter, knob, 8);
}

void paintComboBox(const QStyle &style, QPainter &painter, const QStyleOptionComboBox &option, const QWidget *widget)
{
    if (option.editable) {
        if (option.frame)
            ControlPainting::field(painter, option.rect, option);
    } else {
        QStyleOptionButton button;
        // Copies just the common part, such as rectangle, state and palette, so a box that can't
        // be typed into looks and reacts like a button.
        static_cast<QStyleOption &>(button) = option;
        if (!option.frame)
            button.features = QStyleOptionButton::Flat;
        ControlPainting::button(painter, button);
    }
    // Asked of the style and not reckoned here, so the sign stands where Qt places the arrow, in
    // either direction of writing.
    const QRectF arrow = style.subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxArrow, widget);
    const QColor ink = option.state & QStyle::State_Enabled ? Palette::secondaryText() : option.palette.color(QPalette::Disabled, QPalette::Text);
    if (option.editable) {
        ControlPainting::chevron(painter, arrow, Qt::DownArrow, ink);
    } else {
        // Two small signs, 7 pixels apart, tell of a choice from a list; a box for typing has the
        // single one above.
        ControlPainting::chevron(painter, arrow.translated(0, -3.5), Qt::UpArrow, ink, 6);
        ControlPainting::chevron(painter, arrow.translated(0, 3.5), Qt::DownArrow, ink, 6);
    }
}

void paintSpinBox(const QStyle &style, QPainter &painter, const QStyleOptionSpinBox &option, const QWidget *widget)
{
    if (option.frame)
        ControlPainting::field(painter, option.rect, option);
    if (option.buttonSymbols == QAbstractSpinBox::NoButtons)
        return;
    const auto arrow = [&](QStyle::SubControl part, QAbstractSpinBox::StepEnabledFlag step, Qt::ArrowType direction) {
        // Each sign greys by itself: at the largest value the upper one is grey while the lower
        // one is not.
        const bool isEnabled = option.state & QStyle::State_Enabled && option.stepEnabled & step;
        const QRectF rect = style.subControlRect(QStyle::CC_SpinBox, &option, part, widget);
        ControlPainting::chevron(painter, rect, direction, isEnabled ? Palette::secondaryText() : Palette::rule(), 6);
    };
    arrow(QStyle::SC_SpinBoxUp, QAbstractSpinBox::StepUpEnabled, Qt::UpArrow);
    arrow(QStyle::SC_SpinBoxDown, QAbstractSpinBox::StepDownEnabled, Qt::DownArrow);
}

void paintTab(QPainter &painter, const QStyleOptionTab &option)
{
    const bool isSelected = option.state & QStyle::State_Selected;
    // The style makes tabs 28 + 6 = 34 high; 2 above and 4 below leave a shape of 28, as high as
    // other controls.
    const QRectF rect = QRectF(option.rect).adjusted(2, 2, -2, -4);
    // The chosen tab ignores the mouse, as its own ground already sets it apart.
    ControlPainting::box(painter, rect, ControlPainting::radius, isSelected ? Palette::selectedRowOf(1.6f)() : ControlPainting::touch(option));
    if (option.state & QStyle::State_HasFocus && option.state & QStyle::State_KeyboardFocusChange)
        ControlPainting::focusRing(painter, rect, ControlPainting::radius);
}

} // namespace

// Names the base style, so the platform's own one doesn't come in beneath.
ControlStyle::ControlStyle() : QProxyStyle(QStringLiteral("fusion")) {}

// A return ends the element here, even where nothing is painted: that keeps Fusion from drawing
// it. A break hands it on to Fusion, which is also the way out when an option isn't of the
// expected kind.
void ControlStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    using namespace ControlPainting;
    switch (element) {
    case PE_PanelButtonCommand:
        if (const auto *buttonOption = qstyleoption_cast<const QStyleOptionButton *>(option))
            return button(*painter, *buttonOption);
        break;
    case PE_PanelButtonTool:
        return toolButton(*painter, *option);
    case PE_IndicatorButtonDropDown: // the arrow of a tool button is part of the button
        return;
    case PE_FrameFocusRect:
        // Rows show that they are selected, and buttons draw the ring themselves.
        if (!qobject_cast<const QAbstractItemView *>(widget) && option->state & State_KeyboardFocusChange)
            focusRing(*painter, option->rect, 4);
        return;
    case PE_FrameDefaultButton:
        // Nothing more to draw: ControlPainting::button already fills default buttons with colour.
        return;
    case PE_PanelLineEdit:
        // Inside a combo or spin box nothing is painted, since that box has drawn the field, with
        // its border, beneath. A line edit without a frame gets a plain ground.
        if (const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option); frame && !isInsideAnotherField(widget)) {
            if (frame->lineWidth > 0)
                field(*painter, option->rect, *option);
            else
                painter->fillRect(option->rect, option->palette.brush(QPalette::Base));
        }
        return;
    case PE_Frame:
    case PE_FrameMenu:
    case PE_FrameTabWidget:
        return frame(*painter, option->rect);
    case PE_FrameTabBarBase:
        // QRect::bottom() is the last row inside the rectangle, so the line lies within it.
        return rule(*painter, QRectF(option->rect.left(), option->rect.bottom(), option->rect.width(), 1));
    case PE_FrameGroupBox: // below the title
        // The border starts 3 pixels below a line of text, leaving the title above it.
        return box(*painter, option->rect.adjusted(0, option->fontMetrics.height() + 3, 0, 0), radius, {}, Palette::rule());
    case PE_PanelMenu:
        painter->fillRect(option->rect, Palette::raised());
        return;
    case PE_PanelTipLabel:
        painter->fillRect(option->rect, Palette::raised());
        return frame(*painter, option->rect);
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck:
        return checkBox(*painter, *option);
    case PE_IndicatorRadioButton:
        return radioButton(*painter, *option);
    case PE_IndicatorArrowDown:
        return chevron(*painter, option->rect, Qt::DownArrow, Palette::secondaryText());
    case PE_IndicatorArrowUp:
        return chevron(*painter, option->rect, Qt::UpArrow, Palette::secondaryText());
    case PE_IndicatorArrowLeft:
        return chevron(*painter, option->rect, Qt::LeftArrow, Palette::secondaryText());
    case PE_IndicatorArrowRight:
        return chevron(*painter, option->rect, Qt::RightArrow, Palette::secondaryText());
    case PE_IndicatorBranch:
        // Rows without children get nothing, so trees show no connecting lines.
        if (option->state & State_Children)
            chevron(*painter, option->rect, option->state & State_Open ? Qt::DownArrow : Qt::RightArrow, Palette::secondaryText());
        return;
    case PE_PanelItemViewItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionViewItem *>(option))
            return paintItemBackground(*painter, *item);
        break;
    case PE_PanelItemViewRow:
        // Left empty, so that the ground of the view shows around the rounded corners of an item.
        return;
    default:
        break;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
}

void ControlStyle::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    switch (element) {
    case CE_CheckBox:
        if (const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option)) {
            // Qt would leave the ring no room, and draw it into the box, where nobody sees it on a ticked one.
            QStyleOptionButton part = *button;
            // Without the focus in their state, the parts draw no ring of their own. The one ring
            // comes last, over box and text, by the state of the untouched option.
            part.state &= ~State_HasFocus;
            // Places are asked with `button`, not with `part`: the rectangle of `part` is
            // overwritten here, and the next place would be cut out of the wrong one.
            part.rect = subElementRect(SE_CheckBoxIndicator, button, widget);
            drawPrimitive(PE_IndicatorCheckBox, &part, painter, widget);
            part.rect = subElementRect(SE_CheckBoxContents, button, widget);
            drawControl(CE_CheckBoxLabel, &part, painter, widget);
            if (button->state & State_HasFocus && button->state & State_KeyboardFocusChange)
                ControlPainting::focusRing(*painter, subElementRect(SE_CheckBoxFocusRect, button, widget), 6);
            return;
        }
        break;
    case CE_RadioButton:
        // Only a focused button needs this detour, to put this ring in place of Fusion's. The
        // others go to Fusion directly, and their circle still comes from drawPrimitive.
        if (const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option); button && option->state & State_HasFocus) {
            QStyleOptionButton plain = *button;
            plain.state &= ~State_HasFocus;
            QProxyStyle::drawControl(element, &plain, painter, widget);
            if (option->state & State_KeyboardFocusChange)
                ControlPainting::focusRing(*painter, subElementRect(SE_RadioButtonFocusRect, button, widget), 6);
            return;
        }
        break;
    case CE_PushButtonLabel:
        if (const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
            button && button->features & QStyleOptionButton::DefaultButton && option->state & State_Enabled) {
            QStyleOptionButton label = *button;
            // The text stands on the highlight colour that ControlPainting::button fills in, so it
            // needs the colour made for that. A disabled default button has no such ground and is
            // left out by the condition above.
            label.palette.setColor(QPalette::ButtonText, option->palette.color(QPalette::HighlightedText));
            if (!label.icon.isNull()) // drawn for the ground that every default button has
                label.icon = QIcon(label.icon.pixmap(label.iconSize, painter->device()->devicePixelRatio(), QIcon::Selected));
            return QProxyStyle::drawControl(element, &label, painter, widget);
        }
        break;
    case CE_MenuItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option))
            return ControlPainting::menuItem(*painter, *item);
        break;
    case CE_MenuBarItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option)) {
            // The ground is painted anew first, as the rounded box doesn't reach into the corners
            // or the 2 pixels above and below.
            painter->fillRect(option->rect, option->palette.window());
            if (option->state & (State_Selected | State_Sunken))
                ControlPainting::box(*painter, option->rect.adjusted(0, 2, 0, -2), ControlPainting::radius - 1, Palette::selectedRowOf(2)());
            drawItemText(painter, option->rect, Qt::AlignCenter | Qt::TextShowMnemonic | Qt::TextSingleLine, option->palette,
                         option->state & State_Enabled, item->text, QPalette::WindowText);
            return;
        }
        break;
    case CE_MenuBarEmptyArea:
        painter->fillRect(option->rect, option->palette.window());
        return;
    case CE_Splitter:
        painter->fillRect(option->rect, Palette::rule());
        return;
    case CE_HeaderSection:
        painter->fillRect(option->rect, option->palette.window());
        // Along the last row of pixels in the section. The text of the header is an element of its
        // own and isn't touched here.
        ControlPainting::rule(*painter, QRect(option->rect.bottomLeft(), QSize(option->rect.width(), 1)));
        return;
    case CE_TabBarTabShape:
        if (const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option))
            return paintTab(*painter, *tab);
        break;
    case CE_TabBarTabLabel:
        if (const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option); tab && option->state & State_HasFocus) {
            QStyleOptionTab plain = *tab;
            plain.state &= ~State_HasFocus; // the tab has its ring already
            return QProxyStyle::drawControl(element, &plain, painter, widget);
        }
        break;
    case CE_ProgressBarGroove:
        // The filled part below uses the same height and the same offset from the centre, and has
        // to, in order to cover the groove exactly.
        return ControlPainting::box(*painter, QRectF(option->rect.left(), option->rect.center().y() - 2, option->rect.width(), 6), 3, Palette::rule());
    case CE_ProgressBarContents:
        // A bar without a range tells of work of unknown length and is left to Fusion; this also
        // keeps the division below from dividing by zero.
        if (const auto *bar = qstyleoption_cast<const QStyleOptionProgressBar *>(option); bar && bar->maximum > bar->minimum) {
            const qreal share = qreal(bar->progress - bar->minimum) / (bar->maximum - bar->minimum);
            QRect filled = option->rect;
            // From 0 to 200, a progress of 50 is a share of 0.25 and fills 75 of 300 pixels. A
            // QProgressBar that was reset stands one below its minimum, and clamp makes that an
            // empty bar.
            filled.setWidth(int(filled.width() * std::clamp(share, 0.0, 1.0)));
            // Cut from the left, then mirrored, so that it grows from the right where writing
            // does.
            filled = visualRect(option->direction, option->rect, filled);
            return ControlPainting::box(*painter, QRectF(filled.left(), filled.center().y() - 2, filled.width(), 6), 3, Palette::accent());
        }
        break;
    default:
        break;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

void ControlStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget) const
{
    if (control == CC_ScrollBar) {
        if (const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option))
            return paintScrollBar(*this, *painter, *bar, widget);
    } else if (control == CC_Slider) {
        // Sliders with tick marks stay with Fusion, as paintSlider draws no ticks.
        if (const auto *slider = qstyleoption_cast<const QStyleOptionSlider *>(option); slider && slider->tickPosition == QSlider::NoTicks)
            return paintSlider(*this, *painter, *slider, widget);
    } else if (control == CC_ComboBox) {
        if (const auto *combo = qstyleoption_cast<const QStyleOptionComboBox *>(option))
            return paintComboBox(*this, *painter, *combo, widget);
    } else if (control == CC_SpinBox) {
        if (const auto *spin = qstyleoption_cast<const QStyleOptionSpinBox *>(option))
            return paintSpinBox(*this, *painter, *spin, widget);
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
}

/// Labels, buttons and tips name files and notes, too.
void ControlStyle::drawItemText(QPainter *painter, const QRect &rect, int flags, const QPalette &palette, bool isEnabled, const QString &text,
                                QPalette::ColorRole role) const
{
    // What Qt draws through the style passes here. Menu items write with the painter directly, so
    // ControlPainting::menuItem has to join its title itself.
    QProxyStyle::drawItemText(painter, rect, flags, palette, isEnabled, WholeSigns::joined(text), role);
}

QRect ControlStyle::subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part, const QWidget *widget) const
{
    if (control == CC_ScrollBar) {
        // Qt's hit test asks here as well, so a press reaches the part that is seen under the
        // mouse.
        if (const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option))
            return scrollBarPart(*this, *bar, part, widget);
    }
    const QRect rect = QProxyStyle::subControlRect(control, option, part, widget);
    const bool isText = (control == CC_ComboBox && part == SC_ComboBoxEditField) || (control == CC_SpinBox && part == SC_SpinBoxEditField);
    // Mirroring twice gives the same place again, so the inner call turns the rectangle to left to
    // right, the padding is taken off where the text begins, and the outer call turns it back.
    // From right to left, in a box 100 wide, a text place from 20 to 95 becomes 5 to 80, then 10
    // to 80, and ends as 20 to 90.
    return isText ? visualRect(option->direction, option->rect, visualRect(option->direction, option->rect, rect).adjusted(fieldPadding, 0, 0, 0))
                  : rect;
}

// The order of the cases matters: the layout rectangle needs nothing from Fusion, and the ring of
// a box without text has to be caught before the general one for rings.
QRect ControlStyle::subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const
{
    if (element == SE_CheckBoxLayoutItem)
        return option->rect.adjusted(ringRoom, 0, -ringRoom, 0); // boxes line up with other controls, whose rings lie within them
    const QRect rect = QProxyStyle::subElementRect(element, option, widget);
    // The ring around a box needs room, and would be lost on a ticked one.
    if (element == SE_CheckBoxIndicator)
        return rect.translated(option->direction == Qt::RightToLeft ? -ringRoom : ringRoom, 0);
    if (element == SE_TabBarTabText) // beside the middle of its icon: a tab leaves room below, and Japanese stands low in its line
        return rect.translated(0, -2);
    if (element == SE_CheckBoxContents)
        return option->direction == Qt::RightToLeft ? rect.adjusted(0, 0, -ringRoom, 0) : rect.adjusted(ringRoom, 0, 0, 0);
    if (const auto *box = qstyleoption_cast<const QStyleOptionButton *>(option); box && element == SE_CheckBoxFocusRect && box->text.isEmpty())
        return subElementRect(SE_CheckBoxIndicator, option, widget).adjusted(-ringRoom, -ringRoom, ringRoom, ringRoom);
    if (element == SE_CheckBoxFocusRect || element == SE_RadioButtonFocusRect)
        return rect.adjusted(-4, -2, 4, 2).intersected(option->rect);
    if (element == SE_LineEditContents) {
        const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
        // A field inside a combo or spin box is left out, because subControlRect has already moved
        // its text in.
        if (frame && frame->lineWidth > 0 && !isInsideAnotherField(widget))
            return rect.adjusted(fieldPadding, 0, -fieldPadding, 0);
    }
    return rect;
}

// `size` is what the content needs, `result` what Fusion makes of it. Which of the two a case
// starts from decides whether Fusion's own margins are in the sum.
QSize ControlStyle::sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &size, const QWidget *widget) const
{
    QSize result = QProxyStyle::sizeFromContents(type, option, size, widget);
    switch (type) {
    case CT_PushButton:
        // A short label that Fusion gives 50 by 24 becomes 72 by 28; from 64 on, the width grows
        // with the text.
        return {std::max(result.width() + 8, 72), std::max(result.height(), controlHeight)};
    case CT_CheckBox:
    case CT_RadioButton:
        return {result.width() + 2 * ringRoom, std::max(result.height(), 22)};
    case CT_ComboBox:
        // Its menu is as wide, and marks the chosen line.
        return {result.width() + 2 * fieldPadding + 8, controlHeight};
    case CT_LineEdit:
    case CT_SpinBox:
        // The height starts from the bare content, so Fusion's margins don't push an ordinary line
        // of text above the common height.
        return {result.width() + 2 * fieldPadding, std::max(size.height(), controlHeight)};
    case CT_ItemViewItem:
        return {result.width(), std::max(result.height(), 24)};
    case CT_MenuItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option)) {
            if (item->menuItemType == QStyleOptionMenuItem::Separator)
                return {size.width(), 9};
            // The menu of a combo box gives its own size in place of the text's.
            const QSize text = qobject_cast<const QComboBox *>(widget) ? item->fontMetrics.size(Qt::TextSingleLine, item->text) : size;
            // Three pixels above and below the text, but at least 26 in all: a text 18 high gives
            // 26, one of 22 gives 28. The width has to come from menuItemWidth, which knows how
            // menuItem divides the row.
            return {ControlPainting::menuItemWidth(*item, text.width()), std::max(text.height() + 6, 26)};
        }
        return result;
    case CT_MenuBarItem:
        return {size.width() + 16, size.height() + 10};
    case CT_TabBarTab:
        return {result.width() + 8, controlHeight + 6};
    default:
        return result;
    }
}

// Qt lays out with these numbers and the functions above paint with them, so a metric is changed
// together with the shapes that are drawn into it.
int ControlStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
    case PM_SmallIconSize:
    case PM_TreeViewIndentation:
        // Menu marks, the dash and the tick are drawn with fixed measures for this size, and don't
        // grow with it.
        return 16;
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing:
        return 8;
    case PM_SliderLength:
    case PM_SliderThickness:
    case PM_SliderControlThickness:
        return 20;
    case PM_ScrollBarExtent:
        // paintScrollBar takes 3 off each side, so a much thinner bar would leave no slider to
        // see.
        return 12;
    case PM_ScrollBarSliderMin:
        // Read back by scrollBarPart as the least length of the slider.
        return 32;
    case PM_SplitterWidth:
        return 1;
    case PM_MenuButtonIndicator: // the arrow of a button with a menu
        return 18;
    case PM_MenuPanelWidth:
        // Room for the one line that PE_FrameMenu draws round the menu.
        return 1;
    case PM_MenuHMargin:
        return 0;
    case PM_MenuVMargin:
        return 4;
    case PM_ToolTipLabelFrameWidth:
        return 5;
    case PM_TabBarTabShiftVertical:
    case PM_TabBarTabOverlap:
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical:
    case PM_ButtonDefaultIndicator:
        // Pressed buttons don't move their label and tabs neither overlap nor shift; state is told
        // by colour alone. Default buttons get no extra border, as PE_FrameDefaultButton draws
        // none.
        return 0;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int ControlStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *data) const
{
    switch (hint) {
    case SH_EtchDisabledText:
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_DitherDisabledText:
        return 0;
    case SH_ScrollBar_Transient: { // lies over the content
        // The cast gives null for other widgets and for no widget at all, and their bars then keep
        // a place of their own beside the content.
        const auto *scroller = qobject_cast<const KnobScroller *>(widget);
        return scroller && scroller->liesOverContent();
    }
    case SH_Slider_AbsoluteSetButtons: // a click on the track moves the knob there
        // This hint is answered with mouse buttons, not with yes or no.
        return Qt::LeftButton;
    case SH_Menu_Scrollable: // a hundred folders would fill the screen with columns
    case SH_ItemView_ShowDecorationSelected:
    case SH_ScrollBar_LeftClickAbsolutePosition:
        // For scroll bars, a click in the groove goes straight to that place; for item views, the
        // selection covers the icon along with the text.
        return 1;
    default:
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
}

QIcon ControlStyle::standardIcon(StandardPixmap icon, const QStyleOption *option, const QWidget *widget) const
{
    switch (icon) {
    case SP_LineEditClearButton:
        // The colours are handed over as functions, without calling them here.
        return SymbolIcon::icon(QStringLiteral("xmark.circle.fill"), Palette::tertiaryText);
    case SP_MessageBoxInformation:
    case SP_MessageBoxQuestion:
        return SymbolIcon::icon(QStringLiteral("info.circle"), Palette::accent);
    case SP_MessageBoxWarning:
        return SymbolIcon::icon(QStringLiteral("exclamationmark.triangle"), Palette::accent);
    case SP_MessageBoxCritical:
        return SymbolIcon::icon(QStringLiteral("exclamationmark.octagon"), Palette::accent);
    default:
        return QProxyStyle::standardIcon(icon, option, widget);
    }
}

void ControlStyle::polish(QWidget *widget)
{
    QProxyStyle::polish(widget);
    if (auto *view = qobject_cast<QAbstractItemView *>(widget))
        view->viewport()->setAttribute(Qt::WA_Hover);
    // Return presses the button that has the keyboard; only dialogs know more about it.
    if (auto *button = qobject_cast<QPushButton *>(widget); button && !qobject_cast<QDialog *>(button->window()))
        button->setAutoDefault(true);
}
