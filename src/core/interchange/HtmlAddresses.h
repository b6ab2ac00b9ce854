#pragma once

#include <QString>

/// The addresses in a note's page.
namespace HtmlAddresses {

/// The page for a place away from its note: what it shows and links to in the note's folder, it names by whole addresses.
QString absolute(const QString &page, const QString &folder);

/// The file that an address in a page means, for a note in that folder; empty for what lies elsewhere, or can't be read to its
/// end.
QString localFile(const QString &address, const QString &folder);

} // namespace HtmlAddresses
