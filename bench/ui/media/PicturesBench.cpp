// Scrolls past 200 photographs of 12 megapixels and tells the longest frame, how many pictures came late, and the memory.
//
//   PicturesBench [pixels a frame]
#include "bench/Photographs.h"
#include "bench/ResidentMemory.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/Pictures.h"

#include <QElapsedTimer>
#include <QFile>
#include <QGuiApplication>
#include <QPainter>
#include <QTemporaryDir>
#include <QTest>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr int photographs = 200;
constexpr QSize shown(720, 540), screen(900, 1000);
// 540 for the picture and 20 between two of them: row 3 begins at 1,680.
constexpr int rowHeight = shown.height() + 20;

} // namespace

int main(int argc, char **argv)
{
    QGuiApplication application(argc, argv);
    // Has to be above 0, as the loop below reaches its end only by adding it. With 40 there are
    // 2,775 frames on the way to 111,000.
    const int step = argc > 1 ? QByteArray(argv[1]).toInt() : 40;
    const QTemporaryDir folder;
    const QStringList files = writePhotographs(folder.path(), photographs);
    const long before = residentMegabytes("VmRSS");

    QElapsedTimer timer;
    timer.start();
    int known = 0;
    // Counts the files whose size is there at the first question; the others have no value yet.
    for (const QString &file : files)
        known += MediaFacts::shared().size(file).has_value();
    std::printf("sizes of %d new files: %.1f ms for %d at once\n", photographs, timer.nsecsElapsed() / 1e6, known);

    QImage window(screen, QImage::Format_ARGB32_Premultiplied);
    QList<double> frames;
    int missing = 0, painted = 0;
    for (int top = 0; top < photographs * rowHeight - screen.height(); top += step) {
        timer.restart();
        QCoreApplication::processEvents();
        QPainter painter(&window);
        painter.fillRect(window.rect(), Qt::white);
        // With top at 600 the rows 1 and 2 are painted, at -40 and 520. The limit on top keeps the
        // last row below 200, so files is never read past its end.
        for (int row = top / rowHeight; row * rowHeight < top + screen.height(); ++row, ++painted) {
            const QImage image = Pictures::shared().picture(files[row], shown);
            // Counted for each painting, not for each file: a picture missing in three frames adds
            // three. A null image draws nothing and leaves the white ground.
            missing += image.isNull();
            painter.drawImage(QRect(QPoint(90, row * rowHeight - top), shown), image);
        }
        QList<Pictures::Wanted> ahead;
        // Asks for up to four rows below the window, fewer near the end of the list. With top at
        // 600 these are 3 to 6.
        const int next = (top + screen.height()) / rowHeight + 1;
        for (int row = next; row < std::min(next + 4, photographs); ++row)
            ahead.append({files[row], shown});
        Pictures::shared().prepare(ahead);
        // Taken before the sleep, so it holds only work, the handling of events included. A frame
        // of 5.3 ms is followed by 11 ms of sleep, time in which other threads can go on.
        frames.append(timer.nsecsElapsed() / 1e6);
        QTest::qSleep(std::max(0, 16 - int(frames.last())));
    }
    std::ranges::sort(frames);
    std::printf("%lld frames: median %.2f ms, longest %.2f ms; %d of %d pictures were late\n", qlonglong(frames.size()),
                frames[frames.size() / 2], frames.last(), missing, painted);
    std::printf("memory: %ld MB more, at most %ld MB more\n", residentMegabytes("VmRSS") - before, residentMegabytes("VmHWM") - before);
}
