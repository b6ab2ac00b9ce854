#pragma once

#include <QStringList>

/// What a note would be called if it had no title.
namespace TitleSuggestion {

/// "--suggest-title NOTE". Answers the exit status.
int run(const QStringList &operands);

} // namespace TitleSuggestion
