#include "core/interchange/HtmlAddresses.h"

#include "base/LocalFile.h"
#include "base/Pattern.h"
#include "core/interchange/HtmlText.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/ArchivedFile.h"
#include "core/notes/EmbeddedFile.h"

#include <QFileInfo>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

/// The file that the editor shows for a target.
QString file(const QString &target, const QString &folder)
{
    const QString path = LinkPath::resolve(target, folder).value_or(target);
    if (QFileInfo::exists(path))
        return path;
    if (const auto archived = ArchivedFile::find(folder, [&target](const QString &twin) { return LinkPath::resolve(target, twin); }))
        return *archived;
    return EmbeddedFile::find(target, folder).value_or(path);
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

bool HtmlAddresses::isLocal(const QString &address) { return !LinkPath::hasScheme(address) || QUrl(address).isLocalFile(); }

QString HtmlAddresses::withoutLocalLinks(const QString &page)
{
    // What a note says holds no quotes and brackets, so these are tags.
    static const Pattern link(uR"~(<a href="([^"#][^"]*)")~");
    return link.replace(page, [](const Pattern::Match &match) { return isLocal(HtmlText::decoded(match.text(1))) ? u"<a"_s : match.text().toString(); });
}
