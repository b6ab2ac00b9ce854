#include "base/UndoManager.h"

UndoManager::UndoManager(QObject *parent)
    : QObject(parent)
{
}

void UndoManager::registerUndo(QObject *target, std::function<void()> action)
{
    std::optional<Step> &step = current();
    if (!m_isOpen) {
        m_isOpen = true;
        step.emplace();
        if (m_state == State::Idle) {
            m_redo.reset();
            QMetaObject::invokeMethod(this, &UndoManager::endStep, Qt::QueuedConnection);
        }
    }
    step->actions.append({target, std::move(action)});
    if (!m_watched.contains(target)) {
        m_watched.insert(target);
        connect(target, &QObject::destroyed, this, [this](const QObject *gone) {
            m_watched.remove(gone);
            removeAll(gone);
        });
    }
    emit changed();
}

void UndoManager::setActionName(const QString &name)
{
    if (!m_isOpen)
        return;
    current()->name = name;
    emit changed();
}

void UndoManager::undo()
{
    run(m_undo, State::Undoing);
}

void UndoManager::redo()
{
    run(m_redo, State::Redoing);
}

void UndoManager::run(std::optional<Step> &step, State state)
{
    if (m_state != State::Idle || !step)
        return;
    endStep();
    m_running = *std::exchange(step, std::nullopt);
    const QString name = m_running.name;
    m_state = state;
    // Taken one by one: an action may remove others, or end their target.
    while (!m_running.actions.isEmpty())
        m_running.actions.takeLast().perform();
    if (m_isOpen && current()->name.isEmpty())
        current()->name = name;
    m_isOpen = false;
    m_state = State::Idle;
    emit changed();
}

void UndoManager::endStep()
{
    // A step that is being undone ends with it, not with the turn of an event loop inside it.
    if (m_state == State::Idle)
        m_isOpen = false;
}

void UndoManager::removeAll(const QObject *target)
{
    const auto isOfTarget = [target](const Action &action) { return action.target == target; };
    m_running.actions.removeIf(isOfTarget);
    for (std::optional<Step> *step : {&m_undo, &m_redo}) {
        if (*step && (*step)->actions.removeIf(isOfTarget) > 0 && (*step)->actions.isEmpty())
            step->reset();
    }
    // What is registered next may not join a step that went away.
    m_isOpen = m_isOpen && current();
    emit changed();
}
