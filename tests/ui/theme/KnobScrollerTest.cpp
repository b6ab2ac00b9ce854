/*
 * Checks a scroll bar that lies over the content instead of taking room beside it: the shape of
 * its knob, when it takes the mouse, and how far a wheel event moves it. The slots that show a
 * widget wait until it is exposed, since layout and hit tests depend on its real size.
 */
#include "ui/theme/ControlStyle.h"
#include "ui/theme/KnobScroller.h"

#include <QApplication>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTest>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

class KnobScrollerTest : public QObject {
    Q_OBJECT

private slots:
    void knobIsSlimAndFlushRight()
    {
        // The knob is at most 6 wide and keeps 2 free at both ends: x = 15 − 6 = 9 and height =
        // 100 − 4 = 96. A bar only 4 wide is filled across, and a height of 5 − 4 = 1 is raised to
        // 6.
        QCOMPARE(KnobScroller::knob({0, 0, 15, 100}), QRectF(9, 2, 6, 96));
        QCOMPARE(KnobScroller::knob({0, 10, 4, 100}), QRectF(0, 12, 4, 96));
        QCOMPARE(KnobScroller::knob({0, 0, 10, 5}), QRectF(4, 2, 6, 6));
    }

    void liesOverTheContentAndLetsClicksThrough()
    {
        QApplication::setStyle(new ControlStyle);
        QPlainTextEdit edit;
        edit.setFrameShape(QFrame::NoFrame);
        KnobScroller::install(&edit);
        QScrollBar *bar = edit.verticalScrollBar();
        KnobScroller::install(&edit);
        QCOMPARE(edit.verticalScrollBar(), bar);

        edit.setPlainText(u"行\n"_s.repeated(200));
        edit.resize(300, 200);
        edit.show();
        QVERIFY(QTest::qWaitForWindowExposed(&edit));
        QVERIFY(bar->maximum() > 0);
        QCOMPARE(edit.viewport()->width(), 300);

        const QPoint edge(296, 30);
        QCOMPARE(edit.childAt(edge), edit.viewport());
        // Scrolling makes the bar take the mouse for a while; afterwards clicks at the edge reach
        // the text again.
        bar->setValue(10);
        QCOMPARE(edit.childAt(edge), bar);
        QTRY_COMPARE(edit.childAt(edge), edit.viewport());
    }

    /// A wheel goes row by row.
    void scrollsAsFarAsFingers()
    {
        QListWidget list;
        KnobScroller::install(&list);
        list.setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
        for (int row = 0; row < 100; ++row)
            list.addItem(QString::number(row));
        list.resize(300, 200);
        list.show();
        QVERIFY(QTest::qWaitForWindowExposed(&list));
        for (int step = 0; step < 10; ++step) {
            // The event carries both 5 pixels and an angle of 60. Ten of them give 50, so the
            // pixels count and not the angle.
            QWheelEvent event({50, 50}, list.viewport()->mapToGlobal(QPointF(50, 50)), {0, -5}, {0, -60}, Qt::NoButton, {}, Qt::ScrollUpdate, false);
            QApplication::sendEvent(list.viewport(), &event);
        }
        QCOMPARE(list.verticalScrollBar()->value(), 50);
    }
};

QTEST_MAIN(KnobScrollerTest)
#include "KnobScrollerTest.moc"
