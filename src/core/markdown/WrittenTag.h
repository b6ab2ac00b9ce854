#pragma once

#include <QString>
#include <QStringList>

/// How a tag gets into a note: most as a word of the text, some only as front matter.
namespace WrittenTag {

/// Whether a tag is all there when it is written into the text.
bool fitsText(const QString &tag);
/// Front matter with these tags, without a line end behind it.
QString frontMatter(const QStringList &tags);

} // namespace WrittenTag
