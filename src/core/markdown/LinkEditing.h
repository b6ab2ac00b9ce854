#pragma once

#include "core/markdown/EditResult.h"

/// Links made of the selection.
namespace LinkEditing {

EditResult link(TextRange selection, QStringView text);
EditResult wikiLink(TextRange selection, QStringView text);
/// The Markdown of a link, or nothing when the parts don't make one. `original` is the link that it replaces.
std::optional<QString> linkMarkdown(const QString &label, const QString &address, const QString &original);

} // namespace LinkEditing
