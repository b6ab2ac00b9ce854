/*
 * Builds a menu of paragraph styles, callouts and a block of format buttons from the format at the
 * selection. The ticks are set once during construction, so the menu has to be made anew for
 * another selection. Plain entries send their command straight to the text surface, whereas the
 * buttons report theirs through a signal that also says whether the menu closes first.
 * FormatButtons keeps its own state up to date while the menu stays open.
 */
#include "ui/format/FormatMenu.h"

#include "base/InterfaceText.h"
#include "core/markdown/Callout.h"
#include "ui/writing/EditorView.h"
#include "ui/commands/Commands.h"
#include "ui/format/FormatButtons.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"

#include <QMouseEvent>
#include <QWidgetAction>

FormatMenu::FormatMenu(const EditorView &editor, QWidget *parent) : QMenu(parent), m_surface(editor.textSurface())
{
    using Style = FormatState::Style;
    const FormatState state = editor.formatState();
    const struct {
        Command command;
        Style style;
        QFont font;
    } styles[] = {
        {Command::mdHeading1, {Style::Heading, 1}, Fonts::interface(24, QFont::Bold)},
        {Command::mdHeading2, {Style::Heading, 2}, Fonts::interface(20, QFont::Bold)},
        {Command::mdHeading3, {Style::Heading, 3}, Fonts::interface(17, QFont::DemiBold)},
        {Command::mdHeading4, {Style::Heading, 4}, Fonts::interface(15, QFont::DemiBold)},
        {Command::mdBodyText, {Style::Body}, Fonts::interface(13)},
        {Command::mdCodeBlock, {Style::CodeBlock}, Fonts::font(Fonts::Face::Mono, 12)},
    };
    for (const auto &entry : styles) {
        // The level counts for headings only: in a level 2 heading just the entry for level 2 is
        // ticked, while body text and code blocks are compared by kind alone.
        const bool isOn = entry.style.kind == state.style.kind && (entry.style.kind != Style::Heading || entry.style.level == state.style.level);
        add(*this, entry.command, isOn)->setFont(entry.font);
    }
    addCallouts(editor);
    addSeparator();

    auto *buttons = new FormatButtons(editor);
    // A closing command is queued, so it runs from the event loop after the menu has given up the
    // keyboard. Otherwise it runs at once, because FormatButtons reads the new format right after
    // the signal. The inner function copies the surface and the command instead of using the menu,
    // which may be deleted by the time a queued call runs. With the surface as context, the call
    // is dropped if the surface goes first.
    connect(buttons, &FormatButtons::chosen, this, [this](Command command, bool closes) {
        if (closes)
            close();
        // A menu that is still open has the keyboard: the text gets it back first.
        QMetaObject::invokeMethod(m_surface, [surface = m_surface, command] { Commands::sendTo(*surface, command); },
                                  closes ? Qt::QueuedConnection : Qt::DirectConnection);
    });
    m_buttons = new QWidgetAction(this);
    // The action takes ownership of the widget, which was made without a parent.
    m_buttons->setDefaultWidget(buttons);
    addAction(m_buttons);
}

/// An open submenu would take the clicks that are meant for the buttons.
void FormatMenu::mouseMoveEvent(QMouseEvent *event)
{
    QMenu::mouseMoveEvent(event);
    if (actionAt(event->position().toPoint()) == m_buttons)
        m_callouts->close();
}

QAction *FormatMenu::add(QMenu &menu, Command command, bool isOn)
{
    const QString title = CommandTable::title(command), keys = CommandTable::keyText(command);
    // QMenu shows what follows the tab in its column for shortcuts. The tab is left out when the
    // command has no keys.
    QAction *action = menu.addAction(keys.isEmpty() ? title : title + u'\t' + keys, m_surface,
                                     [surface = m_surface, command] { Commands::sendTo(*surface, command); });
    action->setCheckable(true);
    action->setChecked(isOn);
    return action;
}

void FormatMenu::addCallouts(const EditorView &editor)
{
    const FormatState state = editor.formatState();
    QMenu *const callouts = m_callouts = addMenu(interfaceText(u"コールアウト"));
    callouts->menuAction()->setCheckable(true);
    callouts->menuAction()->setChecked(state.callout);
    // Stays empty outside a callout and for a callout without a keyword. No kind is then ticked
    // below, though in the second case the submenu itself still is.
    const std::optional<CalloutKind> current = state.callout && state.calloutKeyword ? Callout::known(*state.calloutKeyword) : std::nullopt;
    const struct {
        CalloutKind kind;
        int category;
        Command command;
    } kinds[] = {
        {CalloutKind::Note, 1, Command::mdCalloutNote},
        {CalloutKind::Tip, 5, Command::mdCalloutTip},
        {CalloutKind::Important, 2, Command::mdCalloutImportant},
        {CalloutKind::Warning, 4, Command::mdCalloutWarning},
        {CalloutKind::Caution, 3, Command::mdCalloutCaution},
    };
    for (const auto &entry : kinds)
        add(*callouts, entry.command, current == entry.kind)
            ->setIcon(SymbolIcon::icon(CommandTable::symbol(entry.command), Palette::category(entry.category).text));
    // The general callout command is offered only while the selection is in a callout, and without
    // a tick.
    if (state.callout) {
        callouts->addSeparator();
        add(*callouts, Command::mdCallout, false);
    }
}
