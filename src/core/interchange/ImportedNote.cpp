#include "core/interchange/ImportedNote.h"

#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/interchange/WholeLineBold.h"

#include <QCryptographicHash>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A line as it compares to a title.
QString plain(const QString &line)
{
    static const Pattern headingMarker(uR"(^#{1,6}\s+)");
    const QString text = headingMarker.replace(line, [](const Pattern::Match &) { return QString(); });
    return Trim::blanks(withoutWholeLineBold(text)).toString();
}

QString tagLine(const QStringList &tags)
{
    QStringList words;
    for (const QString &tag : tags)
        words.append(u'#' + tag.simplified().replace(u' ', u'_'));
    return words.join(u' ');
}

} // namespace

QString ImportedNote::resourceKey(const QByteArray &data)
{
    return QString::fromLatin1(QCryptographicHash::hash(data, QCryptographicHash::Md5).toHex());
}

QString ImportedNote::text(const QString &title, const QStringList &tags, const QString &body)
{
    QStringList lines = body.split(u'\n');
    if (!title.isEmpty() && plain(lines.first()) == title) {
        lines.removeFirst();
        const auto text = std::ranges::find_if_not(lines, [](const QString &line) { return Trim::blanks(line).isEmpty(); });
        lines.erase(lines.begin(), text);
    }
    const QString rest = lines.join(u'\n');

    QStringList head;
    if (!title.isEmpty())
        head.append(u"# "_s + title);
    if (!tags.isEmpty())
        head.append(tagLine(tags));
    if (!head.isEmpty() && !rest.isEmpty())
        head.append(QString());
    return (head + (rest.isEmpty() ? QStringList() : QStringList(rest))).join(u'\n') + u'\n';
}
