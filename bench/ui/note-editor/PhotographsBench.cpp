// Scrolls through a note with 200 photographs of 12 megapixels and tells the longest event of the main thread and the memory.
//
//   PhotographsBench [pixels a frame]
#include "bench/Photographs.h"
#include "bench/ResidentMemory.h"
#include "bench/TimedEvents.h"
#include "ui/note-editor/EditorController.h"
#include "ui/text/TextScrollArea.h"

#include <QApplication>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTest>

#include <cstdio>

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    TimedEvents<QApplication> application(argc, argv);
    // Pixels for one step of the scroll bar; fewer make more frames.
    const int step = argc > 1 ? QByteArray(argv[1]).toInt() : 40;
    const QTemporaryDir folder;
    QString text = u"# 写真\n"_s;
    // Links hold the bare file name, `a.jpg` for `/tmp/x/a.jpg`, which the editor finds through
    // the `folder` it gets below.
    for (const QString &file : writePhotographs(folder.path(), 200))
        text += u"見出しの行\n![]("_s + file.section(u'/', -1) + u")\n"_s;
    const long before = residentMegabytes("VmRSS");

    QElapsedTimer clock;
    clock.start();
    EditorController editor({.text = text, .folder = folder.path()});
    const auto area = editor.editorScrollView();
    area->resize(900, 1000);
    area->show();
    QCoreApplication::processEvents();
    std::printf("opened in %lld ms\n", clock.elapsed());
    QTest::qWait(500);

    for (const char *way : {"down", "up"}) {
        // The result is dropped, so that events from opening or from the other direction don't
        // count in this one.
        application.takeLongest();
        QScrollBar *bar = area->verticalScrollBar();
        const int direction = *way == 'd' ? step : -step;
        int frames = 0;
        // The condition comes last because each way starts at an end of the bar, where it would
        // already be false. The bar clamps its value, which ends the loop: with a maximum of 100
        // and steps of 40 it stands at 40, 80 and 100, three frames.
        do {
            bar->setValue(bar->value() + direction);
            // About the length of a frame at 60 a second, in which events are handled.
            QTest::qWait(16);
            ++frames;
        } while (bar->value() > 0 && bar->value() < bar->maximum());
        const auto longest = application.takeLongest();
        std::printf("%s: %d frames, longest event %.1f ms (processor %.1f ms), %d over 16 ms\n", way, frames, longest.clock, longest.processor,
                    longest.overLimit);
    }
    std::printf("memory: %ld MB more, at most %ld MB more\n", residentMegabytes("VmRSS") - before, residentMegabytes("VmHWM") - before);
}
