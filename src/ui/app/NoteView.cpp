/*
 * Keeps the editors of open notes in a stack, one in front, between a thin line on top and the
 * status bar below. setSession() passes the note to the status bar, adds the editor's scroll view
 * to the stack when it is first needed and brings it to the front. The stack's currentChanged then
 * ties the line on top to the scroll bar of the view now shown.
 */
#include "ui/app/NoteView.h"

#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "ui/app/StatusBar.h"
#include "ui/writing/EditorView.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Palette.h"
#include "ui/theme/Rule.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QPainter>
#include <QScrollBar>
#include <QStackedWidget>
#include <QTimer>
#include <QVBoxLayout>

namespace {

/// The line below which text scrolls away; while the text's start is seen, there is none.
class TopRule : public QWidget {
public:
    TopRule() { setFixedHeight(1); }
    void follow(QScrollBar *scroller)
    {
        // Without this, scrolling in a view that is no longer in front would go on repainting the
        // line.
        if (m_scroller)
            disconnect(m_scroller, nullptr, this, nullptr);
        m_scroller = scroller;
        connect(scroller, &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Palette::paper());
        if (m_scroller && m_scroller->value() > 0)
            ControlPainting::rule(painter, rect());
    }

private:
    // Turns null when an editor goes and takes its scroll bar along, so the line never asks a dead
    // one.
    QPointer<QScrollBar> m_scroller;
};

} // namespace

NoteView::NoteView(QWidget *parent) : QWidget(parent), m_editors(new QStackedWidget), m_status(new StatusBar)
{
    auto *top = new TopRule;
    // Must be connected before an editor is added: the first widget put into an empty stack
    // becomes current at once.
    connect(m_editors, &QStackedWidget::currentChanged, top, [this, top] {
        if (const auto *editor = qobject_cast<QAbstractScrollArea *>(m_editors->currentWidget()))
            top->follow(editor->verticalScrollBar());
    });
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(top);
    layout->addWidget(m_editors, 1);
    layout->addWidget(new Rule);
    layout->addWidget(m_status);
}

void NoteView::setSession(DocumentSession *session)
{
    m_status->setSession(session);
    if (!session)
        return;
    auto *editor = dynamic_cast<EditorView *>(&session->editor());
    Q_ASSERT(editor);
    QAbstractScrollArea *view = editor->editorScrollView();
    if (m_editors->currentWidget() == view)
        return;
    if (m_editors->indexOf(view) < 0) {
        editor->textSurface()->setAccessibleName(interfaceText(u"本文"));
        m_editors->addWidget(view);
    }
    // Asked before the switch, because the old view loses the focus when it is hidden.
    const QWidget *const shown = m_editors->currentWidget();
    const bool isWriting = shown && shown->isAncestorOf(QApplication::focusWidget());
    m_editors->setCurrentWidget(view);
    if (isWriting) // who followed a link goes on writing there
        editor->focusEditor();
    editor->scrollToTopIfFirstShown();
    // The view is the timer's context: if it goes first, the call with the bare editor pointer is
    // dropped.
    QTimer::singleShot(0, view, [editor] { editor->scrollToTopIfFirstShown(); }); // it has its size then
}
