/*
 * Checks an undo manager that keeps one step. What is registered in one turn of the event loop
 * belongs to one step. Counter supplies the changes: add() registers its own opposite, so what
 * undo() runs registers in its turn what redo() needs.
 */
#include "base/UndoManager.h"

#include <QTest>

#include <memory>

/// Something whose changes can be undone, each by its opposite.
class Counter : public QObject {
public:
    explicit Counter(UndoManager &undo) : m_undo(undo) {}
    void add(int amount)
    {
        value += amount;
        m_undo.registerUndo(this, [this, amount] { add(-amount); });
        // Without the sign, so that a change and its opposite have the same name.
        m_undo.setActionName(QString::number(std::abs(amount)));
    }
    int value = 0;

private:
    UndoManager &m_undo;
};

class UndoManagerTest : public QObject {
    Q_OBJECT

private slots:
    void oneTurnIsOneStepAndOneStepIsKept()
    {
        UndoManager undo;
        Counter counter(undo);
        counter.add(1);
        // Ends the turn: 1 becomes a step of its own, while 10 and 100 share the next, which
        // replaces it. Undoing takes 111 back to 1.
        QCoreApplication::processEvents();
        counter.add(10);
        counter.add(100);
        QCOMPARE(undo.undoActionName(), "100");
        undo.undo();
        QCOMPARE(counter.value, 1);
        QVERIFY(!undo.canUndo());
        undo.redo();
        QCOMPARE(counter.value, 111);
        undo.undo();
        QCOMPARE(counter.value, 1);
        counter.add(5); // a new change ends what could be redone
        QVERIFY(!undo.canRedo());
        undo.undo();
        QCOMPARE(counter.value, 1);
    }

    void actionsGoWithTheirTarget()
    {
        UndoManager undo;
        Counter stays(undo);
        auto goes = std::make_unique<Counter>(undo);
        stays.add(1);
        goes->add(1);
        // Only the action of the destroyed counter leaves the step both share.
        goes.reset();
        undo.undo();
        QCOMPARE(stays.value, 0);
        QVERIFY(undo.canRedo());
        undo.removeAll(&stays);
        QVERIFY(!undo.canRedo());
        stays.add(7); // doesn't join a step that went away
        undo.removeAll(&stays);
        stays.add(8);
        undo.undo();
        QCOMPARE(stays.value, 7);
    }

    void anActionMayEndOthersOfItsStep()
    {
        UndoManager undo;
        Counter counter(undo);
        QObject other;
        counter.add(1);
        // Registered last, it runs first and removes the counter's action before its turn comes,
        // so the value stays 1.
        undo.registerUndo(&other, [&] { undo.removeAll(&counter); });
        undo.undo();
        QCOMPARE(counter.value, 1);
        QVERIFY(!undo.isUndoing() && !undo.canUndo() && !undo.canRedo());
    }
};

QTEST_GUILESS_MAIN(UndoManagerTest)
#include "UndoManagerTest.moc"
