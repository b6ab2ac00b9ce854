#pragma once

#include <QList>
#include <QObject>
#include <QSet>
#include <QString>

#include <functional>

/// Takes back what was done to files and lists. The editors' own undo of typing is apart from this.
///
/// Everything registered within one turn of the event loop is one step.
/// What is registered while a step is undone is the way to redo it, and the other way round.
class UndoManager : public QObject {
    Q_OBJECT

public:
    explicit UndoManager(QObject *parent = nullptr);

    /// How many steps are kept in each direction; 0 keeps all.
    void setLevels(int levels);

    /// The action belongs to `target` and goes with it.
    void registerUndo(QObject *target, std::function<void()> action);
    /// Names the step that is open now; without one it has no effect.
    void setActionName(const QString &name);

    bool canUndo() const { return !m_undo.isEmpty(); }
    bool canRedo() const { return !m_redo.isEmpty(); }
    QString undoActionName() const { return canUndo() ? m_undo.last().name : QString(); }
    QString redoActionName() const { return canRedo() ? m_redo.last().name : QString(); }
    bool isUndoing() const { return m_state == State::Undoing; }
    bool isRedoing() const { return m_state == State::Redoing; }

    void undo();
    void redo();

    void removeAll();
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

    void run(QList<Step> &steps, State state);
    void trim(QList<Step> &steps);

    QList<Step> m_undo;
    QList<Step> m_redo;
    Step m_running; ///< what is still to be done of the step that is undone or redone now
    QSet<const QObject *> m_watched;
    State m_state = State::Idle;
    int m_levels = 1;
    bool m_isOpen = false; ///< the last step to register into still takes more
};
