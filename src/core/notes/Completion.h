#pragma once

#include "base/TextRange.h"

#include <QStringList>

#include <optional>

/// What is being typed at the caret and can be completed from a list of names.
struct Completion {
    enum class Kind { Tag, WikiLink, Heading, CodeLanguage };

    Kind kind;
    TextRange range; ///< what a choice replaces; a tag has its "#"
    qsizetype anchor; ///< the character at which the list stands
    QString note = {}; ///< the name of the note whose headings are offered

    /// In a line that isn't code, with the caret at `caret` in it. For code, see `CodeLanguages::typedRange`.
    static std::optional<Completion> at(QStringView line, qsizetype caret);

    friend bool operator==(const Completion &, const Completion &) = default;
};

/// Names to complete with, each on one line. Made once for a list, it answers every key at once.
class CompletionNames {
public:
    CompletionNames() = default;
    explicit CompletionNames(const QStringList &names);

    /// At most 50: those that begin with what was typed, then those that have it elsewhere, both in the order of the list.
    /// Case, width and kind of kana don't matter.
    QStringList matching(QStringView typed) const;
    /// The same for tags, with "#" before what is typed and before each answer. A tag that is typed to its end is none.
    QStringList tagsMatching(QStringView typed) const;

private:
    QStringList m_names;
    mutable QString m_folded; ///< A line for each; made with the first letter, since the list alone takes its time, too.
};
