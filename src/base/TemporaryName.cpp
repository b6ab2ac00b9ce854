/*
 * Builds and reads the names of hidden items: a fixed prefix and random letters, then for replaced
 * files also marks of the known texts and the former name.
 */
#include "base/TemporaryName.h"

#include <QCryptographicHash>
#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView prefix = u".~vantu-";
constexpr int randomLength = 8;
// 8 + 8 = 16, which is also the index of the first separator, since neither part holds a "=".
constexpr qsizetype newLength = prefix.size() + randomLength;
/// As in ".~vantu-abcdefgh=0123456789abcdef+fedcba9876543210=note.md".
constexpr QChar separator = u'=';
constexpr int markLength = 16;

QString mark(const QByteArray &text)
{
    return QString::fromLatin1(QCryptographicHash::hash(text, QCryptographicHash::Sha256).toHex().first(markLength));
}

} // namespace

QString TemporaryName::forNew()
{
    QString name = prefix.toString();
    for (int i = 0; i < randomLength; ++i)
        name += QChar(u'a' + QRandomGenerator::system()->bounded(26));
    return name;
}

QString TemporaryName::forReplaced(const QString &name, const QByteArrayList &known)
{
    QString marks;
    for (const QByteArray &text : known)
        marks += mark(text) + u'+';
    // The name stands last, so it may hold "=" itself; `chopped` drops the "+" after the last
    // mark.
    return forNew() + separator + marks.chopped(1) + separator + name;
}

bool TemporaryName::isOne(QStringView name)
{
    return name.startsWith(prefix) && (name.size() == newLength || (name.size() > newLength && name[newLength] == separator));
}

std::optional<QString> TemporaryName::former(const QString &name)
{
    // The search starts behind the first separator. If there is no second, -1 + 1 gives 0, which
    // means no former name.
    const qsizetype start = isOne(name) ? name.indexOf(separator, newLength + 1) + 1 : 0;
    return start > 0 && start < name.size() ? std::optional(name.sliced(start)) : std::nullopt;
}

bool TemporaryName::isKnown(const QString &name, const QByteArray &text)
{
    return name.section(separator, 1, 1).split(u'+').contains(mark(text));
}
