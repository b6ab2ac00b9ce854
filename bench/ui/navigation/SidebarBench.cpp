/*
 * Fills a temporary folder with 3,000 small notes in nested folders, each with tags, and measures
 * how long single events hold up the main thread while a sidebar shows them. The outer folders and
 * tags are stored as open before the workspace and the view are made, so that the tree is large
 * from the start. Each step is then reported by itself and works on the state the one before left
 * behind.
 */
#include "base/Settings.h"
#include "bench/TimedEvents.h"
#include "core/workspace/Workspace.h"
#include "ui/navigation/SidebarView.h"

#include <QApplication>
#include <QDir>
#include <QJsonArray>
#include <QPainter>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QtTest>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

using Application = TimedEvents<QApplication>;

// Spread as 100 outer folders with 30 inner ones each, one note in each inner folder.
constexpr int folderCount = 3000;

void write(const QString &file, const QString &text)
{
    QFile note(file);
    if (note.open(QIODevice::WriteOnly))
        note.write(text.toUtf8());
}

// Forgets earlier events, does the work and gives its consequences 1.5 seconds to arrive. The work
// may run the event loop itself, as opening and scrolling do, and those events count too. The cast
// needs main to have made the application as this type.
void report(const char *what, const std::function<void()> &work)
{
    auto &application = *static_cast<Application *>(qApp);
    application.takeLongest();
    work();
    QTest::qWait(1500);
    const Application::Longest longest = application.takeLongest();
    std::printf("%-34s longest event %6.1f ms (processor %5.1f ms), %d above 16 ms\n", what, longest.clock, longest.processor, longest.overLimit);
    std::fflush(stdout);
}

} // namespace

/// How long a sidebar with thousands of open folders and tags keeps the main thread.
int main(int argc, char **argv)
{
    QTemporaryDir folder;
    // Must be set before Settings is first used below, so that the open folders are written to the
    // temporary place.
    qputenv("XDG_CONFIG_HOME", folder.filePath(u"config"_s).toUtf8());
    qputenv("XDG_CACHE_HOME", folder.filePath(u"cache"_s).toUtf8());
    Application application(argc, argv);

    const QString root = folder.filePath(u"notes"_s);
    QJsonArray folders, tags;
    for (int i = 0; i < folderCount; ++i) {
        // Number 2500 becomes folder 83 with the inner folder 10, and its note carries the tags
        // 部署83/係10 and タグ2500. The latter is the one chosen further down.
        const QString place = u"%1/フォルダ %2/資料 %3"_s.arg(root).arg(i / 30).arg(i % 30);
        QDir().mkpath(place);
        write(place + u"/a.md"_s, u"# a\n#部署%1/係%2 #タグ%3\n"_s.arg(i / 30).arg(i % 30).arg(i));
        // True once for each outer folder, so 100 folders and 100 tags are stored as open.
        if (i % 30 == 0) {
            folders.append(u"%1/フォルダ %2"_s.arg(root).arg(i / 30));
            tags.append(u"部署%1"_s.arg(i / 30));
        }
    }
    Settings::shared().set(u"sidebar.openFolders"_s, folders);
    Settings::shared().set(u"sidebar.openTags"_s, tags);

    NoQuestions nobody;
    Workspace workspace(nobody);
    SidebarView view(workspace);
    view.resize(216, 800);
    view.show();
    {
        // The first text that a program paints loads the fonts.
        QImage image(216, 28, QImage::Format_ARGB32);
        QPainter painter(&image);
        SidebarRowPainter::paint(painter, image.rect(), {.title = u"資料 1"_s, .count = 1}, {});
    }
    // Loading goes on while the loop turns in short waits; the time in report then covers what the
    // view does after it.
    report("open the workspace", [&] {
        workspace.openFolder(root);
        while (workspace.library().isLoading())
            QTest::qWait(10);
    });
    report("choose a tag far below", [&] { workspace.list().showTag(u"タグ2500"_s); });
    report("scroll", [&] {
        // Ends at 49,000 or at the bar's maximum. The 5 ms between the steps let each be handled
        // by itself instead of only the last one.
        for (int i = 0; i < 50; ++i) {
            view.verticalScrollBar()->setValue(i * 1000);
            QTest::qWait(5);
        }
    });
    report("close and open the folders", [&] {
        const QModelIndex header = view.model()->index(1, 0);
        view.setExpanded(header, false);
        view.setExpanded(header, true);
    });
    report("another program writes 1000 notes", [&] {
        // Ten new notes for each outer folder, in its inner folders 0 to 9, and each with a tag of
        // its own, so the tree of tags grows by 1,000 while that of folders stays as it is.
        for (int i = 0; i < 1000; ++i)
            write(u"%1/フォルダ %2/資料 %3/b.md"_s.arg(root).arg(i / 10).arg(i % 10), u"# b\n#新しい%1\n"_s.arg(i));
    });
    report("a folder comes, another goes", [&] {
        // Folder 50 gains an empty folder, and folder 60 goes with all 30 inner ones, so rows are
        // added and removed in the same step.
        QDir().mkpath(root + u"/フォルダ 50/新しい"_s);
        QDir(root + u"/フォルダ 60"_s).removeRecursively();
    });
    return 0;
}
