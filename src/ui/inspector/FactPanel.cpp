/*
 * Lays out facts in a scrolling column of groups, with a rule between neighbours, where a row is a
 * label and a right-aligned value. A subclass calls addGroup, hands the result to addRow and keeps
 * the returned Row, which it fills later by tell or tellDate. What tellDate shows is also
 * remembered in a hash, from which a timer rewrites the date texts once a minute.
 */
#include "ui/inspector/FactPanel.h"

#include "base/DateText.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/Rule.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/ThemedLabel.h"

#include <QLocale>
#include <QPushButton>
#include <QVBoxLayout>

FactPanel::FactPanel(QWidget *parent) : QScrollArea(parent)
{
    auto *content = new QWidget;
    auto *panel = new QVBoxLayout(content);
    panel->setContentsMargins(12, 8, 12, 16);
    panel->setSpacing(16);
    m_groups = new QVBoxLayout;
    m_groups->setSpacing(16);
    panel->addLayout(m_groups);
    panel->addStretch();

    setWidget(content);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus); // its buttons show that they have the keyboard
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    content->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
    KnobScroller::install(this);

    // "Today" doesn't stay true, and the time zone may change.
    m_clock.start(std::chrono::minutes(1));
    connect(&m_clock, &QTimer::timeout, this, [this] {
        for (auto date = m_dates.cbegin(); date != m_dates.cend(); ++date)
            date.key()->setText(DateText::withTime(date->toLocalTime()));
    });
}

QVBoxLayout *FactPanel::addGroup()
{
    // The first group gets no rule, so three groups have two.
    if (m_groups->count()) {
        m_rules.append(new Rule);
        m_groups->addWidget(m_rules.last());
    }
    auto *group = new QVBoxLayout;
    group->setSpacing(8);
    m_groups->addLayout(group);
    return group;
}

void FactPanel::Row::tell(const QString &text) const
{
    value->setText(text);
    line->setHidden(text.isEmpty());
}

void FactPanel::tellDate(const Row &row, const std::optional<FileTime> &date)
{
    // Kept in UTC and turned into local time at each tick, so a new time zone shows. A row that
    // loses its date must leave the hash, or the next tick would write the old text back into its
    // hidden line.
    if (date)
        m_dates[row.value] = date->dateTime().toUTC();
    else
        m_dates.remove(row.value);
    row.tell(date ? DateText::withTime(date->dateTime()) : QString());
}

FactPanel::Row FactPanel::addRow(QVBoxLayout &group, const QString &label)
{
    auto *line = new QWidget;
    auto *layout = new QHBoxLayout(line);
    layout->setContentsMargins({});
    layout->setSpacing(8);
    auto *value = new ThemedLabel({}, Fonts::interface(12), Palette::text);
    value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    layout->addWidget(new ThemedLabel(label, Fonts::interface(12)));
    // The stretch gives the value all spare width, which puts its text at the right edge.
    layout->addWidget(value, 1);
    group.addWidget(line);
    return {line, value};
}

QPushButton *FactPanel::smallButton(const QString &symbol, const QString &title)
{
    auto *button = new QPushButton(SymbolIcon::icon(symbol), title);
    button->setFont(Fonts::interface(12));
    return button;
}

QString FactPanel::bytesText(qint64 bytes)
{
    // SI units count in thousands, with one decimal: 1,500,000 bytes read as 1.5 MB.
    static const QLocale japanese(QLocale::Japanese);
    return japanese.formattedDataSize(bytes, 1, QLocale::DataSizeSIFormat);
}
