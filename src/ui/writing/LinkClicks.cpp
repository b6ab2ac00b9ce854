/*
 * Lets a single click follow a link, or go from a footnote's number to its reference. The cursor
 * asks clickAction() too, so the hand shows just where a click would act. The link is looked up
 * again when the action runs.
 */
#include "ui/writing/LinkClicks.h"

#include "ui/writing/LinkFollowing.h"

#include <QGuiApplication>

namespace {

// Other bits, such as that of the keypad, must not count as held.
constexpr Qt::KeyboardModifiers anyModifier = Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;

} // namespace

std::optional<InlineSpan> LinkClicks::linkFor(const Click &click) const
{
    const Qt::KeyboardModifiers held = click.modifiers & anyModifier;
    const auto link = click.count == 1 && (!held || held == Qt::ControlModifier) ? m_host.linkUnder(click.point) : std::nullopt;
    // A plain click leaves a link alone while it is being written in; with Ctrl it is followed
    // even then.
    return link && !held && m_host.isWritingIn(*link) ? std::nullopt : link;
}

std::function<void()> LinkClicks::clickAction(const Click &click)
{
    if (linkFor(click)) {
        return [this, click] {
            if (const auto link = linkFor(click))
                LinkFollowing::follow(m_host, *link);
        };
    }
    const auto footnote = !(click.modifiers & anyModifier) && click.count == 1 ? m_host.footnoteNumberAt(click.point) : std::nullopt;
    // A number without a reference in the text offers no action.
    if (!footnote || !m_host.structure().footnoteReferenceEnd(*footnote))
        return {};
    return [this, footnote] { LinkFollowing::goToReference(m_host, *footnote); };
}

std::optional<Qt::CursorShape> LinkClicks::cursorAt(QPointF point)
{
    return clickAction({point, 1, QGuiApplication::queryKeyboardModifiers()}) ? std::optional(Qt::PointingHandCursor) : std::nullopt;
}
