/*
 * Stores the frame of one widget, restores it to another and compares: some frames come back
 * unchanged, others are moved to the title bar's height, cut, or both.
 */
#include "base/AppSettings.h"
#include "ui/desktop/WindowFrame.h"

#include <QScreen>
#include <QtTest>

class WindowFrameTest : public QObject {
    Q_OBJECT
private slots:
    void windowsComeBackWhereTheyWere()
    {
        const QRect screen = QGuiApplication::primaryScreen()->geometry();
        // A window placed at least and as high as most ends at the bottom of the screen. So the
        // one at 300 moves up to least, and most + 5 loses 5.
        const int least = WindowFrame::titleBar, most = screen.height() - least;
        const struct {
            QRect stored, restored;
        } rows[] = {
            {{40, 100, 500, 400}, {40, 100, 500, 400}},
            {{40, 27, 500, most}, {40, 27, 500, most}}, // below a low title bar, at the top
            {{40, 5, 500, 400}, {40, least, 500, 400}},
            {{40, 27, 500, most + 5}, {40, least, 500, most}},
            {{40, 300, 500, most}, {40, least, 500, most}},
        };
        for (const auto &[stored, restored] : rows) {
            QWidget before, after;
            before.setGeometry(stored);
            WindowFrame::store(before, AppSettings::windowFrame);
            WindowFrame::restore(after, AppSettings::windowFrame, {});
            QCOMPARE(after.geometry(), restored);
        }
    }
};

QTEST_MAIN(WindowFrameTest)
#include "WindowFrameTest.moc"
