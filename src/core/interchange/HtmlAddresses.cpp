#include "core/interchange/HtmlAddresses.h"

#include "base/LocalFile.h"
#include "base/Pattern.h"
#include "core/interchange/HtmlText.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/EmbeddedFile.h"

#include <QFileInfo>
#include <QStringBuilder>
#include <QUrl>

namespace {

/// The file that the editor shows for a target.
QString file(const QString &target, const QString &folder)
{
    const QString path = LinkPath::resolve(target, folder).value_or(target);
    return QFileInfo::exists(path) ? path : EmbeddedFile::find(target, folder).value_or(path);
}

/// A pipe, for instance: whoever reads it waits until somebody writes into it.
bool isEndless(const QString &path)
{
    const QFileInfo file(path);
    return file.exists() && !file.isFile() && !file.isDir();
}

} // namespace

QString HtmlAddresses::localFile(const QString &address, const QString &folder)
{
    const QString path = !LinkPath::hasScheme(address) ? file(address, folder) : ::localFile(QUrl(address)).value_or(QString());
    return isEndless(path) ? QString() : path;
}

QString HtmlAddresses::absolute(const QString &page, const QString &folder)
{
    // What a note says holds no quotes and brackets, so these are tags.
    static const Pattern address(uR"~(<(?:a href|img src)="([^"#][^"]*)")~");
    return address.replace(page, [&](const Pattern::Match &match) -> QString {
        const QString target = HtmlText::decoded(match.text(1));
        const bool hasScheme = LinkPath::hasScheme(target);
        const QUrl url = hasScheme ? QUrl(target) : QUrl::fromLocalFile(file(target, folder));
        const QStringView tag = match.text().chopped(match.text(1).size() + 1);
        if (isEndless(::localFile(url).value_or(QString())))
            return tag % u'"';
        if (hasScheme)
            return match.text().toString();
        return tag % HtmlText::escaped(QString::fromLatin1(url.toEncoded())) % u'"';
    });
}
