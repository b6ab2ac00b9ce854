// Pictures of the note list, to be looked at: NoteListSnapshots FOLDER

#include "base/Settings.h"
#include "core/workspace/Workspace.h"
#include "ui/navigation/NoteListColumn.h"
#include "ui/navigation/NoteListView.h"
#include "ui/navigation/NoteThumbnails.h"
#include "ui/theme/AppStyle.h"
#include "ui/theme/Appearance.h"

#include <QApplication>
#include <QDir>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QTemporaryDir>
#include <QToolButton>
#include <QtTest>

#include <utime.h>

using namespace Qt::StringLiterals;

namespace {

// Writes notes whose dates lie 2 minutes to 600,000 minutes, about 416 days, before now, so the
// list has recent and old dates to show whenever it runs.
void writeNotes(const QString &root)
{
    struct Note {
        QString file, text;
        int age; // minutes
    };
    // The texts are chosen for layout: Japanese and English, a note with nothing but its title, a
    // long folder name, words without a place to break. The word budget stands in three of them,
    // which the search in main relies on.
    const QList<Note> notes{
        {u"買い物.md"_s, u"# 買い物\n- [ ] 牛乳\n- [ ] 卵を二パック、それからパンと季節の果物\n- [x] 電池\n#家\n"_s, 2},
        {u"仕事/週次ミーティング.md"_s, u"# 週次ミーティングの議事録と次回までの宿題\n参加者は五人。新しい見積もりを確認して、来週の締め切りまでに資料を送ることになった。予算は変わらず、お客様の希望を優先する。\n#仕事/議事録\n"_s, 50},
        {u"Reading/Project log.md"_s, u"# Project log for the spring release of the atlas\nThe team reviewed budget figures and agreed to ship before Friday, while design keeps working on icons for another week because customers asked about search.\n"_s, 300},
        {u"空のメモ.md"_s, u"# 空のメモ\n"_s, 1500},
        {u"旅行/京都の宿.md"_s, u"# 京都の宿\n温泉の旅館に予約の電話をした。budget は二人で四万円まで。\n![](a.png)\n"_s, 2900},
        {u"旅行/とても長い名前のフォルダにあるもの/Bus.md"_s, u"# Bus timetable\nEvery 20 minutes until 21:40\n"_s, 9000},
        {u"Recipes.md"_s, u"# Recipes\nMiso soup, rice, and grilled fish with grated radish\n"_s, 40000},
        {u"Ideas.md"_s, u"# Ideas: a_very_long_word_without_any_spaces_that_does_not_fit\nhttps://example.org/a/very/long/address/without/any/spaces/that/has/to/break/somewhere\n"_s, 90000},
        {u"日記.md"_s, u"# 日記\n今日は雨。budget の話をした。\n"_s, 600000},
    };
    for (const Note &note : notes) {
        const QString path = root + u'/' + note.file;
        QDir().mkpath(path.left(path.lastIndexOf(u'/')));
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly))
            qFatal("Can't write %s", qPrintable(path));
        file.write(note.text.toUtf8());
        file.close();
        // The dates are set only after the file is closed, since a later write would make it new
        // again. An age of 50 goes back 3,000 seconds.
        const time_t date = time(nullptr) - note.age * 60;
        const utimbuf dates{date, date};
        utime(QFile::encodeName(path).constData(), &dates);
    }
}

/// Pictures of three kinds, and one that is on its way.
class PaintedThumbnails : public NoteThumbnails {
public:
    // The length of the title decides, so a note gets the same answer each time. A remainder of 4,
    // as for a title of four characters, gives an empty thumbnail; a smaller one is taken as the
    // kind, and anything beyond Icon gives none.
    std::optional<NoteThumbnail> thumbnail(const NoteSummary &note) override
    {
        if (note->title.size() % 5 == 4)
            return NoteThumbnail{};
        QImage image(120, 80, QImage::Format_RGB32);
        image.fill(QColor(0x7f, 0xa6, 0x8f));
        // The painter is a temporary that ends with the statement, so the image is finished before
        // it is handed out. The band at the bottom shows how a picture is cut.
        QPainter(&image).fillRect(0, 50, 120, 30, QColor(0xd9, 0xc3, 0x8a));
        const auto kind = NoteThumbnail::Kind(note->title.size() % 5);
        return kind <= NoteThumbnail::Kind::Icon ? std::optional(NoteThumbnail{image, kind}) : std::nullopt;
    }
};

} // namespace

int main(int argc, char **argv)
{
    QTemporaryDir home;
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    qputenv("XDG_CACHE_HOME", home.path().toUtf8());
    QApplication application(argc, argv);
    AppStyle::install(application);
    // Without an argument the pictures go to the current folder. A folder that is named has to
    // exist already, as nothing here makes it.
    const QDir target(application.arguments().value(1, u"."_s));

    const QString root = home.filePath(u"notes"_s);
    writeNotes(root);
    NoQuestions nobody;
    Workspace workspace(nobody);
    workspace.openFolder(root);
    workspace.pins().set({root + u"/旅行/京都の宿.md"_s}, true);
    NoteList &list = workspace.list();
    NoteListColumn column(workspace);
    column.resize(288, 900);
    column.show();
    // Gives the workspace time to read the notes and the list time to show them before the first
    // picture.
    QTest::qWait(400);

    // Saves a light and a dark picture of the column as it stands; the states below build on each
    // other, so their order matters. The 60 ms let the new colours be painted. The look stays dark
    // afterwards.
    const auto shoot = [&](const QString &name) {
        for (const bool dark : {false, true}) {
            Appearance::shared().force({dark, false});
            QTest::qWait(60);
            column.grab().save(target.filePath(name + (dark ? u"-dark.png"_s : u"-light.png"_s)));
        }
    };
    shoot(u"plain"_s);
    list.selectNote(root + u"/仕事/週次ミーティング.md"_s);
    shoot(u"selected"_s);
    column.activateWindow();
    column.setFocus();
    shoot(u"focused"_s);
    auto *search = column.findChild<QLineEdit *>();
    search->setFocus();
    shoot(u"suggestions"_s);
    // The letters go through the search field as if typed, and the wait is for the results. The
    // focus then moves to the list, so the selected note is shown with focus among them.
    QTest::keyClicks(search, u"budget"_s);
    QTest::qWait(400);
    column.findChild<NoteListView *>()->setFocus();
    list.selectNote(root + u"/Reading/Project log.md"_s);
    shoot(u"search"_s);
    list.setSearchTokens({{SearchToken::Kind::HasAttachment, {}, {}}, SearchToken::tag(u"旅行"_s, u"旅行"_s)});
    QTest::qWait(400);
    shoot(u"tokens"_s);
    column.resize(200, 480);
    shoot(u"tokens-narrow"_s);
    list.closeSearch();
    list.setSortKey(SortKey::Title);
    QTest::qWait(400);
    // One goes and one comes: in the midst of it.
    const QSignalSpy changes(&list, &NoteList::displayedChanged);
    QFile::remove(root + u"/Recipes.md"_s);
    QFile::copy(root + u"/日記.md"_s, root + u"/Diary.md"_s);
    workspace.refresh();
    // Waits at most a second for the list to tell of the change, and goes on without it if nothing
    // comes. The spy was made before the files were touched, so an early signal isn't missed.
    for (int wait = 0; wait < 100 && changes.isEmpty(); ++wait)
        QTest::qWait(10);
    // A pause this short catches the rows while they move. The picture is taken directly, since
    // shoot would wait longer and change the look; it comes out dark, as the last shoot left it.
    QTest::qWait(100);
    column.grab().save(target.filePath(u"moving.png"_s));
    column.resize(200, 480);
    QTest::qWait(400);
    shoot(u"narrow"_s);
    column.resize(420, 600);
    shoot(u"wide"_s);
    PaintedThumbnails thumbnails;
    auto *view = column.findChild<NoteListView *>();
    view->setThumbnails(&thumbnails);
    column.resize(288, 900);
    view->setFocus();
    // With everything selected, the thumbnails are seen on the selection's ground.
    view->selectAll();
    shoot(u"pictures"_s);
    // The thumbnails are declared after the column and therefore destroyed before it, so the view
    // must not keep their address.
    view->setThumbnails(nullptr);

    QMenu *menu = column.findChild<QToolButton *>()->menu();
    for (const bool dark : {false, true}) {
        // The look is set before the menu opens, so it opens in the right colours. Unlike exec,
        // popup returns at once, which lets the loop go on to take the picture and close the menu.
        Appearance::shared().force({dark, false});
        menu->popup(column.mapToGlobal(QPoint(100, 40)));
        QTest::qWait(60);
        menu->grab().save(target.filePath(dark ? u"menu-dark.png"_s : u"menu-light.png"_s));
        menu->close();
    }
}
