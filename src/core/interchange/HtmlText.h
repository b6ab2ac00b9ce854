#pragma once

#include <QString>

/// Text as HTML writes it.
namespace HtmlText {

/// The characters that "&amp;", "&#38;" and their like stand for. An unknown reference stays as it is.
QString decoded(QStringView html);

/// A text so written that it is nothing but text, between tags and in an attribute's double quotes.
QString escaped(QStringView text);
/// The text without the characters that no page may hold.
QString withoutForbidden(QString text);

} // namespace HtmlText
