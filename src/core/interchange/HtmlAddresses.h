#pragma once

#include <QString>

/// The addresses in a note's page.
namespace HtmlAddresses {

/// Whether it names a file, and not a page of the web or the like.
bool isLocal(const QString &address);

/// The page for readers elsewhere, who have no use for links to files of this computer, and needn't know its folders.
QString withoutLocalLinks(const QString &page);

/// The file that an address in a page means, for a note in that folder; empty for what lies elsewhere, or can't be read to its
/// end.
QString localFile(const QString &address, const QString &folder);

} // namespace HtmlAddresses
