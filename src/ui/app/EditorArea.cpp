#include "ui/app/EditorArea.h"

#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/app/StatusBar.h"
#include "ui/theme/Rule.h"
#include "ui/theme/ThemedLabel.h"
#include "ui/editor/EditorView.h"
#include "ui/text/TextSurface.h"

#include <QAbstractScrollArea>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>
#include <QTimer>
#include <QVBoxLayout>

namespace {

/// The line below which text scrolls away; while the text's start is seen, there is none.
class TopRule : public QWidget {
public:
    TopRule() { setFixedHeight(1); }
    void follow(QScrollBar *scroller)
    {
        if (m_scroller)
            disconnect(m_scroller, nullptr, this, nullptr);
        m_scroller = scroller;
        connect(scroller, &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter(this).fillRect(rect(), m_scroller && m_scroller->value() > 0 ? Palette::rule() : Palette::paper());
    }

private:
    QPointer<QScrollBar> m_scroller;
};

} // namespace

EditorArea::EditorArea(Workspace &workspace, QWidget *parent)
    : QStackedWidget(parent)
    , m_workspace(workspace)
    , m_note(new QWidget)
    , m_editors(new QStackedWidget)
    , m_status(new StatusBar)
    , m_message(new ThemedLabel({}, Fonts::interface(13, QFont::Medium)))
{
    auto *layout = new QVBoxLayout(m_note);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    auto *top = new TopRule;
    connect(m_editors, &QStackedWidget::currentChanged, top, [this, top] {
        if (const auto *editor = qobject_cast<QAbstractScrollArea *>(m_editors->currentWidget()))
            top->follow(editor->verticalScrollBar());
    });
    layout->addWidget(top);
    layout->addWidget(m_editors, 1);
    layout->addWidget(new Rule);
    layout->addWidget(m_status);
    addWidget(m_note);

    m_message->setAlignment(Qt::AlignCenter);
    m_message->setWordWrap(true);
    m_message->setMargin(16);
    addWidget(m_message);

    connect(&workspace.openNotes(), &OpenNotes::activeChanged, this, &EditorArea::showActiveNote);
    connect(&workspace.openNotes(), &OpenNotes::inQuestionChanged, this, &EditorArea::tellOfOtherQuestions);
    connect(m_status, &StatusBar::otherInQuestionPressed, this, [this](const QString &file) {
        m_workspace.openNotes().open(file);
        m_status->showConflict();
    });
    connect(&workspace.library(), &NoteLibrary::countsChanged, this, &EditorArea::explainEmptiness);
    connect(&workspace.library(), &NoteLibrary::loadingChanged, this, &EditorArea::explainEmptiness);
    connect(&workspace, &Workspace::rootChanged, this, &EditorArea::explainEmptiness);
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
    m_status->setSession(session);
    tellOfOtherQuestions();
    if (!session) {
        setCurrentWidget(m_message);
        return;
    }
    connect(session, &DocumentSession::editorChanged, this, &EditorArea::showActiveNote, Qt::UniqueConnection);
    showEditor(*session);
    setCurrentWidget(m_note);
}

void EditorArea::showEditor(DocumentSession &session)
{
    session.syncEditorEngine();
    auto *editor = dynamic_cast<EditorView *>(&session.editor());
    Q_ASSERT(editor);
    QAbstractScrollArea *view = editor->editorScrollView();
    if (m_editors->currentWidget() == view)
        return;
    if (m_editors->indexOf(view) < 0) {
        editor->textSurface()->setAccessibleName(interfaceText(u"本文"));
        m_editors->addWidget(view);
    }
    m_editors->setCurrentWidget(view);
    editor->scrollToTopIfFirstShown();
    QTimer::singleShot(0, view, [editor] { editor->scrollToTopIfFirstShown(); }); // it has its size then
}

void EditorArea::tellOfOtherQuestions()
{
    QStringList files = m_workspace.openNotes().inQuestion();
    if (const DocumentSession *active = m_workspace.openNotes().active())
        files.removeAll(active->file());
    m_status->setOtherInQuestion(files.value(0));
}

void EditorArea::explainEmptiness()
{
    const NoteLibrary &library = m_workspace.library();
    const bool hasNotes = library.activeCount() > 0 || library.isLoading();
    if (m_workspace.root().isEmpty())
        m_message->clear();
    else
        m_message->setText(hasNotes ? interfaceText(u"メモを選択してください") : interfaceText(u"メモがありません"));
}
