#include "base/PortableName.h"

#include <QStringList>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

/// Other systems call their devices so, with any extension.
bool isDevice(const QString &name)
{
    static const QStringList devices{u"aux"_s, u"con"_s, u"nul"_s, u"prn"_s};
    const QString known = name.toLower();
    const bool isPort = known.size() == 4 && (known.startsWith(u"com"_s) || known.startsWith(u"lpt"_s)) && known[3] >= u'1' && known[3] <= u'9';
    return isPort || devices.contains(known);
}

} // namespace

QString portableName(const QString &name)
{
    QString result = name;
    for (QChar &sign : result) {
        if (sign < u' ' || u"?\"*|<>\\:"_s.contains(sign))
            sign = u'-';
    }
    const QString first = result.section(u'.', 0, 0);
    if (isDevice(first))
        result.insert(first.size(), u'-');
    if (result.endsWith(u'.') || result.endsWith(u' '))
        result.back() = u'-';
    return result;
}

std::optional<QString> portableInstead(const QString &path, int error)
{
    // Some drives say that there is nothing of such a name, and servers only that it didn't work.
    constexpr int answers[] = {EINVAL, ENOENT, EPERM};
    const QString portable = FileNames::folderOf(path) + u'/' + portableName(FileNames::fileName(path));
    const bool mayHelp = portable != path && std::ranges::find(answers, error) != std::end(answers);
    return mayHelp ? std::optional(portable) : std::nullopt;
}
