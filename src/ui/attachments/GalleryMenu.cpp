#include "ui/attachments/GalleryMenu.h"

#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/commands/FileClipboard.h"
#include "ui/commands/FileManager.h"

#include <QDesktopServices>
#include <QMenu>
#include <QUrl>

namespace {

/// Builds the menu; titles that count say how many files are meant.
class Builder {
public:
    Builder(QMenu &menu, Workspace &workspace, GalleryModel &gallery, const ListedAttachment &clicked, const GalleryRequests &requests)
        : m_menu(menu), m_workspace(workspace), m_gallery(gallery), m_clicked(clicked), m_requests(requests), m_files(gallery.selection())
    {
    }

    void fill()
    {
        const bool isOne = m_files.size() == 1;
        if (m_gallery.filter() == AttachmentFilter::Trash) {
            addLooking();
            m_menu.addSeparator();
            add(isOne ? interfaceText(u"戻す") : counted(u" 件を戻す"), restoring());
            add(isOne ? interfaceText(u"完全に削除…") : counted(u" 件を完全に削除…"), m_requests.removeSelected);
        } else if (isOne) {
            fillForOne();
        } else {
            addLooking();
            addCopying(counted(u" 件をコピー"), counted(u" 件のパス名をコピー"));
            m_menu.addSeparator();
            add(counted(u" 件を削除"), m_requests.removeSelected);
        }
    }

private:
    void fillForOne()
    {
        const QString file = m_clicked.file.path;
        if (m_clicked.isRecognisedHit)
            add(interfaceText(u"検索箇所を表示"), [look = m_requests.look, file, terms = m_gallery.searchTerms()] { look(file, terms); });
        addLooking([this, file] {
            add(interfaceText(u"別のアプリで開く"), [file] { QDesktopServices::openUrl(QUrl::fromLocalFile(file)); });
        });
        addCopying(interfaceText(u"コピー"), interfaceText(u"パス名をコピー"));
        add(interfaceText(u"名前を変更…"), [&workspace = m_workspace, file] { workspace.naming().ask(file); });
        m_menu.addSeparator();
        add(interfaceText(u"このファイルを使っているメモを探す"), [&workspace = m_workspace, name = m_clicked.file.name] { workspace.list().searchAllNotes(name.toLower()); });
        m_menu.addSeparator();
        add(interfaceText(u"削除"), m_requests.removeSelected);
    }
    void addLooking(const std::function<void()> &addBetween = [] {})
    {
        add(interfaceText(u"クイックルック"), [look = m_requests.look, file = m_clicked.file.path] { look(file, {}); });
        addBetween();
        add(interfaceText(u"Finderで表示"), [files = m_files] { FileManager::show(files); });
    }
    void addCopying(const QString &copy, const QString &copyPaths)
    {
        add(copy, [files = m_files] { FileClipboard::copyFiles(files); });
        add(copyPaths, [files = m_files] { FileClipboard::copyPaths(files); });
    }
    std::function<void()> restoring() const
    {
        return [&workspace = m_workspace, &gallery = m_gallery, files = m_files] {
            gallery.select({});
            workspace.files().restore(files);
        };
    }
    QString counted(QStringView title) const { return QString::number(m_files.size()) + interfaceText(title); }
    void add(const QString &title, std::function<void()> act) { m_menu.addAction(title, &m_gallery, std::move(act)); }

    QMenu &m_menu;
    Workspace &m_workspace;
    GalleryModel &m_gallery;
    const ListedAttachment &m_clicked;
    const GalleryRequests &m_requests;
    const QStringList m_files;
};

} // namespace

void fillGalleryMenu(QMenu &menu, Workspace &workspace, GalleryModel &gallery, const ListedAttachment &clicked, const GalleryRequests &requests)
{
    Builder(menu, workspace, gallery, clicked, requests).fill();
}
