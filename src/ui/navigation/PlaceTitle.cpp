/*
 * Turns a place of the sidebar into its name in the interface: the last part of the path for
 * folders and tags, a fixed text for the others.
 */
#include "ui/navigation/PlaceTitle.h"

#include "base/InterfaceText.h"

QString placeTitle(const std::optional<SidebarItem> &place)
{
    using Kind = SidebarItem::Kind;
    if (!place)
        return {};
    switch (place->kind) {
    case Kind::Folder: return place->value.section(u'/', -1, -1, QString::SectionSkipEmpty);
    case Kind::Tag: {
        const QString name = place->value.section(u'/', -1, -1, QString::SectionSkipEmpty);
        // "work/urgent" becomes "#urgent". A value of nothing but slashes has no last part, so it
        // is shown whole.
        return u'#' + (name.isEmpty() ? place->value : name);
    }
    case Kind::AllNotes: return interfaceText(u"すべてのメモ");
    case Kind::Unfiled: return interfaceText(u"未分類");
    case Kind::Pinned: return interfaceText(u"ピン留め");
    case Kind::Tasks: return interfaceText(u"未完了");
    case Kind::Files: return interfaceText(u"添付ファイル");
    case Kind::Archive: return interfaceText(u"アーカイブ");
    case Kind::Trash: return interfaceText(u"ゴミ箱");
    case Kind::Templates: return interfaceText(u"テンプレート");
    }
    return {};
}
