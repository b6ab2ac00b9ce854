#pragma once

#include <QString>

/// Text as HTML writes it.
namespace HtmlText {

/// The characters that "&amp;", "&#38;" and their like stand for. An unknown reference stays as it is.
QString decoded(QStringView html);

} // namespace HtmlText
