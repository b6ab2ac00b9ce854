#pragma once

#include <QHashFunctions>

#include <algorithm>

/// A range of UTF-16 units in a text.
struct TextRange {
    qsizetype location = 0;
    qsizetype length = 0;

    static constexpr TextRange between(qsizetype start, qsizetype end) { return {start, end - start}; }

    constexpr qsizetype end() const { return location + length; }
    constexpr bool isEmpty() const { return length == 0; }
    constexpr bool contains(qsizetype offset) const { return offset >= location && offset < end(); }
    constexpr bool contains(TextRange other) const { return other.location >= location && other.end() <= end(); }
    /// Whether the two share at least one unit.
    constexpr bool intersects(TextRange other) const
    {
        return std::max(location, other.location) < std::min(end(), other.end());
    }
    /// The shared units; an empty range at the later start when there are none.
    constexpr TextRange intersection(TextRange other) const
    {
        const qsizetype start = std::max(location, other.location);
        return between(start, std::max(start, std::min(end(), other.end())));
    }
    /// The smallest range that holds both.
    constexpr TextRange united(TextRange other) const
    {
        return between(std::min(location, other.location), std::max(end(), other.end()));
    }
    constexpr TextRange shifted(qsizetype delta) const { return {location + delta, length}; }

    friend constexpr bool operator==(TextRange, TextRange) = default;
};

Q_DECLARE_TYPEINFO(TextRange, Q_PRIMITIVE_TYPE);

inline size_t qHash(TextRange range, size_t seed = 0) { return qHashMulti(seed, range.location, range.length); }
