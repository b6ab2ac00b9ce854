#include "core/interchange/HtmlAddresses.h"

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

} // namespace

QString HtmlAddresses::absolute(const QString &page, const QString &folder)
{
    // What a note says holds no quotes and brackets, so these are tags.
    static const Pattern address(uR"~(<(?:a href|img src)="([^"#][^"]*)")~");
    return address.replace(page, [&](const Pattern::Match &match) -> QString {
        const QString target = HtmlText::decoded(match.text(1));
        if (LinkPath::hasScheme(target))
            return match.text().toString();
        const QByteArray url = QUrl::fromLocalFile(file(target, folder)).toEncoded();
        return match.text().chopped(match.text(1).size() + 1) % HtmlText::escaped(QString::fromLatin1(url)) % u'"';
    });
}
