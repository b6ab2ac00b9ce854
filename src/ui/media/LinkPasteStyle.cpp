#include "ui/media/LinkPasteStyle.h"

#include "base/InterfaceText.h"
#include "base/Settings.h"

using namespace Qt::StringLiterals;

namespace {

const QString key = u"link.pasteStyle"_s;

QString name(LinkPasteStyle style)
{
    switch (style) {
    case LinkPasteStyle::Title: return u"title"_s;
    case LinkPasteStyle::Card: return u"preview"_s;
    case LinkPasteStyle::Address: return u"url"_s;
    }
    Q_UNREACHABLE();
}

} // namespace

LinkPasteStyle LinkPasteStyles::current()
{
    const auto stored = Settings::shared().text(key);
    for (const LinkPasteStyle style : all)
        if (stored == name(style))
            return style;
    return LinkPasteStyle::Title;
}

void LinkPasteStyles::setCurrent(LinkPasteStyle style)
{
    Settings::shared().set(key, name(style));
}

QString LinkPasteStyles::label(LinkPasteStyle style)
{
    switch (style) {
    case LinkPasteStyle::Title: return interfaceText(u"テキストリンク");
    case LinkPasteStyle::Card: return interfaceText(u"カード");
    case LinkPasteStyle::Address: return u"URL"_s;
    }
    Q_UNREACHABLE();
}
