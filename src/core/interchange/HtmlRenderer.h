#pragma once

#include <QString>

/// A note as a web page that looks like it.
///
/// What the note says only ever becomes text there: no tag, no script, and no address that runs.
namespace HtmlRenderer {

/// The whole page.
QString document(const QString &title, const QString &markdown);
/// What stands in the page's article.
QString body(const QString &markdown);

} // namespace HtmlRenderer
