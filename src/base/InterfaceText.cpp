#include "base/InterfaceText.h"

#include "base/Pattern.h"

using namespace Qt::StringLiterals;

QString interfaceText(QStringView key)
{
    // The spaces around a Latin name go with it: what takes its place is Japanese.
    static const Pattern foreign(u"(?<![A-Za-z]) ?(?:(Finder)|(Mac))(?![A-Za-z]) ?|(プレビュー)(?=で開く)"_s);
    return foreign.replace(key, [](const Pattern::Match &match) {
        if (match.group(1))
            return u"ファイルマネージャー"_s;
        if (match.group(3))
            return u"標準のアプリ"_s;
        return u"コンピュータ"_s;
    });
}
