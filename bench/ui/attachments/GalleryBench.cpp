// Opens the gallery on 5,000 attachments, 200 of them photographs of 12 megapixels, and does in it what people do. For each thing
// the longest single event of the main thread is printed, then the memory. A frame lasts 16 ms.
#include "bench/Photographs.h"
#include "bench/ResidentMemory.h"
#include "bench/TimedEvents.h"
#include "core/workspace/Workspace.h"
#include "ui/attachments/Gallery.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/attachments/GalleryView.h"
#include "ui/theme/AppStyle.h"

#include <QDir>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QtTest>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

// The folder ends up with 5,000 files, the number main waits for: 200 photographs, the small
// picture number 0 and its copies 1 to 4,799. The small one is the first photograph scaled to fit
// 640 by 480, so the other 4,799 cost only a file copy each.
void writeAttachments(const QString &folder)
{
    QDir().mkpath(folder);
    const QString small = folder + u"/絵 0.jpg"_s;
    const QStringList photographs = writePhotographs(folder, 200);
    QImage(photographs.first()).scaled(640, 480).save(small);
    for (int number = 1; number < 4800; ++number)
        QFile::copy(small, folder + u"/絵 %1.jpg"_s.arg(number));
}

} // namespace

int main(int argc, char **argv)
{
    QTemporaryDir home;
    // Set before the application and the workspace exist, so that settings and caches are looked
    // for in the temporary folder and not in those of the user.
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    qputenv("XDG_CACHE_HOME", home.path().toUtf8());
    TimedEvents<QApplication> application(argc, argv);
    AppStyle::install(application);
    const QString root = home.filePath(u"notes"_s);
    writeAttachments(root + u"/_Attachments"_s);

    NoQuestions nobody;
    Workspace workspace(nobody);
    GalleryModel model(workspace);
    workspace.openFolder(root);
    const auto wait = [](const std::function<bool()> &isDone) {
        if (!QTest::qWaitFor(isDone, 60000))
            qFatal("nothing comes");
    };
    wait([&] { return workspace.attachments().files().size() == 5000; });
    // Taken once the workspace knows the files and before there is a gallery, so the differences
    // printed at the end leave out what the workspace holds. VmHWM is the peak since the process
    // began.
    const long before = residentMegabytes("VmRSS");

    // The first takeLongest drops whatever was timed before. The action runs from a timer of 0 ms,
    // so it is an event itself and gets timed, and the wait in milliseconds lets the work that
    // follows it be counted too.
    const auto measure = [&](const char *what, const std::function<void()> &act, int wait) {
        application.takeLongest();
        QTimer::singleShot(0, &application, act);
        QTest::qWait(wait);
        const auto longest = application.takeLongest();
        std::printf("%-28s longest event %6.1f ms, of the processor %5.1f; %d over 16 ms\n", what, longest.clock, longest.processor, longest.overLimit);
        std::fflush(stdout);
    };

    QElapsedTimer clock;
    clock.start();
    workspace.list().setPlace(SidebarItem{SidebarItem::Kind::Files, {}});
    Gallery gallery(workspace, model);
    gallery.resize(1400, 1000);
    gallery.show();
    auto &view = *gallery.findChild<GalleryView *>();
    wait([&] { return view.model()->rowCount() == 5000; });
    // Paints at once instead of asking for it, so the time printed next includes a finished
    // picture.
    view.viewport()->repaint();
    std::printf("opened in %lld ms\n", clock.elapsed());
    measure("its pictures come", [] {}, 1000);

    QScrollBar &bar = *view.verticalScrollBar();
    // The timer is local, yet lives long enough: measure starts it from the event loop and returns
    // only after the wait. 500 steps of 40 take 8,000 ms and move the bar by 20,000 at most.
    const auto scroll = [&](const char *what, int step, int times) {
        QTimer timer;
        QObject::connect(&timer, &QTimer::timeout, &application, [&] { bar.setValue(bar.value() + step); });
        measure(what, [&] { timer.start(16); }, times * 16);
    };
    scroll("scroll", 40, 500);
    scroll("scroll fast", 400, 500);
    // Up to 600,000 backwards is more than the 220,000 that the two runs before can have gone
    // forwards; the bar stops at its minimum.
    scroll("and back", -2000, 300);
    measure("jump to the end", [&] { bar.setValue(bar.maximum()); }, 1000);
    measure("select all", [&] { view.selectAll(); }, 500);
    // The filter is never reset, so sorting, searching and resizing below work on what it leaves.
    measure("another filter", [&] { model.setFilter(AttachmentFilter::Unused); }, 1000);
    measure("sort by name", [&] { workspace.list().setSortKey(SortKey::Title); }, 1000);
    measure("search", [&] { workspace.list().setSearchText(u"絵 12"_s); }, 1000);
    measure("make the window wider", [&] { gallery.resize(1800, 1000); }, 1000);
    std::printf("memory: %ld MB more, at most %ld MB more\n", residentMegabytes("VmRSS") - before, residentMegabytes("VmHWM") - before);
}
