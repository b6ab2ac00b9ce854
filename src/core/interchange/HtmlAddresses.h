#pragma once

#include <QString>

/// The addresses in a note's page.
namespace HtmlAddresses {

/// The page for a place away from its note: what it shows and links to in the note's folder, it names by whole addresses.
QString absolute(const QString &page, const QString &folder);

} // namespace HtmlAddresses
