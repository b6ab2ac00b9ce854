/*
 * Shows a row of checkable icon buttons on a common rounded ground. A button's id in m_choices is
 * the caller's value, so a click leaves through chosen as that value. The group is exclusive, as
 * QButtonGroup is by default: checking one segment unchecks the one before. Setting a choice from
 * code sends no chosen, since idClicked follows clicks alone.
 */
#include "ui/inspector/SegmentedPicker.h"

#include "ui/theme/ControlPainting.h"
#include "ui/theme/SymbolIcon.h"

#include <QHBoxLayout>
#include <QStyleOptionToolButton>
#include <QToolButton>

namespace {

constexpr int pickerHeight = 26;
constexpr qreal radius = 6;

class Segment : public QToolButton {
protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        QStyleOptionToolButton option;
        initStyleOption(&option);
        // Two pixels of the ground stay visible around the box, and its radius of 6 - 2 = 4 keeps
        // the corners parallel to the outer ones.
        const QRectF box = QRectF(rect()).adjusted(2, 2, -2, -2);
        if (isChecked())
            ControlPainting::box(painter, box, radius - 2, Palette::raised(), Palette::rule());
        else
            ControlPainting::box(painter, box, radius - 2, ControlPainting::touch(option));
        if (hasFocus() && option.state & QStyle::State_KeyboardFocusChange)
            ControlPainting::focusRing(painter, box, radius - 2);
        // Centres the icon: in a segment of 40 x 26 the centres are (19, 12) and (7, 7), so it
        // starts at (12, 5).
        icon().paint(&painter, QRect(QPoint(), iconSize()).translated(rect().center() - QRect(QPoint(), iconSize()).center()));
    }
};

} // namespace

SegmentedPicker::SegmentedPicker(QWidget *parent) : QWidget(parent)
{
    setFixedHeight(pickerHeight);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    connect(&m_choices, &QButtonGroup::idClicked, this, &SegmentedPicker::chosen);
}

void SegmentedPicker::addChoice(int value, const QString &symbol, const QString &title)
{
    auto *segment = new Segment;
    segment->setCheckable(true);
    segment->setIcon(SymbolIcon::icon(symbol, Palette::text));
    segment->setIconSize({16, 16});
    segment->setToolTip(title);
    segment->setAccessibleName(title);
    segment->setFocusPolicy(Qt::TabFocus);
    segment->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // The value must be unique and not -1, for which the group would make up an id.
    m_choices.addButton(segment, value);
    layout()->addWidget(segment);
}

// A value without a segment leaves the choice as it was.
void SegmentedPicker::choose(int value)
{
    if (QAbstractButton *segment = m_choices.button(value))
        segment->setChecked(true);
}

void SegmentedPicker::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    ControlPainting::box(painter, rect(), radius, Palette::selectedRowOf(0.5f)());
}
