#pragma once

#include "base/Pattern.h"

/// A pattern that is found by a scanner of its own, with the same matches.
///
/// An expression like "a star, anything, a star" looks from every star to the end of the line when none closes it. The
/// scanners remember how far they looked, so any text costs linear time. The functions are those of `Pattern`.
class ScannedPattern {
public:
    using Visitor = std::function<bool(const Pattern::Match &)>;
    /// Visits all matches in order until the visitor answers false.
    using Scanner = std::function<void(QStringView text, const Visitor &visit)>;

    explicit ScannedPattern(Scanner scanner);

    std::optional<Pattern::Match> firstMatch(QStringView text, std::optional<TextRange> range = {}) const;
    QList<Pattern::Match> matches(QStringView text, std::optional<TextRange> range = {}) const;
    void forEach(QStringView text, const Visitor &visit, std::optional<TextRange> range = {}) const;
    bool occursIn(QStringView text) const;
    QString replace(QStringView text, const std::function<QString(const Pattern::Match &)> &replacement) const;

private:
    Scanner m_scanner;
};
