/*
 * Builds a page of settings from groups and rows, and ties its controls to stored settings in both
 * directions. What the user does goes from the control's signal into the setting;
 * Settings::changed then comes back through follow(), which shows the value again. addGroup() has
 * to come before rows and widgets, because they go into the layout of the latest group, which is
 * null until then. Showing a value must not count as a choice, so toggles and sliders are silenced
 * meanwhile, and choices listen to a signal that only the user sets off.
 */
#include "ui/settings/SettingsForm.h"

#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/ThemedLabel.h"

#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QHBoxLayout>
#include <QPainter>
#include <QSignalBlocker>
#include <QSlider>

#include <algorithm>
#include <cmath>

namespace {

// Fixed, so that the slider beside it keeps its place while the text changes length.
constexpr int valueWidth = 56;

/// The ground of a group.
class Group : public QWidget {
protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        ControlPainting::box(painter, rect(), 8, Palette::raised(), Palette::rule());
    }
};

} // namespace

SettingsForm::SettingsForm(QWidget *parent) : QWidget(parent), m_page(new QVBoxLayout)
{
    auto *all = new QVBoxLayout(this);
    all->setContentsMargins(padding, padding, padding, padding);
    all->addLayout(m_page);
    all->addStretch(1); // room to spare is below everything
    m_page->setSpacing(6);
}

void SettingsForm::addGroup(const QString &title)
{
    // Null before the first group, so the extra space stands only between groups.
    if (m_group)
        m_page->addSpacing(12);
    if (!title.isEmpty())
        m_page->addWidget(new ThemedLabel(title, Fonts::interface(13, QFont::DemiBold), Palette::text));
    auto *group = new Group;
    m_group = new QVBoxLayout(group);
    m_group->setContentsMargins(12, 8, 12, 8);
    m_group->setSpacing(8);
    m_page->addWidget(group);
}

void SettingsForm::addWidget(QWidget *widget) { m_group->addWidget(widget); }

void SettingsForm::addBelow(QWidget *widget)
{
    // Goes to the page and not to the current group, so a group added later would stand below it.
    m_page->addSpacing(6);
    m_page->addWidget(widget, 0, Qt::AlignRight);
}

void SettingsForm::addRow(const QString &label, QWidget *control) { addRow(label, QList{control}); }

void SettingsForm::addRow(const QString &label, const QList<QWidget *> &controls)
{
    auto *row = new QHBoxLayout;
    row->setSpacing(8);
    if (!label.isEmpty()) // else nothing is left of the row when its controls are hidden
        row->addWidget(new ThemedLabel(label, Fonts::interface(), Palette::text));
    row->addStretch();
    for (QWidget *control : controls) {
        // A name given beforehand stays. Otherwise all controls of a row share its label.
        if (control->accessibleName().isEmpty())
            control->setAccessibleName(label);
        control->installEventFilter(this);
        if (control->focusPolicy() == Qt::WheelFocus)
            control->setFocusPolicy(Qt::StrongFocus); // who scrolls past it stays where they are
        row->addWidget(control);
    }
    m_group->addLayout(row);
}

bool SettingsForm::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::Wheel)
        return QWidget::eventFilter(watched, event);
    // Both lines are needed: returning true keeps the event from the control, and ignoring it
    // makes Qt offer it to the parent, up to the scroll area.
    event->ignore();
    return true;
}

QLabel *SettingsForm::addNote(const QString &text)
{
    auto *note = new ThemedLabel(text, Fonts::interface(11));
    note->setWordWrap(true);
    m_page->addWidget(note);
    return note;
}

void SettingsForm::follow(QWidget *control, const QString &key, std::function<void()> show)
{
    // Once at the start, since the signal only tells of later changes. The control is the
    // connection's context, so `show` is no longer called once the control is gone.
    show();
    connect(&Settings::shared(), &Settings::changed, control, [key, show = std::move(show)](const QString &changed) {
        if (changed == key)
            show();
    });
}

void SettingsForm::addToggle(const QString &label, const Setting<bool> &setting)
{
    auto *box = new QCheckBox;
    // The setting is held by reference and has to outlive the box.
    connect(box, &QCheckBox::toggled, box, [&setting](bool on) { setting.set(on); });
    follow(box, setting.key, [box, &setting] {
        // Otherwise setChecked() would emit toggled and store what was only being shown.
        const QSignalBlocker silence(box);
        box->setChecked(setting.value());
    });
    addRow(label, box);
}

void SettingsForm::addChoice(const QString &label, const QString &key, const QStringList &titles, const std::function<int()> &current,
                             const std::function<void(int)> &choose)
{
    auto *box = new QComboBox;
    box->addItems(titles);
    // activated, unlike currentIndexChanged, stays quiet when setCurrentIndex() is called, so
    // showing a value needs no blocker.
    connect(box, &QComboBox::activated, box, choose);
    follow(box, key, [box, current] { box->setCurrentIndex(current()); });
    addRow(label, box);
}

void SettingsForm::addSlider(const QString &label, const Setting<double> &setting, double least, double most, double step,
                             const std::function<QString(double)> &text)
{
    auto *slider = new QSlider(Qt::Horizontal);
    // The slider counts steps, as it knows whole numbers only: 520 to 1100 by 20 becomes 0 to 29.
    // Rounding matters because a quotient like 0.8 / 0.05 may fall just short of 16.
    slider->setRange(0, int(std::lround((most - least) / step)));
    slider->setFixedWidth(180);
    auto *value = new ThemedLabel({}, Fonts::interface(), Palette::text);
    value->setFixedWidth(valueWidth);
    value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    // The way back from steps: position 3 from 1.4 by 0.05 stores 1.55.
    connect(slider, &QSlider::valueChanged, slider, [&setting, least, step](int position) { setting.set(least + position * step); });
    follow(slider, setting.key, [=, &setting] {
        // Without this, a value that was clamped or rounded for showing would be stored. With a
        // range of 12 to 32, a stored 40 shows as 32 and stays 40 until the user moves the slider.
        const QSignalBlocker silence(slider);
        const double shown = std::clamp(setting.value(), least, most); // anything may stand in the file
        slider->setValue(int(std::lround((shown - least) / step)));
        value->setText(text(shown));
        slider->setAccessibleDescription(value->text());
    });
    addRow(label, {slider, value});
}
