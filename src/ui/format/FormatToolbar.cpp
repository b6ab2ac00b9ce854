/*
 * Sends format and insert commands to the editor of the current session, which is looked up anew
 * for each click instead of being kept. Setting a session only stores it and refreshes which
 * buttons are enabled. The format menu is built when its button is pressed, so it shows the format
 * of that moment.
 */
#include "ui/format/FormatToolbar.h"

#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "ui/commands/Commands.h"
#include "ui/writing/EditorView.h"
#include "ui/format/FormatMenu.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/HeaderButton.h"

#include <QHBoxLayout>
#include <QToolButton>

using namespace Qt::StringLiterals;

FormatToolbar::FormatToolbar(QWidget *parent)
    : QWidget(parent)
    , m_menu(headerButton(u"textformat.size"_s, interfaceText(u"書式"), interfaceText(u"書式（スタイル・文字の飾り・リスト・引用・区切り線・リンク）")))
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(4);
    layout->addWidget(m_menu);
    connect(m_menu, &QToolButton::clicked, this, &FormatToolbar::showMenu);
    const std::pair<Command, QString> commands[] = {
        {Command::mdTaskList, {}}, {Command::mdInsertTable, interfaceText(u"表")}, {Command::mdAttachFile, interfaceText(u"添付")}};
    for (const auto &[command, text] : commands) {
        QToolButton *button = headerButton(command, text);
        // The lookup happens on the click, so the command reaches the session set last, and
        // nothing happens without an editor.
        connect(button, &QToolButton::clicked, this, [this, command = command] {
            if (const EditorView *editor = this->editor())
                Commands::sendTo(*editor->textSurface(), command);
        });
        m_commands.append({command, button});
        layout->addWidget(button);
    }
    update();
}

void FormatToolbar::setSession(DocumentSession *session)
{
    m_session = session;
    update();
}

// Null without a session, after the session was destroyed (the QPointer clears itself), and when
// its editor is not an EditorView.
EditorView *FormatToolbar::editor() const { return m_session ? dynamic_cast<EditorView *>(&m_session->editor()) : nullptr; }

// Hides QWidget::update(): a call by this name in the class sets the enabled states and requests
// no repaint by itself.
void FormatToolbar::update()
{
    const EditorView *editor = this->editor();
    m_menu->setEnabled(editor);
    for (const auto &[command, button] : std::as_const(m_commands))
        button->setEnabled(editor && Commands::isTaken(command, editor->textSurface()));
}

void FormatToolbar::showMenu()
{
    const EditorView *editor = this->editor();
    if (!editor)
        return;
    // Each press makes a new menu, which deletes itself on closing.
    auto *menu = new FormatMenu(*editor, m_menu);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    m_menu->setDown(true);
    // popup() returns at once, so the button can only be released by this signal; it would
    // otherwise stay pressed.
    connect(menu, &QMenu::aboutToHide, m_menu, [this] { m_menu->setDown(false); });
    menu->popup(m_menu->mapToGlobal(QPoint(0, m_menu->height() + 6)));
}
