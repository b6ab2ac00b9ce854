#include "base/UndoManager.h"

UndoManager::UndoManager(QObject *parent)
    : QObject(parent)
{
}

void UndoManager::setLevels(int levels)
{
    m_levels = levels;
    trim(m_undo);
    trim(m_redo);
    emit changed();
}

void UndoManager::registerUndo(QObject *target, std::function<void()> action)
{
    QList<Step> &steps = m_state == State::Undoing ? m_redo : m_undo;
    if (!m_isOpen) {
        m_isOpen = true;
        steps.append(Step());
        trim(steps);
        if (m_state == State::Idle) {
            m_redo.clear();
            QMetaObject::invokeMethod(this, &UndoManager::endStep, Qt::QueuedConnection);
        }
    }
    steps.last().actions.append({target, std::move(action)});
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
    (m_state == State::Undoing ? m_redo : m_undo).last().name = name;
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

void UndoManager::run(QList<Step> &steps, State state)
{
    if (m_state != State::Idle || steps.isEmpty())
        return;
    endStep();
    m_running = steps.takeLast();
    const QString name = m_running.name;
    m_state = state;
    // Taken one by one: an action may remove others, or end their target.
    while (!m_running.actions.isEmpty())
        m_running.actions.takeLast().perform();
    if (m_isOpen) {
        Step &inverse = (state == State::Undoing ? m_redo : m_undo).last();
        if (inverse.name.isEmpty())
            inverse.name = name;
    }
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

void UndoManager::removeAll()
{
    m_undo.clear();
    m_redo.clear();
    m_running.actions.clear();
    m_isOpen = false;
    emit changed();
}

void UndoManager::removeAll(const QObject *target)
{
    const auto isOfTarget = [target](const Action &action) { return action.target == target; };
    const auto isEmpty = [](const Step &step) { return step.actions.isEmpty(); };
    m_running.actions.removeIf(isOfTarget);
    for (QList<Step> *steps : {&m_undo, &m_redo}) {
        for (Step &step : *steps)
            step.actions.removeIf(isOfTarget);
    }
    // What is registered next may not join a step that went away.
    const QList<Step> &open = m_state == State::Undoing ? m_redo : m_undo;
    m_isOpen = m_isOpen && !open.isEmpty() && !isEmpty(open.last());
    m_undo.removeIf(isEmpty);
    m_redo.removeIf(isEmpty);
    emit changed();
}

void UndoManager::trim(QList<Step> &steps)
{
    while (m_levels > 0 && steps.size() > m_levels)
        steps.removeFirst();
}
