/*
 * Fills the menu from the model's selection, the clicked file and the filter. Most entries act on
 * the whole selection, while previewing, renaming and searching for notes use the clicked file.
 * Actions run after this function has returned, so they hold copies of paths and callbacks instead
 * of references to its locals or to the list entry.
 */
#include "ui/attachments/GalleryMenu.h"

#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/commands/FileClipboard.h"
#include "ui/desktop/FileManager.h"
#include "ui/desktop/OtherPrograms.h"

#include <QMenu>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// What finds the notes with this name: before a word, "-" would leave them out.
QString searchFor(const QString &fileName)
{
    // Hits hyphens at the start or after a space, ordinary or ideographic: "-Draft -2-b.pdf"
    // becomes "draft 2-b.pdf", where the hyphen after the 2 stays.
    static const QRegularExpression leavesOut(u"(?<![^ \u3000])[-\uFF0D]+"_s);
    return fileName.toLower().remove(leavesOut);
}

} // namespace

void fillGalleryMenu(QMenu &menu, Workspace &workspace, GalleryModel &gallery, const ListedAttachment &clicked, const GalleryRequests &requests)
{
    const QStringList files = gallery.selection();
    const QString file = clicked.file.path;
    const bool isOne = files.size() == 1, isTrash = gallery.filter() == AttachmentFilter::Trash;
    const auto add = [&](const QString &title, std::function<void()> act) { menu.addAction(title, &gallery, std::move(act)); };
    // One file gets the plain title, several get their number in front, as in "3 件を削除".
    const auto titled = [&](QStringView forOne, QStringView forSeveral) {
        return isOne ? interfaceText(forOne) : QString::number(files.size()) + interfaceText(forSeveral);
    };

    if (clicked.isRecognisedHit && isOne && !isTrash)
        add(interfaceText(u"検索箇所を表示"), [look = requests.look, file, terms = gallery.searchTerms()] { look(file, terms); });
    add(interfaceText(u"クイックルック"), [look = requests.look, file] { look(file, {}); });
    if (isOne && !isTrash)
        add(interfaceText(u"別のアプリで開く"), [file] { OtherPrograms::open(file); });
    add(interfaceText(u"Finderで表示"), [files] { FileManager::show(files); });

    if (isTrash) {
        menu.addSeparator();
        // The selection is emptied first; `files` is the action's own copy and stays whole.
        add(titled(u"戻す", u" 件を戻す"), [&workspace, &gallery, files] {
            gallery.select({});
            workspace.files().restore(files);
        });
        // The menu of the trash ends here, so copying, renaming and searching for notes aren't
        // offered in it.
        return add(titled(u"完全に削除…", u" 件を完全に削除…"), requests.removeSelected);
    }
    add(titled(u"コピー", u" 件をコピー"), [files] { FileClipboard::copyFiles(files); });
    add(titled(u"パス名をコピー", u" 件のパス名をコピー"), [files] { FileClipboard::copyPaths(files); });
    if (isOne) {
        add(interfaceText(u"名前を変更…"), [&workspace, file] { workspace.naming().ask(file); });
        menu.addSeparator();
        add(interfaceText(u"このファイルを使っているメモを探す"), [&workspace, name = clicked.file.name] { workspace.list().searchAllNotes(searchFor(name)); });
    }
    menu.addSeparator();
    add(titled(u"削除", u" 件を削除"), requests.removeSelected);
}
