#pragma once

#include <QString>

/// Addresses as links hold them.
namespace WebAddress {

/// Whether the whole text is the address of something on the web.
bool isWeb(QStringView text);
/// With the scheme that people leave out, as in "example.org/page"; anything else as it is.
QString withScheme(const QString &text);
/// The address so written that a Markdown link ends where it shall: without blanks, and with parentheses only in pairs.
QString linkTarget(const QString &address);
/// Whether the address is itself a program or a page ("javascript:"), which whoever follows it would run.
bool runs(QStringView address);

} // namespace WebAddress
