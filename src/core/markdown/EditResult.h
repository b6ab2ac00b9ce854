#pragma once

#include "base/TextRange.h"

#include <QStringBuilder>

#include <optional>

/// One replacement in a note's text.
struct TextReplacement {
    TextRange range; ///< of the text before the edit
    QString text;

    /// By how much the text grows.
    qsizetype growth() const { return text.size() - range.length; }
    QString appliedTo(QStringView whole) const { return whole.first(range.location) % text % whole.sliced(range.end()); }
    /// The same change without what it leaves as it is at both ends.
    TextReplacement withoutCommonEnds(QStringView whole) const;
    friend bool operator==(const TextReplacement &, const TextReplacement &) = default;
};

/// What an editing command answers. A command that doesn't apply answers no result at all, and the editor does its
/// default; a result without an edit only sets the selection (the key is used up).
struct EditResult {
    std::optional<TextReplacement> edit;
    TextRange selection; ///< in the text after the edit

    friend bool operator==(const EditResult &, const EditResult &) = default;
};
