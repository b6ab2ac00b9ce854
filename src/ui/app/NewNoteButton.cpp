/*
 * A tool button in two halves: the pencil makes a note, and the arrow opens a menu of templates
 * that is filled at each opening. Where the list shows the templates themselves, the menu is taken
 * away and the whole button is the pencil. The painting, the tooltip and the lit half all go by
 * the rectangle from arrow(), which is empty without a menu.
 */
#include "ui/app/NewNoteButton.h"

#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"
#include "ui/commands/CommandTable.h"
#include "ui/navigation/TemplateMenu.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/SymbolIcon.h"

#include <QHelpEvent>
#include <QMenu>
#include <QStyle>
#include <QStyleOptionToolButton>
#include <QToolTip>

using namespace Qt::StringLiterals;

NewNoteButton::NewNoteButton(Workspace &workspace, QWidget *parent)
    : HeaderButton(parent), m_workspace(workspace), m_templates(new QMenu(this))
{
    setIcon(SymbolIcon::icon(u"square.and.pencil"_s));
    // Brings the hover events that event() needs to repaint.
    setAttribute(Qt::WA_Hover);
    setAccessibleName(CommandTable::title(Command::newNote));
    connect(this, &QToolButton::clicked, &workspace, qOverload<>(&Workspace::newNote));
    connect(m_templates, &QMenu::aboutToShow, this, [this] {
        m_templates->clear();
        m_templates->addAction(interfaceText(u"テンプレートから新規メモ"))->setEnabled(false); // a heading
        TemplateMenu::fill(*m_templates, m_workspace);
    });
    connect(&workspace.list(), &NoteList::placeChanged, this, &NewNoteButton::update);
    connect(&workspace, &Workspace::rootChanged, this, &NewNoteButton::update);
    update();
}

bool NewNoteButton::isInTemplates() const
{
    // There may be no place at all, which counts as not being among the templates.
    const std::optional<SidebarItem> &place = m_workspace.list().place();
    return place && place->kind == SidebarItem::Kind::Templates;
}

// Hides QWidget::update(): within this class the plain name sets state and menu, and a repaint
// needs the qualified call.
void NewNoteButton::update()
{
    setEnabled(!m_workspace.root().isEmpty());
    setMenu(isInTemplates() ? nullptr : m_templates);
    setPopupMode(isInTemplates() ? DelayedPopup : MenuButtonPopup);
}

QRect NewNoteButton::arrow() const
{
    QStyleOptionToolButton option;
    initStyleOption(&option);
    return menu() ? style()->subControlRect(QStyle::CC_ToolButton, &option, QStyle::SC_ToolButtonMenu, this) : QRect();
}

/// Only the half that a click would press is lit.
void NewNoteButton::paintEvent(QPaintEvent *)
{
    QStyleOptionToolButton option;
    initStyleOption(&option);
    // Without a menu the arrow has no width and the pencil gets everything. A button 44 wide with
    // an arrow of 16 leaves it 28.
    const QRect arrow = this->arrow(), pencil = rect().adjusted(0, 0, -arrow.width(), 0);
    const QPoint pointer = mapFromGlobal(QCursor::pos());
    // The arrow stays lit while its menu is open, wherever the pointer is.
    const bool isOverArrow = arrow.contains(pointer) || m_templates->isVisible();
    if (!rect().contains(pointer)) // nobody tells a button that its arrow went away below the pointer
        option.state &= ~QStyle::State_MouseOver;
    option.rect = isOverArrow ? arrow : pencil;
    QPainter painter(this);
    ControlPainting::toolButton(painter, option);
    icon().paint(&painter, QStyle::alignedRect(layoutDirection(), Qt::AlignCenter, iconSize(), pencil), Qt::AlignCenter,
                 isEnabled() ? QIcon::Normal : QIcon::Disabled);
    if (menu())
        ControlPainting::chevron(painter, arrow, Qt::DownArrow, isEnabled() ? Palette::secondaryText() : Palette::rule());
}

/// Each of its two halves says what it does.
bool NewNoteButton::event(QEvent *event)
{
    // The pointer can pass from one half to the other without leaving the button, so each move
    // repaints.
    if (event->type() == QEvent::HoverMove)
        QWidget::update();
    if (event->type() != QEvent::ToolTip)
        return QToolButton::event(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    QString text = CommandTable::help(Command::newNote, isInTemplates() ? interfaceText(u"新規テンプレート") : QString());
    if (arrow().contains(help->pos()))
        text = interfaceText(u"テンプレートから新規メモ");
    QToolTip::showText(help->globalPos(), text, this);
    return true;
}
