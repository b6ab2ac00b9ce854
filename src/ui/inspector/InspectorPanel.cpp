/*
 * Switches between outline, backlinks and facts for one note at a time. The mode comes from a
 * stored setting and the note from showSession; a change of either ends in showMode, which feeds
 * the visible panel, takes the note away from the hidden ones and picks the page. With no note, a
 * message takes the panels' place.
 */
#include "ui/inspector/InspectorPanel.h"

#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "base/AppSettings.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/inspector/BacklinkList.h"
#include "ui/inspector/NoteInfoPanel.h"
#include "ui/inspector/OutlineList.h"
#include "ui/inspector/SegmentedPicker.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/ThemedLabel.h"

#include <QFileInfo>
#include <QStackedWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

struct Look {
    QString symbol, withoutNote;
};

Look lookOf(InspectorMode mode)
{
    // Info leaves the switch and gets the last return, so the function ends with a value whatever
    // the mode.
    switch (mode) {
    case InspectorMode::Outline: return {u"list.bullet.indent"_s, interfaceText(u"目次はありません")};
    case InspectorMode::Backlinks: return {u"link"_s, interfaceText(u"バックリンクはありません")};
    case InspectorMode::Info: break;
    }
    return {u"info.circle"_s, interfaceText(u"メモが開かれていません")};
}

} // namespace

InspectorPanel::InspectorPanel(Workspace *workspace, const Setting<Mode> &mode, QWidget *parent)
    : QWidget(parent)
    , m_workspace(workspace)
    , m_storedMode(mode)
    , m_picker(new SegmentedPicker)
    , m_panels(new QStackedWidget)
    , m_outline(new OutlineList)
    , m_info(new NoteInfoPanel)
    , m_message(new ThemedLabel({}, Fonts::interface(13, QFont::Medium)))
{
    m_picker->setAccessibleName(interfaceText(u"表示"));
    m_message->setAlignment(Qt::AlignCenter);
    m_message->setWordWrap(true);
    m_message->setMargin(16);
    for (QWidget *panel : std::initializer_list<QWidget *>{m_outline, m_info, m_message})
        m_panels->addWidget(panel);

    auto *top = new QVBoxLayout;
    top->setContentsMargins(12, 12, 12, 8);
    top->addWidget(m_picker);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(top);
    layout->addWidget(m_panels, 1);

    addMode(Mode::Outline);
    if (workspace)
        addMode(Mode::Backlinks);
    addMode(Mode::Info);
    readMode();
    // A click only stores the mode. The panel itself changes when Settings reports the key, so a
    // change made elsewhere takes the same way.
    connect(m_picker, &SegmentedPicker::chosen, this, [this](int mode) { m_storedMode.set(Mode(mode)); });
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key != m_storedMode.key)
            return;
        readMode();
        showMode();
    });
}

InspectorPanel::InspectorPanel(Workspace &workspace, QWidget *parent) : InspectorPanel(&workspace, AppSettings::inspectorMode, parent)
{
    // Called once by hand as well, because activeChanged tells nothing about the note that is
    // already open.
    const auto follow = [this, &notes = workspace.openNotes()] { showSession(notes.active()); };
    connect(&workspace.openNotes(), &OpenNotes::activeChanged, this, follow);
    follow();
}

InspectorPanel::InspectorPanel(DocumentSession &file, QWidget *parent) : InspectorPanel(nullptr, AppSettings::fileWindowInspectorMode, parent)
{
    showSession(&file);
}

void InspectorPanel::addMode(Mode mode) { m_picker->addChoice(int(mode), lookOf(mode).symbol, Choices::label(mode)); }

void InspectorPanel::readMode()
{
    const Mode stored = m_storedMode.value();
    // The setting may name backlinks although there is no workspace to search. The fallback isn't
    // stored, and showMode relies on it when it dereferences m_workspace.
    m_mode = stored == Mode::Backlinks && !m_workspace ? Mode::Outline : stored;
    m_picker->choose(int(m_mode));
}

void InspectorPanel::showSession(DocumentSession *session)
{
    // Without this, a note shown earlier would go on calling showMode when its file changes.
    if (m_session)
        disconnect(m_session, nullptr, this, nullptr);
    m_session = session;
    if (session)
        connect(session, &DocumentSession::fileChanged, this, &InspectorPanel::showMode);
    showMode();
}

void InspectorPanel::showMode()
{
    m_message->setText(lookOf(m_mode).withoutNote);
    // What nobody sees costs a typed letter nothing.
    m_outline->setSession(m_mode == Mode::Outline ? m_session.data() : nullptr);
    m_info->setNote(m_mode == Mode::Info ? m_session.data() : nullptr, folder());
    // Made only with a note to show, and kept while the mode stays, even when the note changes or
    // closes.
    if (m_mode == Mode::Backlinks && m_session && !m_backlinks) {
        m_backlinks = new BacklinkList(*m_workspace);
        m_panels->addWidget(m_backlinks);
    } else if (m_mode != Mode::Backlinks && m_backlinks) {
        // The pointer is cleared along with the deletion, so that the next look makes a new list.
        // Deleting the widget also takes it out of the stack.
        delete std::exchange(m_backlinks, nullptr);
    }
    // The message comes first: in backlinks mode without a note, m_backlinks may still be null.
    // With a note, the step above has made it.
    if (!m_session)
        m_panels->setCurrentWidget(m_message);
    else if (m_mode == Mode::Backlinks)
        m_panels->setCurrentWidget(m_backlinks);
    else
        m_panels->setCurrentWidget(m_mode == Mode::Info ? static_cast<QWidget *>(m_info) : m_outline);
}

/// Below the workspace, for its notes; empty at the top.
QString InspectorPanel::folder() const
{
    if (!m_session)
        return {};
    if (!m_workspace)
        return FileNames::display(QFileInfo(m_session->file()).absolutePath());
    // The slash keeps a neighbour with a longer name out: with the root /notes, the folder
    // /notes/work gives "work", while /notes2 doesn't match. A note at the top has the folder
    // /notes, which lacks the slash and so gives the empty text.
    const QString folder = QFileInfo(m_session->file()).path(), root = m_workspace->root() + u'/';
    return folder.startsWith(root) ? folder.sliced(root.size()) : QString();
}

void InspectorPanel::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), Palette::paper());
}
