/*
 * Shows a note's length, dates, size and place. Counts come straight from the session's outline,
 * while dates and size are read from the disk in a queue and arrive later. setNote connects the
 * session's signals to update, which fills in the counts and starts the reading; tell then takes
 * the answer, if it still fits the note.
 */
#include "ui/inspector/NoteInfoPanel.h"

#include "base/Answer.h"
#include "base/FileDates.h"
#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "ui/desktop/FileManager.h"
#include "ui/inspector/FactText.h"
#include "ui/theme/Fonts.h"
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

} // namespace

NoteInfoPanel::NoteInfoPanel(QWidget *parent) : FactPanel(parent)
{
    // addGroup puts each group below the last, so the order of these calls is the order on screen.
    QVBoxLayout *counts = addGroup();
    m_characters = addRow(*counts, interfaceText(u"文字数"));
    m_words = addRow(*counts, interfaceText(u"単語数"));
    m_minutes = addRow(*counts, interfaceText(u"読む時間"));
    QVBoxLayout *dates = addGroup();
    m_created = addRow(*dates, interfaceText(u"作成日"));
    m_modified = addRow(*dates, interfaceText(u"更新日"));
    m_size = addRow(*dates, interfaceText(u"サイズ"));
    addFile();
}

void NoteInfoPanel::addFile()
{
    QVBoxLayout *group = addGroup();
    group->setSpacing(4);
    group->addWidget(new ThemedLabel(interfaceText(u"ファイル"), Fonts::interface(11)));
    group->addWidget(m_file = new FactText(Fonts::interface(12), QPalette::WindowText));
    group->addWidget(m_folder = new FactText(Fonts::interface(11), QPalette::PlaceholderText));
    QPushButton *reveal = smallButton(u"folder"_s, interfaceText(u"Finderで表示"));
    connect(reveal, &QPushButton::clicked, this, [this] {
        // The note may have been closed since the button was made.
        if (m_session)
            FileManager::show({m_session->file()});
    });
    group->addSpacing(4);
    group->addWidget(reveal, 0, Qt::AlignLeft);
}

std::optional<int> NoteInfoPanel::readingMinutes(qsizetype characters)
{
    // Rounds up to whole minutes: 500 characters give (500 + 499) / 500 = 1, and 501 give 2.
    return characters < 1 ? std::nullopt : std::optional(int((characters + charactersAMinute - 1) / charactersAMinute));
}

void NoteInfoPanel::setNote(DocumentSession *session, const QString &folder)
{
    // The outline is a sender of its own, so disconnecting the session alone would leave
    // statsChanged connected.
    if (m_session) {
        disconnect(m_session, nullptr, this, nullptr);
        disconnect(&m_session->outline(), nullptr, this, nullptr);
    }
    m_session = session;
    m_folder->tell(folder);
    m_folder->setHidden(folder.isEmpty());
    // Without a note the rows keep their old texts, and update must not run, as it dereferences
    // the session.
    if (session) {
        connect(session, &DocumentSession::lastModifiedChanged, this, &NoteInfoPanel::update);
        connect(&session->outline(), &NoteOutline::statsChanged, this, &NoteInfoPanel::update);
        update();
    }
}

// Carries the path along, so that tell can see which file the answer is about.
struct NoteInfoPanel::OnDisk {
    QString path;
    std::optional<FileDates::Dates> dates;
    qint64 size = 0;
};

void NoteInfoPanel::update()
{
    const TextStats &stats = m_session->outline().stats();
    m_characters.tell(japanese().toString(stats.characters) + interfaceText(u" 文字"));
    m_words.tell(japanese().toString(stats.words));
    const std::optional<int> minutes = readingMinutes(stats.characters);
    // An empty note has no reading time, and the empty text hides the row.
    m_minutes.tell(minutes ? interfaceText(u"約 %1 分").arg(*minutes) : QString());

    const QString file = m_session->file();
    m_file->tell(QFileInfo(file).fileName());
    static SerialQueue queue(u"NoteInfo"_s); // no panel that goes waits for a silent drive
    // Several changes in a row leave at most the latest look waiting, besides one that has already
    // begun.
    const auto start = [this](auto work) {
        m_look.cancel(); // unless it has begun
        m_look = queue.async(std::move(work));
    };
    // The path and the creation date are captured as copies, so the work doesn't reach into the
    // session, which may change or go meanwhile.
    Answer(start, [file, created = m_session->creationDate()] { return OnDisk{file, FileDates::of(file, created), QFileInfo(file).size()}; }, this, [this](const OnDisk &file) { tell(file); }).isThere();
}

void NoteInfoPanel::tell(const OnDisk &file)
{
    // A late answer may be about the note shown before, or about a path that this one no longer
    // has.
    if (!m_session || m_session->file() != file.path)
        return;
    const std::optional<FileTime> &known = m_session->known().modified;
    tellDate(m_created, file.dates ? std::optional(file.dates->created) : std::nullopt);
    // The time that the session knows goes before the one on the disk, which only fills in when
    // the session has none. With neither, the row is hidden.
    tellDate(m_modified, known || !file.dates ? known : file.dates->modified);
    m_size.tell(file.dates ? bytesText(file.size) : QString());
}
