/*
 * Judges and rewrites single addresses from their text alone; nothing is looked up on the network.
 */
#include "core/markdown/WebAddress.h"

#include "base/Pattern.h"

#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

bool WebAddress::isWeb(QStringView text)
{
    // A blank anywhere means that the text is more than an address, so it is turned down before
    // the parse.
    if (!text.startsWith(u"http", Qt::CaseInsensitive) || std::ranges::any_of(text, [](QChar unit) { return unit.isSpace(); }))
        return false;
    const QUrl url(text.toString());
    return (url.scheme() == u"http" || url.scheme() == u"https") && !url.host().isEmpty();
}

QString WebAddress::withScheme(const QString &text)
{
    static const Pattern host(uR"(^(?:www\.|(?=[^/]+/))(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}(?::\d+)?(?:/\S*)?$)"_s);
    return host.occursIn(text) ? u"https://"_s + text : text;
}

QString WebAddress::linkTarget(const QString &address)
{
    int open = 0;
    bool isPaired = true;
    // The depth must stay at 0 or 1 and end at 0. "a(b)" is kept; "a(b(c))" reaches 2 and "a)b("
    // falls to -1, so all parentheses in those two are encoded.
    for (const QChar unit : address) {
        open += (unit == u'(') - (unit == u')');
        // A pair within a pair ends the link too early as well.
        isPaired &= open == 0 || open == 1;
    }
    QString target;
    for (const QChar unit : address) {
        if (unit.isSpace())
            target += u"%20";
        else if (unit == u'(' && (!isPaired || open != 0))
            target += u"%28";
        else if (unit == u')' && (!isPaired || open != 0))
            target += u"%29";
        else
            target += unit;
    }
    return target;
}

bool WebAddress::runs(QStringView address)
{
    // Browsers skip blanks in a scheme.
    QString scheme = address.first(std::max(address.indexOf(u':'), qsizetype(0))).toString().toLower();
    // Control characters go as well, so a tab inside "javascript:" doesn't hide it.
    scheme.removeIf([](QChar unit) { return unit.unicode() <= u' '; });
    return scheme == u"javascript" || scheme == u"vbscript" || scheme == u"data";
}
