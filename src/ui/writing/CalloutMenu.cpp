/*
 * Turns a plain single click on a callout's icon into a menu that changes its kind or dissolves
 * it. clickAction() only gives back what to do, and show() looks for the icon again when that
 * runs. The menu's actions hold copies of the callout and its marker text, and act only while that
 * text still stands at the same place.
 */
#include "ui/writing/CalloutMenu.h"

#include "base/InterfaceText.h"
#include "core/markdown/Callouts.h"
#include "ui/writing/EditorStyle.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/SymbolIcon.h"

#include <QMenu>

using namespace Qt::StringLiterals;

std::function<void()> CalloutMenu::clickAction(const Click &click)
{
    constexpr Qt::KeyboardModifiers any = Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
    if (click.count != 1 || (click.modifiers & any) || !m_host.calloutIconAt(click.point))
        return {};
    return [this, point = click.point] { show(point); };
}

std::optional<Qt::CursorShape> CalloutMenu::cursorAt(QPointF point)
{
    return m_host.calloutIconAt(point) ? std::optional(Qt::ArrowCursor) : std::nullopt;
}

void CalloutMenu::show(QPointF point)
{
    const auto index = m_host.calloutIconAt(point);
    if (!index)
        return;
    TextSurface &surface = m_host.surface();
    const CalloutBlock callout = m_host.structure().callout(*index);
    auto *menu = new QMenu(&surface);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const QString marker = surface.store().view(callout.marker).toString();
    const auto add = [&](const QString &title, const std::function<void()> &act) {
        QAction *action = menu->addAction(title);
        // The note may have been changed from elsewhere below the open menu.
        QObject::connect(action, &QAction::triggered, &m_life, [this, marker, range = callout.marker, act] {
            const QString &text = m_host.surface().text();
            if (QStringView(text).mid(range.location, range.length) == marker)
                act();
        });
        return action;
    };
    // The actions refer to these keywords and run after show() has returned, so the array has to
    // be static.
    static const std::pair<CalloutKind, QString> kinds[] = {
        {CalloutKind::Note, u"NOTE"_s}, {CalloutKind::Tip, u"TIP"_s}, {CalloutKind::Important, u"IMPORTANT"_s},
        {CalloutKind::Warning, u"WARNING"_s}, {CalloutKind::Caution, u"CAUTION"_s}};
    for (const auto &[kind, keyword] : kinds) {
        QAction *action = add(Callout::title(kind), [this, callout, &keyword] { setKind(callout.marker, keyword); });
        action->setIcon(SymbolIcon::icon(EditorStyle::calloutSymbol(kind), EditorStyle::calloutColors(kind).text));
        action->setCheckable(true);
        action->setChecked(callout.kind == kind);
    }
    menu->addSeparator();
    add(interfaceText(u"コールアウトを解除"), [this, callout] {
        m_host.apply(Callouts::change({}, {callout.marker.location, 0}, m_host.surface().text(), m_host.hasTitleLine()));
    });
    menu->popup(surface.mapToGlobal(point).toPoint());
}

/// The caret keeps its place in the text.
void CalloutMenu::setKind(TextRange marker, const QString &keyword)
{
    TextSurface &surface = m_host.surface();
    // Skips the two signs before the keyword. With "[!NOTE]" at 10, it goes from 12 to the bracket
    // at 16, and only those four letters are replaced.
    const qsizetype start = marker.location + 2;
    const qsizetype end = surface.text().indexOf(u']', start);
    // A bracket found behind the marker belongs to other text.
    if (end < 0 || end > marker.end())
        return;
    // The breaks on both sides keep typing before and after out of this undo step.
    surface.breakUndoCoalescing();
    surface.changeText(TextRange::between(start, end), keyword);
    surface.breakUndoCoalescing();
}
