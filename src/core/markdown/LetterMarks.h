#pragma once

#include "core/markdown/Letters.h"

#include <optional>

/// Writes letters with marks that say what lies around them. Every stretch that didn't change keeps its own.
namespace LetterMarks {

struct Written {
    QString text; ///< in place of the part that was read
    std::vector<qsizetype> startOf; ///< for each letter, where it stands in `text`
    qsizetype caret = 0;

    qsizetype endOf(size_t letter) const { return startOf[letter] + 1; }
};

/// Where the caret goes: before a letter, and if it can among these marks.
struct Caret {
    size_t letter = 0;
    Letters::Marks marks;
};

/// Nothing where no marks can say it.
std::optional<Written> written(const Letters &letters, const Caret &caret = {});
/// The same with styles that are written anew all around some letters.
std::optional<Written> renewed(const Letters &letters, size_t first, size_t end);
/// With what lies around, whatever it reads as.
Written asMeant(Letters letters, const Caret &caret = {});

} // namespace LetterMarks
