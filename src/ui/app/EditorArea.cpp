/*
 * Shows either the active note or a centred message in one stack. Signals of the open notes, the
 * library, the workspace and the settings lead to three methods that each work out their part anew
 * from the current state, so none depends on which signal came before. The constructor runs them
 * once to fill the first view.
 */
#include "ui/app/EditorArea.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/app/NoteView.h"
#include "ui/app/StatusBar.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/ThemedLabel.h"

#include <QPainter>

#include <algorithm>

EditorArea::EditorArea(Workspace &workspace, QWidget *parent)
    : QStackedWidget(parent)
    , m_workspace(workspace)
    , m_note(new NoteView)
    , m_message(new ThemedLabel({}, Fonts::interface(13, QFont::Medium)))
{
    addWidget(m_note);

    m_message->setAlignment(Qt::AlignCenter);
    m_message->setWordWrap(true);
    m_message->setMargin(16);
    addWidget(m_message);

    connect(&workspace.openNotes(), &OpenNotes::activeChanged, this, &EditorArea::showActiveNote);
    connect(&workspace.openNotes(), &OpenNotes::unsavedProblemsChanged, this, &EditorArea::tellOfOtherUnsaved);
    // The note is opened before its conflict is shown, since the one status bar serves whichever
    // note is open.
    connect(&m_note->status(), &StatusBar::otherUnsavedPressed, this, [this](const QString &file) {
        m_workspace.openNotes().open(file);
        m_note->status().showConflict();
    });
    connect(&workspace.library(), &NoteLibrary::countsChanged, this, &EditorArea::explainEmptiness);
    connect(&workspace.library(), &NoteLibrary::loadingChanged, this, &EditorArea::explainEmptiness);
    connect(&workspace, &Workspace::rootChanged, this, &EditorArea::explainEmptiness);
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::columnLayout.key)
            explainEmptiness();
    });
    explainEmptiness();
    showActiveNote();
}

void EditorArea::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), Palette::paper());
}

void EditorArea::showActiveNote()
{
    DocumentSession *session = m_workspace.openNotes().active();
    m_note->setSession(session);
    // The warning leaves out the active note, so it can change with every switch.
    tellOfOtherUnsaved();
    setCurrentWidget(session ? static_cast<QWidget *>(m_note) : m_message);
}

void EditorArea::tellOfOtherUnsaved()
{
    const OpenNotes &open = m_workspace.openNotes();
    QList<DocumentSession *> notes = open.withUnsavedProblem();
    // With A unsaved, B in conflict and C held up, the order is B, A, C and the bar names B, or A
    // while B is open. A note may stand here twice, hence removeAll. An empty list gives null.
    std::ranges::stable_partition(notes, [](const DocumentSession *note) { return note->conflict().has_value(); }); // these wait for somebody
    std::ranges::copy_if(open.all(), std::back_inserter(notes), &DocumentSession::isHeldUp); // and these perhaps only for a moment
    notes.removeAll(open.active());
    m_note->status().setOtherUnsaved(notes.value(0));
}

void EditorArea::explainEmptiness()
{
    const NoteLibrary &library = m_workspace.library();
    // A library that is still loading counts as having notes, or an unfinished count of 0 would
    // pass for an empty folder.
    const bool hasNotes = library.activeCount() > 0 || library.isLoading();
    const bool hasList = AppSettings::columnLayout.value() != ShownColumns::EditorOnly; // which tells of an empty folder
    const QString text = hasNotes ? interfaceText(u"メモを選択してください") : hasList ? QString() : interfaceText(u"メモがありません");
    m_message->setText(m_workspace.root().isEmpty() ? QString() : text);
}
