/*
 * Keeps the paste style in the settings as a word and finds it again by comparing that word with
 * the name of each style. Both directions use name, so they can't drift apart.
 */
#include "ui/media/LinkPasteStyle.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"

using namespace Qt::StringLiterals;

namespace {

// These words are stored: after a change to one, settings that hold the old word read as Title.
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
    const QString stored = AppSettings::pasteStyle.value();
    for (const LinkPasteStyle style : all)
        if (stored == name(style))
            return style;
    // Also for a setting that holds none of the words.
    return LinkPasteStyle::Title;
}

void LinkPasteStyles::setCurrent(LinkPasteStyle style)
{
    AppSettings::pasteStyle.set(name(style));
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
