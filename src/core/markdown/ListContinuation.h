#pragma once

#include "base/Pattern.h"

#include <QString>

#include <optional>

/// Recognises the list, task and quote markers that lines start with, and tells how the next line goes on.
namespace ListContinuation {

enum class Kind { Bullet, Ordered, Task, Quote };

struct Match {
    struct Ordered {
        QString indent;
        int number = 1;
        friend bool operator==(const Ordered &, const Ordered &) = default;
    };

    qsizetype prefixLength = 0;       ///< indentation, marker, box and the blanks behind them
    QString nextPrefix;               ///< what a continued item on the next line starts with
    std::optional<QString> outdented; ///< the marker of an empty item one level further out; nothing when it has no indentation
    bool isQuote = false;
    std::optional<Ordered> ordered;

    friend bool operator==(const Match &, const Match &) = default;
};

/// The largest number that a list marker can carry; a longer one would be plain text.
inline constexpr int largestNumber = 999'999'999;

/// The marker that `line` (without its terminator) starts with.
std::optional<Match> match(QStringView line);

/// What a line becomes whose marker was typed once more behind the one that Return has put there. `above`: the line before it.
std::optional<QString> retyped(QStringView line, QStringView above);

/// The same for a line whose text was indented there, as one types it that goes on with the item above; `typed` comes next.
std::optional<QString> goingOn(QStringView line, QChar typed, QStringView above);

struct Split {
    QStringView indent;
    QStringView body;
};
/// A line's indentation, and its text behind the list marker if it has one.
Split split(QStringView line);

/// The line of an ordered item with another number.
QString withNumber(QStringView line, int number);

/// The kind of marker that the line starts with.
std::optional<Kind> kind(QStringView line);

} // namespace ListContinuation
