#include "ui/inspector/NoteInfoPanel.h"

#include "base/DateText.h"
#include "base/FileDates.h"
#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "ui/commands/FileManager.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/Rule.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/ThemedLabel.h"

#include <QFileInfo>
#include <QLocale>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int charactersAMinute = 500;

const QLocale &japanese()
{
    static const QLocale locale(QLocale::Japanese);
    return locale;
}

QVBoxLayout *addGroup(QVBoxLayout &panel)
{
    if (panel.count())
        panel.addWidget(new Rule);
    auto *group = new QVBoxLayout;
    group->setSpacing(8);
    panel.addLayout(group);
    return group;
}

QLabel *selectableText(const QFont &font, QPalette::ColorRole colour)
{
    auto *label = new QLabel;
    label->setFont(font);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setForegroundRole(colour);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    return label;
}

} // namespace

void NoteInfoPanel::Row::tell(const QString &text) const
{
    value->setText(text);
    line->setHidden(text.isEmpty());
}

NoteInfoPanel::Row NoteInfoPanel::addRow(QVBoxLayout &group, const QString &label)
{
    auto *line = new QWidget;
    auto *layout = new QHBoxLayout(line);
    layout->setContentsMargins({});
    layout->setSpacing(8);
    auto *value = new ThemedLabel({}, Fonts::interface(12), Palette::text);
    value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    layout->addWidget(new ThemedLabel(label, Fonts::interface(12)));
    layout->addWidget(value, 1);
    group.addWidget(line);
    return {line, value};
}

NoteInfoPanel::NoteInfoPanel(QWidget *parent) : QScrollArea(parent)
{
    auto *content = new QWidget;
    auto *panel = new QVBoxLayout(content);
    panel->setContentsMargins(12, 8, 12, 16);
    panel->setSpacing(16);
    QVBoxLayout *counts = addGroup(*panel);
    m_characters = addRow(*counts, interfaceText(u"文字数"));
    m_words = addRow(*counts, interfaceText(u"単語数"));
    m_minutes = addRow(*counts, interfaceText(u"読む時間"));
    QVBoxLayout *dates = addGroup(*panel);
    m_created = addRow(*dates, interfaceText(u"作成日"));
    m_modified = addRow(*dates, interfaceText(u"更新日"));
    m_size = addRow(*dates, interfaceText(u"サイズ"));
    addFile(*addGroup(*panel));
    panel->addStretch();

    setWidget(content);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    content->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
    KnobScroller::install(this);
}

void NoteInfoPanel::addFile(QVBoxLayout &group)
{
    group.setSpacing(4);
    group.addWidget(new ThemedLabel(interfaceText(u"ファイル"), Fonts::interface(11)));
    m_file = selectableText(Fonts::interface(12), QPalette::WindowText);
    m_folder = selectableText(Fonts::interface(11), QPalette::PlaceholderText);
    group.addWidget(m_file);
    group.addWidget(m_folder);
    auto *reveal = new QPushButton(SymbolIcon::icon(u"folder"_s), interfaceText(u"Finderで表示"));
    reveal->setFont(Fonts::interface(12));
    connect(reveal, &QPushButton::clicked, this, [this] {
        if (m_session)
            FileManager::show({m_session->file()});
    });
    group.addSpacing(4);
    group.addWidget(reveal, 0, Qt::AlignLeft);
}

std::optional<int> NoteInfoPanel::readingMinutes(qsizetype characters)
{
    return characters < 1 ? std::nullopt : std::optional(int((characters + charactersAMinute - 1) / charactersAMinute));
}

void NoteInfoPanel::setNote(DocumentSession *session, const QString &folder)
{
    if (m_session) {
        disconnect(m_session, nullptr, this, nullptr);
        disconnect(&m_session->outline(), nullptr, this, nullptr);
    }
    m_session = session;
    m_folder->setText(folder);
    m_folder->setHidden(folder.isEmpty());
    if (session) {
        connect(session, &DocumentSession::lastModifiedChanged, this, &NoteInfoPanel::update);
        connect(&session->outline(), &NoteOutline::statsChanged, this, &NoteInfoPanel::update);
        update();
    }
}

void NoteInfoPanel::update()
{
    const TextStats &stats = m_session->outline().stats();
    m_characters.tell(japanese().toString(stats.characters) + interfaceText(u" 文字"));
    m_words.tell(japanese().toString(stats.words));
    const std::optional<int> minutes = readingMinutes(stats.characters);
    m_minutes.tell(minutes ? interfaceText(u"約 %1 分").arg(*minutes) : QString());

    const QString file = m_session->file();
    const std::optional<FileDates::Dates> dates = FileDates::of(file);
    const std::optional<FileTime> modified = m_session->lastModified() ? m_session->lastModified() : dates ? std::optional(dates->modified) : std::nullopt;
    m_created.tell(dates ? DateText::withTime(dates->created.dateTime()) : QString());
    m_modified.tell(modified ? DateText::withTime(modified->dateTime()) : QString());
    m_size.tell(dates ? japanese().formattedDataSize(QFileInfo(file).size(), 1, QLocale::DataSizeSIFormat) : QString());
    m_file->setText(QFileInfo(file).fileName());
}
