#pragma once

#include <QList>
#include <QObject>
#include <QSet>
#include <QString>

#include <functional>
#include <optional>

/// Takes back what was done to files and lists. The editors' own undo of typing is apart from this.
///
/// Everything registered within one turn of the event loop is one step. Only the last step is kept.
/// What is registered while a step is undone is the way to redo it, and the other way round.
class UndoManager : public QObject {
    Q_OBJECT

public:
    explicit UndoManager(QObject *parent = nullptr);

    /// The action belongs to `target` and goes with it.
    void registerUndo(QObject *target, std::function<void()> action);
    /// Names the step that is open now; without one it has no effect.
    void setActionName(const QString &name);

    bool canUndo() const { return m_undo.has_value(); }
    bool canRedo() const { return m_redo.has_value(); }
    QString undoActionName() const { return canUndo() ? m_undo->name : QString(); }
    QString redoActionName() const { return canRedo() ? m_redo->name : QString(); }
    bool isUndoing() const { return m_state == State::Undoing; }
    bool isRedoing() const { return m_state == State::Redoing; }

    void undo();
    void redo();

    void removeAll(const QObject *target);

    /// Ends the open step, so that what follows is a step of its own. Happens by itself at the end of each turn.
    void endStep();

signals:
    /// What can be undone or redone, or its name, may have changed.
    void changed();

private:
    enum class State { Idle, Undoing, Redoing };
    struct Action {
        QObject *target;
        std::function<void()> perform;
    };
    struct Step {
        QString name;
        QList<Action> actions;
    };

    void run(std::optional<Step> &step, State state);
    /// The one that takes what is registered now.
    std::optional<Step> &current() { return m_state == State::Undoing ? m_redo : m_undo; }

    std::optional<Step> m_undo;
    std::optional<Step> m_redo;
    Step m_running; ///< what is still to be done of the step that is undone or redone now
    QSet<const QObject *> m_watched;
    State m_state = State::Idle;
    bool m_isOpen = false; ///< the step to register into still takes more
};
