#include "base/InterfaceText.h"

#include "base/Pattern.h"

using namespace Qt::StringLiterals;

namespace {

/// "⌥⌘" as "Ctrl+Alt+", in the order in which menus here name them.
QString keyNames(QStringView signs)
{
    QString names;
    for (const auto &[sign, name] : {std::pair(u'⌃', u"Meta+"_s), std::pair(u'⌘', u"Ctrl+"_s), std::pair(u'⌥', u"Alt+"_s),
                                     std::pair(u'⇧', u"Shift+"_s), std::pair(u'⌫', u"Backspace"_s)}) {
        if (signs.contains(sign))
            names += name;
    }
    return names;
}

} // namespace

QString interfaceText(QStringView key)
{
    // The spaces around a Latin name go with it: what takes its place is Japanese.
    static const Pattern foreign(u"[⌃⌥⇧⌘]+⌫?|(?<![A-Za-z]) ?(?:(Finder)|(Mac))(?![A-Za-z]) ?|(プレビュー)(?=で開く)"_s);
    return foreign.replace(key, [](const Pattern::Match &match) {
        if (match.group(1))
            return u"ファイルマネージャー"_s;
        if (match.group(3))
            return u"標準のアプリ"_s;
        return match.group(2) ? u"コンピュータ"_s : keyNames(match.text());
    });
}
