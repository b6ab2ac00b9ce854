#pragma once

#include "core/notes/SearchToken.h"
#include "core/notes/SidebarItem.h"

#include <QStringList>

#include <functional>
#include <optional>

/// The conditions that the search field offers while somebody types.
namespace SearchSuggestions {

/// What a condition is called, and the symbol beside it.
QString label(const SearchToken &token);
QString symbol(const SearchToken &token);

/// What would still narrow the list down: tags after "#", else the other conditions whose names begin with the text.
/// `tagNames`: all tags, the most used first; asked only when needed.
QList<SearchToken> make(const QString &text, const QList<SearchToken> &chosen, const std::optional<SidebarItem> &place,
                        const std::function<QStringList()> &tagNames);

} // namespace SearchSuggestions
