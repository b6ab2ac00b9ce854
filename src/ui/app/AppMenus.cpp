#include "ui/app/AppMenus.h"

#include "base/AppIdentity.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "base/AppSettings.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/app/LicenseWindow.h"
#include "ui/app/NoteShareMenu.h"
#include "ui/commands/Commands.h"
#include "ui/writing/EditorView.h"
#include "ui/navigation/TemplateMenu.h"
#include "ui/theme/EditorTheme.h"

#include <QAbstractScrollArea>
#include <QDesktopServices>
#include <QMenuBar>

using namespace Qt::StringLiterals;

namespace {

/// A command with its title; without either a line between groups.
struct Item {
    const char *command = nullptr;
    QStringView title = {};
};

void add(QMenu *menu, std::initializer_list<Item> items)
{
    for (const Item &item : items) {
        if (item.command)
            Commands::addAction(menu, QString::fromLatin1(item.command), interfaceText(item.title));
        else
            menu->addSeparator();
    }
}

/// An item whose title says what it will do.
void addRetitled(QMenu *menu, const QString &command, std::function<QString()> title)
{
    QAction *action = Commands::addAction(menu, command, title());
    QObject::connect(menu, &QMenu::aboutToShow, action, [action, title = std::move(title)] { action->setText(title()); });
}

void fillRecentFolders(QMenu *menu, Workspace &workspace)
{
    menu->clear();
    for (const QString &folder : workspace.recentFolders()) {
        menu->addAction(FileNames::display(folder).replace(u'&', u"&&"_s), &workspace,
                        [&workspace, folder] { workspace.openChosenFolder(folder, false); });
    }
    menu->addSeparator();
    menu->addAction(interfaceText(u"メニューを消去"), &workspace, &Workspace::clearRecentFolders);
}

void fillFileMenu(QMenu *menu, Workspace &workspace)
{
    add(menu, {{"newNote", u"新規メモ"}});
    QMenu *templates = menu->addMenu(interfaceText(u"テンプレートから新規メモ"));
    QObject::connect(templates, &QMenu::aboutToShow, templates, [templates, &workspace] {
        templates->clear();
        TemplateMenu::fill(*templates, workspace);
    });
    add(menu, {{"newFolder", u"新規フォルダ"}, {}, {"quickOpen", u"メモを素早く開く…"}, {"openFolder", u"フォルダを開く…"}});
    QMenu *folders = menu->addMenu(interfaceText(u"最近使ったフォルダ"));
    QObject::connect(folders, &QMenu::aboutToShow, folders, [folders, &workspace] { fillRecentFolders(folders, workspace); });
    QObject::connect(menu, &QMenu::aboutToShow, menu, [templates, folders, &workspace] {
        templates->setEnabled(!workspace.root().isEmpty());
        folders->setEnabled(!workspace.recentFolders().isEmpty());
    });
    add(menu, {{}, {"closeWindow", u"閉じる"}, {"save", u"保存"}, {}});
    addRetitled(menu, u"togglePin"_s, [&workspace] {
        const DocumentSession *note = workspace.openNotes().active();
        return interfaceText(note && workspace.isPinned(note->file()) ? u"ピンを外す" : u"ピン留め");
    });
    add(menu, {{"archive", u"アーカイブ"}, {"moveToTrash", u"メモを削除"}, {},
               {"importItems", u"読み込む…"}, {"importAppleNotes", u"Appleのメモから読み込む…"}, {}});
    addExports(*menu);
    add(menu, {{}, {"showSettings", u"設定…"}, {"quit", u"終了"}});
}

void fillEditMenu(QMenu *menu)
{
    add(menu, {{"undo", u"取り消す"}, {"redo", u"やり直す"}, {},
               {"cut", u"カット"}, {"copy", u"コピー"}, {"paste", u"ペースト"}, {"pasteAsPlainText", u"書式なしでペースト"},
               {"selectAll", u"すべてを選択"}, {}});
    add(menu->addMenu(interfaceText(u"検索")),
        {{"find", u"このメモ内を検索…"}, {"findNext", u"次を検索"}, {"findPrevious", u"前を検索"}, {"findAndReplace", u"置換…"}, {},
         {"searchNotes", u"メモを検索"}});
}

void addInspector(QMenu *menu, const Setting<bool> &isShown)
{
    addRetitled(menu, u"toggleOutline"_s, [&isShown] { return interfaceText(isShown.value() ? u"右サイドバーを隠す" : u"右サイドバーを表示"); });
}

void addMarkdownSymbols(QMenu *menu)
{
    add(menu->addMenu(interfaceText(u"Markdownの記号")),
        {{"hideMarkdownSymbols", u"表示しない"}, {"showMarkdownSymbolsAtCaret", u"カーソルのある所だけ"}, {"showMarkdownSymbols", u"常に表示"}});
}

void fillViewMenu(QMenu *menu)
{
    add(menu, {{"toggleSidebar", u"サイドバーを表示／隠す"}});
    addInspector(menu, AppSettings::showsInspector);
    add(menu, {{}});
    add(menu->addMenu(interfaceText(u"並べ替え")),
        {{"sortByTitle", u"タイトル"}, {"sortByModified", u"更新日"}, {"sortByCreated", u"作成日"}});
    add(menu->addMenu(interfaceText(u"順序")), {{"sortAscending", u"昇順"}, {"sortDescending", u"降順"}});
    add(menu, {{"toggleSubfolders", u"サブフォルダのメモを表示"}, {"toggleDateGroups", u"日付で分ける"},
               {"toggleAttachments", u"添付ファイルを表示"}, {}});
    addMarkdownSymbols(menu);
    add(menu, {{}, {"showEditorOnly", u"エディタのみ表示"}, {"showListAndEditor", u"一覧とエディタを表示"}, {"showAllColumns", u"すべて表示"},
               {}, {"goBack", u"戻る"}, {"goForward", u"進む"}});
}

/// For whoever writes in a cell.
void fillTableMenu(QMenu &table, QMenu &format)
{
    add(&table, {{"mdTableAddRowAbove", u"行を上に追加"}, {"mdTableAddRowBelow", u"行を下に追加"}, {"mdTableDeleteRow", u"行を削除"}, {},
                 {"mdTableAddColumnLeft", u"列を左に追加"}, {"mdTableAddColumnRight", u"列を右に追加"}, {"mdTableDeleteColumn", u"列を削除"}, {},
                 {"mdTableAlignLeft", u"左揃え"}, {"mdTableAlignCenter", u"中央揃え"}, {"mdTableAlignRight", u"右揃え"}});
    // Some keys of folding are the table's meanwhile.
    const auto showFoldingKeys = [&format](bool shows) {
        for (const QString &command : {u"toggleFoldAtCaret"_s, u"unfoldAll"_s})
            format.findChild<QAction *>(command)->setShortcuts(shows ? CommandKeys::keys(command) : QList<QKeySequence>());
    };
    QObject::connect(&format, &QMenu::aboutToShow, &table, [&table, showFoldingKeys] {
        table.setEnabled(Commands::state(u"mdTableAddRowBelow"_s).enabled);
        showFoldingKeys(!table.isEnabled());
    });
    QObject::connect(&format, &QMenu::aboutToHide, &table, [showFoldingKeys] { showFoldingKeys(true); });
}

void fillFormatMenu(QMenu *menu)
{
    add(menu, {{"mdHeading1", u"見出し1"}, {"mdHeading2", u"見出し2"}, {"mdHeading3", u"見出し3"}, {"mdHeading4", u"見出し4"},
               {"mdBodyText", u"本文"}, {},
               {"mdBold", u"太字"}, {"mdItalic", u"斜体"}, {"mdStrikethrough", u"取り消し線"}, {"mdHighlight", u"ハイライト"},
               {"mdInlineCode", u"インラインコード"}, {"mdLink", u"リンク"}, {"mdWikiLink", u"メモへのリンク"}, {},
               {"mdBulletList", u"箇条書き"}, {"mdNumberedList", u"番号付きリスト"}, {"mdTaskList", u"チェックリスト"},
               {"mdToggleTaskCheck", u"チェックを切り替え"}, {},
               {"mdMoveLineUp", u"行を上へ移動"}, {"mdMoveLineDown", u"行を下へ移動"}, {"mdQuote", u"引用"}});
    add(menu->addMenu(interfaceText(u"コールアウト")),
        {{"mdCalloutNote", u"補足"}, {"mdCalloutTip", u"ヒント"}, {"mdCalloutImportant", u"重要"}, {"mdCalloutWarning", u"警告"},
         {"mdCalloutCaution", u"注意"}});
    add(menu, {{"mdCodeBlock", u"コードブロック"}, {"mdHorizontalRule", u"区切り線"}, {"mdInsertTable", u"表を挿入"}});
    fillTableMenu(*menu->addMenu(interfaceText(u"表")), *menu);
    add(menu, {{"mdInsertFootnote", u"脚注を挿入"}, {"mdAttachFile", u"ファイルを添付…"}, {},
               {"toggleFoldAtCaret", u"見出しを折りたたむ／広げる"}, {"foldAll", u"すべての見出しを折りたたむ"}, {"unfoldAll", u"すべての見出しを広げる"}});
}

void fillHelpMenu(QMenu *menu)
{
    if (const auto form = AppIdentity::feedbackURL()) {
        menu->addAction(interfaceText(u"フィードバックを送る…"), menu, [form] { QDesktopServices::openUrl(*form); });
        menu->addSeparator();
    }
    menu->addAction(interfaceText(u"ライセンス情報…"), menu, [menu] { LicenseWindow::open(menu->window()->parentWidget()); });
}

} // namespace

void AppMenus::fill(QMenuBar &bar, Workspace &workspace)
{
    fillFileMenu(bar.addMenu(interfaceText(u"ファイル")), workspace);
    fillEditMenu(bar.addMenu(interfaceText(u"編集")));
    fillViewMenu(bar.addMenu(interfaceText(u"表示")));

    QMenu *format = bar.addMenu(interfaceText(u"書式"));
    fillFormatMenu(format);
    const auto enable = [format, &workspace] {
        format->menuAction()->setEnabled(workspace.openNotes().active() && !workspace.list().isAboutFiles());
    };
    QObject::connect(&workspace.openNotes(), &OpenNotes::activeChanged, format, enable);
    QObject::connect(&workspace.list(), &NoteList::placeChanged, format, enable);
    enable();
    fillHelpMenu(bar.addMenu(interfaceText(u"ヘルプ")));
}

void AppMenus::fillForFile(QMenuBar &bar)
{
    QMenu *file = bar.addMenu(interfaceText(u"ファイル"));
    add(file, {{"closeWindow", u"閉じる"}, {"save", u"保存"}, {}});
    addExports(*file);
    add(file, {{}, {"showSettings", u"設定…"}, {"quit", u"終了"}});
    fillEditMenu(bar.addMenu(interfaceText(u"編集")));
    QMenu *view = bar.addMenu(interfaceText(u"表示"));
    addInspector(view, AppSettings::fileWindowShowsInspector);
    addMarkdownSymbols(view);
    fillFormatMenu(bar.addMenu(interfaceText(u"書式")));
    fillHelpMenu(bar.addMenu(interfaceText(u"ヘルプ")));
}
