#include "ui/format/FormatMenu.h"

#include "base/InterfaceText.h"
#include "core/markdown/Callout.h"
#include "ui/writing/EditorView.h"
#include "ui/format/FormatButtons.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"

#include <QWidgetAction>

using namespace Qt::StringLiterals;

FormatMenu::FormatMenu(const EditorView &editor, QWidget *parent) : QMenu(parent), m_surface(editor.textSurface())
{
    using Style = FormatState::Style;
    const FormatState state = editor.formatState();
    const struct {
        QString title;
        Style style;
        QFont font;
        QString command;
    } styles[] = {
        {interfaceText(u"見出し1"), {Style::Heading, 1}, Fonts::interface(24, QFont::Bold), u"mdHeading1"_s},
        {interfaceText(u"見出し2"), {Style::Heading, 2}, Fonts::interface(20, QFont::Bold), u"mdHeading2"_s},
        {interfaceText(u"見出し3"), {Style::Heading, 3}, Fonts::interface(17, QFont::DemiBold), u"mdHeading3"_s},
        {interfaceText(u"見出し4"), {Style::Heading, 4}, Fonts::interface(15, QFont::DemiBold), u"mdHeading4"_s},
        {interfaceText(u"本文"), {Style::Body}, Fonts::interface(13), u"mdBodyText"_s},
        {interfaceText(u"コードブロック"), {Style::CodeBlock}, Fonts::font(Fonts::Face::Mono, 12), u"mdCodeBlock"_s},
    };
    for (const auto &entry : styles) {
        const bool isOn = entry.style.kind == state.style.kind && (entry.style.kind != Style::Heading || entry.style.level == state.style.level);
        add(*this, entry.command, entry.title, isOn)->setFont(entry.font);
    }
    addCallouts(editor);
    addSeparator();

    auto *buttons = new FormatButtons(editor);
    connect(buttons, &FormatButtons::chosen, this, [this](const QString &command, bool closes) {
        if (closes)
            close();
        // A menu that is still open has the keyboard: the text gets it back first.
        QMetaObject::invokeMethod(m_surface, [surface = m_surface, command] { FormatItem::send(command, *surface); },
                                  closes ? Qt::QueuedConnection : Qt::DirectConnection);
    });
    auto *place = new QWidgetAction(this);
    place->setDefaultWidget(buttons);
    addAction(place);
}

QAction *FormatMenu::add(QMenu &menu, const QString &command, const QString &title, bool isOn)
{
    const QString keys = CommandKeys::text(command);
    QAction *action = menu.addAction(keys.isEmpty() ? title : title + u'\t' + keys, m_surface,
                                     [surface = m_surface, command] { FormatItem::send(command, *surface); });
    action->setCheckable(true);
    action->setChecked(isOn);
    return action;
}

void FormatMenu::addCallouts(const EditorView &editor)
{
    const FormatState state = editor.formatState();
    QMenu *callouts = addMenu(interfaceText(u"コールアウト"));
    callouts->menuAction()->setCheckable(true);
    callouts->menuAction()->setChecked(state.callout);
    const std::optional<CalloutKind> current = state.callout && state.calloutKeyword ? Callout::known(*state.calloutKeyword) : std::nullopt;
    const struct {
        CalloutKind kind;
        QString title;
        int category;
        QString symbol, command;
    } kinds[] = {
        {CalloutKind::Note, interfaceText(u"補足"), 1, u"info.circle"_s, u"mdCalloutNote"_s},
        {CalloutKind::Tip, interfaceText(u"ヒント"), 5, u"lightbulb"_s, u"mdCalloutTip"_s},
        {CalloutKind::Important, interfaceText(u"重要"), 2, u"exclamationmark.bubble"_s, u"mdCalloutImportant"_s},
        {CalloutKind::Warning, interfaceText(u"警告"), 4, u"exclamationmark.triangle"_s, u"mdCalloutWarning"_s},
        {CalloutKind::Caution, interfaceText(u"注意"), 3, u"exclamationmark.octagon"_s, u"mdCalloutCaution"_s},
    };
    for (const auto &entry : kinds)
        add(*callouts, entry.command, entry.title, current == entry.kind)->setIcon(SymbolIcon::icon(entry.symbol, Palette::category(entry.category).text));
    if (state.callout) {
        callouts->addSeparator();
        add(*callouts, u"mdCallout"_s, interfaceText(u"コールアウトを解除"), false);
    }
}
