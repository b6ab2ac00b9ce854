/*
 * Checks how a workspace learns of its files and lists them: sorting change events, the order in
 * which a scan delivers, a change of folder during loading, and the folded section of pinned
 * notes. The event check works on made-up paths alone, while the others use temporary folders.
 * Scans answer later through callbacks or changed state, so those checks wait with waitFor before
 * they compare.
 */
#include "core/notes/NoteIndexer.h"
#include "core/workspace/FolderChanges.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/WaitFor.h"
#include "diagnostics/sections/Sections.h"

#include <QDir>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using ScratchFiles::write;
using SelfTest::report;
using SelfTest::same;

namespace {

QStringList names(const QList<FileNode> &folders)
{
    QStringList names;
    for (const FileNode &folder : folders)
        names.append(folder.name);
    return names;
}

void changedFiles()
{
    const QString root = u"/tmp/vantu-event-test"_s;
    const auto event = [&root](const QString &name, quint32 flags) { return FolderEvents::Event{root + u'/' + name, flags}; };
    QList<FolderEvents::Event> events;
    // メモ.md comes twice to show that the set keeps it once. The note in .trash counts as changed,
    // the one in .hidden does not.
    for (const QString &name : {u"メモ.md"_s, u"メモ.md"_s, u".trash/戻す.md"_s, u".hidden/除外.md"_s, u"_Attachments/画像.png"_s, u".vantu/pins.json"_s})
        events.append(event(name, FolderEvents::Modified));
    const FolderChanges changes = FolderChanges::of(events, root, {root + u"/_Attachments"_s});
    report(u"同期の通知で本文・添付・設定を分け、同じメモは一度だけ更新する"_s,
           changes.notes == QSet<QString>{root + u"/メモ.md"_s, root + u"/.trash/戻す.md"_s} && changes.attachments && changes.pins && !changes.rescan,
           SelfTest::described(changes.notes));
    // The same hidden folder is ignored above, but a MustRescan flag has to get through even from
    // there.
    same(u"監視の取りこぼしでは隠し項目の通知でも走査をやり直す"_s,
         FolderChanges::of({event(u".hidden"_s, FolderEvents::MustRescan)}, root, {}).rescan, true);
}

void orderOfAScan()
{
    const QTemporaryDir folder;
    write(folder.filePath(u".trash/仕事/消したメモ.md"_s), "# 消したメモ\n");
    QDir().mkpath(folder.filePath(u"仕事"_s));
    QStringList folders, early, atEnd;
    // Empty until onDone has run, so that a scan that ends with no notes still differs from one
    // that has not ended.
    std::optional<QStringList> all;
    QObject context;
    NoteIndexer indexer;
    const auto titles = [](const QList<NoteSummary> &notes) {
        QStringList titles;
        for (const NoteSummary &note : notes)
            titles.append(note->title);
        return titles;
    };
    // The callbacks write to locals by reference, so the function has to stay in waitFor below
    // until the last of them has come.
    indexer.scan({.root = folder.path(), .alsoScanning = {folder.filePath(u".trash"_s)}}, &context,
                 {.onFolders = [&](const QList<FileNode> &found) { folders = names(found); },
                  .onAvailableNotes = [&](const QList<NoteSummary> &notes) { early += titles(notes); },
                  .onDone = [&](const NoteIndexer::Result &result) {
                      // Copies what had arrived by now. Notes that came only with the final result
                      // would be missing from atEnd and fail the comparison.
                      atEnd = early;
                      all = titles(result.notes);
                  }});
    waitFor([&] { return all.has_value(); });
    same(u"メモ一覧より先にフォルダが届く"_s, folders, QStringList{u"仕事"_s});
    same(u"走査完了より先に読めたメモが届く"_s, atEnd, QStringList{u"消したメモ"_s});
    same(u"ゴミ箱のメモも数える"_s, all.value_or(QStringList()), QStringList{u"消したメモ"_s});
}

void switchingWhileLoading()
{
    const QTemporaryDir folder;
    QDir().mkpath(folder.filePath(u"A/_Attachments"_s));
    QDir().mkpath(folder.filePath(u"B/別の保存場所"_s));
    NoQuestions nobody;
    Workspace workspace(nobody);
    workspace.openFolder(folder.filePath(u"A"_s));
    // Follows at once, with no wait for A. Only B has a folder of this name, so the list tells
    // which of the two loads won.
    workspace.openFolder(folder.filePath(u"B"_s));
    waitFor([&] { return !workspace.library().folders().isEmpty(); });
    same(u"読み込み中に保存場所を変えても新しいフォルダを表示する"_s, names(workspace.library().folders()), QStringList{u"別の保存場所"_s});
}

void pinnedSection()
{
    const QTemporaryDir folder;
    const QString pinned = folder.filePath(u"ピン留め確認.md"_s);
    write(pinned, "# ピン留め確認\n\nピン本文\n");
    write(folder.filePath(u"通常確認.md"_s), "# 通常確認\n\n通常本文\n");
    NoQuestions nobody;
    Workspace workspace(nobody);
    workspace.openFolder(folder.path());
    NoteList &list = workspace.list();
    workspace.togglePin(pinned);
    list.setGroupsByDate(true);
    list.setPinnedExpanded(false);

    // Asks the list anew at each call, because waitFor calls it until the rows have changed.
    const auto isShown = [&] { return list.displayed().rows.contains(pinned); };
    // Closed means that the header is the first item, can be folded and is folded, and that the
    // pinned note has no row. The check for an empty list must stay ahead of items[0].
    const bool isClosed = waitFor([&] {
        const QList<NoteListItem> &items = list.displayed().items;
        return !items.isEmpty() && items[0].id == NoteListItem::pinnedHeader && items[0].collapsible && !items[0].isExpanded && !isShown();
    });
    // The section is still folded when the search starts, so the row can appear only if the search
    // opens it.
    list.setSearchText(u"ピン留め確認"_s);
    const bool isFound = waitFor(isShown);
    report(u"一覧のピン留め見出しを折りたため、検索中は自動で開く"_s, isClosed && isFound, u"header=%1 search=%2"_s.arg(isClosed).arg(isFound));
    list.setPinnedExpanded(true);
}

} // namespace

void Sections::workspaceLists()
{
    changedFiles();
    orderOfAScan();
    switchingWhileLoading();
    pinnedSection();
}
