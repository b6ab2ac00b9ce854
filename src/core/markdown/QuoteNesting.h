#pragma once

#include "base/TextRange.h"

#include <QStringView>

#include <optional>

/// How deep a quote line is nested, and the list item inside it.
struct QuoteNesting {
    enum class List : quint8 { Bullet, Ordered };

    int depth = 1;
    qsizetype markersLength = 0; ///< of the quote markers, from the line's start
    std::optional<List> list;
    qsizetype listMarkStart = 0; ///< within the line
    int listLevel = 0;

    struct Parsed;
    /// Reads the quote markers at the start of a range; nothing when it is no quote line.
    static std::optional<Parsed> parse(QStringView text, TextRange range);

    friend bool operator==(const QuoteNesting &, const QuoteNesting &) = default;
};

struct QuoteNesting::Parsed {
    QuoteNesting nesting;
    qsizetype marker = 0; ///< the quote markers and the list marker, from the line's start
    friend bool operator==(const Parsed &, const Parsed &) = default;
};
