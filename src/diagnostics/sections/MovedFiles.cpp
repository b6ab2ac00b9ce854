/*
 * Checks what happens to notes and attachments when files move. A real workspace archives,
 * restores and undoes in a temporary folder, and the links in the moved note are read back from
 * disk. The wording of the restore command is checked on paths alone. Last come the search for
 * attachments from several threads and the import of files that are already in their place.
 */
#include "core/notes/AttachmentStore.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/NoteMover.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QtConcurrent>

#include <atomic>
#include <numeric>

using namespace Qt::StringLiterals;
using ScratchFiles::read;
using ScratchFiles::write;
using SelfTest::same;

namespace {

void archive(const QString &root)
{
    const QString archive = root + u"/_Archive"_s;
    const QString folder = root + u"/02_仕事/01_MIDORI"_s;
    // The note lies two folders deep, so its link climbs twice. In the archive it lies one level
    // deeper and needs ../ three times.
    const QString note = folder + u"/メモ.md"_s;
    write(root + u"/attachments/x.png"_s, QByteArray(1, '\0'));
    write(note, "![](../../attachments/x.png)");
    NoQuestions nobody;
    Workspace workspace(nobody);
    MemoryEditor *editor = nullptr;
    workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
    workspace.openFolder(root);
    // Moving files and rewriting links are waited for separately. Reading the disk before both
    // have ended could show the old place or the old link.
    const auto finish = [&workspace] {
        workspace.files().finish();
        workspace.openNotes().links().finish();
    };

    const QString away = archive + u"/02_仕事/01_MIDORI/メモ.md"_s;
    workspace.files().archive({note});
    finish();
    same(u"アーカイブは元の構造のまま"_s, QFile::exists(away) && !QFile::exists(note), true);
    same(u"アーカイブ後も添付リンクが有効"_s, read(away), u"![](../../../attachments/x.png)"_s);

    workspace.files().restore({away});
    finish();
    same(u"戻した後、アーカイブに空フォルダを残さない"_s, QDir(archive).isEmpty(), true);
    same(u"元の場所に戻す"_s, read(note), u"![](../../attachments/x.png)"_s);

    // The same folder now already exists in the archive with a note in it, so archiving the folder
    // has to merge the two.
    write(archive + u"/02_仕事/01_MIDORI/既存.md"_s, {});
    workspace.files().archive({folder});
    finish();
    same(u"フォルダごとアーカイブ"_s, read(away), u"![](../../../attachments/x.png)"_s);
    same(u"フォルダごとアーカイブ: 元のフォルダは残らず、先にあったメモは残る"_s,
         QFile::exists(archive + u"/02_仕事/01_MIDORI/既存.md"_s) && !QFile::exists(folder), true);
    // 既存.md was there before the move and must stay behind, so undo cannot simply move the whole
    // archived folder back.
    workspace.undoManager().undo();
    finish();
    same(u"まとめたフォルダの取り消しは、移した物だけを戻す"_s, QFile::exists(archive + u"/02_仕事/01_MIDORI/既存.md"_s) && QFile::exists(note), true);
}

void restoring()
{
    const QString root = u"/notes"_s;
    // Of these 24 characters the title keeps the first nine and the last nine around the ellipsis.
    const QString longName = u"あ"_s.repeated(12) + u"い"_s.repeated(12);
    const struct {
        QString check;
        QStringList items;
        QString title;
    } rows[] = {
        {u"戻り先のフォルダ名を出す"_s, {u"_Archive/仕事/会議/議事録.md"_s}, u"会議に戻す"_s},
        {u"いちばん上なら未分類"_s, {u".trash/メモ.md"_s}, u"未分類に戻す"_s},
        {u"複数で同じ戻り先なら件数と名前"_s, {u".trash/仕事/a.md"_s, u".trash/仕事/b.md"_s}, u"2 件を仕事に戻す"_s},
        {u"戻り先がばらばらなら元のフォルダ"_s, {u"_Archive/仕事/a.md"_s, u"_Archive/b.md"_s}, u"2 件を元のフォルダに戻す"_s},
        {u"長い名前は途中を省く"_s, {u"_Archive/"_s + longName + u"/a.md"_s}, u"あ"_s.repeated(9) + u'…' + u"い"_s.repeated(9) + u"に戻す"_s},
    };
    for (const auto &row : rows) {
        QStringList items;
        for (const QString &item : row.items)
            items.append(root + u'/' + item);
        // The paths need not exist: the title follows from each item's place below the archive or
        // the trash. An item directly below either goes to 未分類, and items with different targets
        // get the general wording.
        same(row.check, NoteMover::restoreTitle(items, root, {root + u"/_Archive"_s, root + u"/.trash"_s}), row.title);
    }
}

void attachments(const QString &root)
{
    for (int i = 0; i < 200; ++i)
        write(root + u"/many/_Attachments/絵%1.png"_s.arg(i), QByteArray(1, '\0'));
    // 4000 searches over 200 names look for each picture 20 times, so threads often search for the
    // same file together.
    QList<int> calls(4000);
    std::iota(calls.begin(), calls.end(), 0);
    // Several threads add to this count, so it has to be atomic. Each hit adds 1, and blockingMap
    // returns after the last call.
    std::atomic_int found = 0;
    QtConcurrent::blockingMap(calls, [&](int call) {
        found += EmbeddedFile::find(u"絵%1.png"_s.arg(call % 200), root + u"/many"_s).has_value();
    });
    same(u"画像の場所を同時に探しても落ちず、全部見つかる"_s, found.load(), 4000);

    const QString folder = root + u"/copy/_Attachments"_s;
    // Both files already lie in the store's own folder. Importing them must link to them where
    // they are, without a second copy.
    const QStringList files{folder + u"/旅 写真.png"_s, folder + u"/資料.pdf"_s};
    for (const QString &file : files)
        write(file, "data");
    // The note's path serves to work out relative links: from 仕事 it is one step up. The picture
    // becomes an image, the PDF a link with its name, and the space in the address becomes %20.
    const auto links = AttachmentStore(folder).importFiles(files);
    same(u"貼ると、同じファイルを指す画像・リンクになる（「名前 2」を作らない）"_s, links.markdown(root + u"/copy/仕事/メモ.md"_s),
         u"![](../_Attachments/旅%20写真.png)\n[資料.pdf](../_Attachments/資料.pdf)"_s);
    same(u"貼っても、置き場のファイルは増えない"_s, QDir(folder).entryList(QDir::Files, QDir::Name), QStringList({u"旅 写真.png"_s, u"資料.pdf"_s}));
}

} // namespace

void Sections::movedFiles()
{
    const QTemporaryDir folder;
    archive(folder.filePath(u"archive"_s));
    restoring();
    attachments(folder.path());
}
