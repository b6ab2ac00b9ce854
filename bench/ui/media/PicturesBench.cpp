// Scrolls past 200 photographs of 12 megapixels and tells the longest frame, how many pictures came late, and the memory.
//
//   PicturesBench [pixels a frame]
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
constexpr int rowHeight = shown.height() + 20;

/// As hard to read as a real one: no two pixels are alike.
void writePhotograph(const QString &file)
{
    QImage image(4000, 3000, QImage::Format_RGB32);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            image.setPixel(x, y, qRgb(x * y / 97 & 255, (x + y) & 255, (x ^ y) * 13 & 127));
    image.save(file, nullptr, 85);
}

long residentMegabytes(const char *key)
{
    QFile status(u"/proc/self/status"_s);
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    for (const QByteArray &line : status.readAll().split('\n'))
        if (line.startsWith(key))
            return line.simplified().split(' ').value(1).toLong() / 1024;
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    QGuiApplication application(argc, argv);
    const int step = argc > 1 ? QByteArray(argv[1]).toInt() : 40;
    const QTemporaryDir folder;
    QStringList files{folder.filePath(u"0.jpg"_s)};
    writePhotograph(files[0]);
    for (int i = 1; i < photographs; ++i) {
        files.append(folder.filePath(u"%1.jpg"_s.arg(i)));
        QFile::copy(files[0], files[i]);
    }
    const long before = residentMegabytes("VmRSS");

    QElapsedTimer timer;
    timer.start();
    int known = 0;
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
        for (int row = top / rowHeight; row * rowHeight < top + screen.height(); ++row, ++painted) {
            const QImage image = Pictures::shared().picture(files[row], shown);
            missing += image.isNull();
            painter.drawImage(QRect(QPoint(90, row * rowHeight - top), shown), image);
        }
        QList<Pictures::Wanted> ahead;
        const int next = (top + screen.height()) / rowHeight + 1;
        for (int row = next; row < std::min(next + 4, photographs); ++row)
            ahead.append({files[row], shown});
        Pictures::shared().prepare(ahead);
        frames.append(timer.nsecsElapsed() / 1e6);
        QTest::qSleep(std::max(0, 16 - int(frames.last())));
    }
    std::ranges::sort(frames);
    std::printf("%lld frames: median %.2f ms, longest %.2f ms; %d of %d pictures were late\n", qlonglong(frames.size()),
                frames[frames.size() / 2], frames.last(), missing, painted);
    std::printf("memory: %ld MB more, at most %ld MB more\n", residentMegabytes("VmRSS") - before, residentMegabytes("VmHWM") - before);
}
