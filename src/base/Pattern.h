#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QString>

#include <functional>
#include <memory>
#include <optional>

/// A regular expression of ICU, matched on the text's own UTF-16 units.
///
/// Compiled once and shared by all threads. A pattern that doesn't compile is a fault of the program and ends it.
class Pattern {
public:
    enum Option {
        NoOptions = 0,
        CaseInsensitive = 1,
        Multiline = 2,  ///< "^" and "$" also match at line ends
        DotMatchesAll = 4,
    };

    class Match {
    public:
        Match() = default;
        /// `groups`: the whole match and its groups; location -1 for one that took no part.
        Match(QStringView subject, QList<TextRange> groups) : m_subject(subject), m_groups(std::move(groups)) {}

        TextRange range() const { return m_groups.front(); }
        /// The range of a group, or nothing when it took no part.
        std::optional<TextRange> group(int number) const;
        /// The text of a group; empty when it took no part.
        QStringView text(int number = 0) const;
        /// The same match in a larger text, where the searched one begins at `offset`.
        Match shifted(QStringView subject, qsizetype offset) const;

    private:
        QStringView m_subject;
        QList<TextRange> m_groups;
    };

    explicit Pattern(QStringView pattern, int options = NoOptions);

    /// The first match within `range` (all of the text without one). "^", "$" and look-arounds see only that range.
    std::optional<Match> firstMatch(QStringView text, std::optional<TextRange> range = {}) const;
    QList<Match> matches(QStringView text, std::optional<TextRange> range = {}) const;
    /// Calls `visit` for each match in order until it answers false.
    void forEach(QStringView text, const std::function<bool(const Match &)> &visit, std::optional<TextRange> range = {}) const;
    bool occursIn(QStringView text) const;
    /// Whether the pattern matches the whole text.
    bool matchesWhole(QStringView text) const;
    /// Each match replaced by what `replacement` answers for it.
    QString replace(QStringView text, const std::function<QString(const Match &)> &replacement) const;
    /// The same for matches that were found already, in their order.
    static QString replace(QStringView text, const QList<Match> &matches, const std::function<QString(const Match &)> &replacement);

private:
    struct Compiled;
    std::shared_ptr<Compiled> m_compiled;
};
