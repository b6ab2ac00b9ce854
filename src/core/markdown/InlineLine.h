#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>
#include <vector>

/// A line's text as characters with styles instead of markers between them.
///
/// Commands change the styles and write the line back; the markers come out in one order, so that they never collide.
struct InlineLine {
    enum Layer : quint8 { Bold = 1, Italic = 2, Strike = 4, Highlight = 8, Code = 16 };

    /// A UTF-16 unit that isn't part of a marker.
    struct Unit {
        qsizetype offset = 0; ///< in the text that was read
        char16_t character = 0;
        quint8 layers = 0;
    };

    struct Written {
        QString text;
        std::vector<qsizetype> startOf; ///< for each unit, where it begins in `text`, inside any markers
        std::vector<qsizetype> endOf;
    };

    std::vector<Unit> units;
    std::vector<TextRange> spans; ///< with their markers, in the text that was read
    bool codeMode = false;        ///< read for inline code: other markers are plain characters
    bool allowUnderscore = false; ///< "_" marks emphasis, too

    static InlineLine emphasis(QStringView body, bool allowUnderscore);
    static InlineLine code(QStringView body);

    /// White space at the ends of a styled run can't carry the style.
    static bool isWhite(char16_t unit);

    /// The line with markers, or nothing when no markers say what the styles say (a star in the text may come to stand
    /// where it would be read as a marker).
    std::optional<Written> written() const;
    /// The same with markers that are renewed in a part of `text` only, as far as its styles reach; the rest stays as it was written.
    std::optional<Written> written(QStringView text, TextRange part) const;
    /// Whether a text with markers says the same.
    bool isSaidBy(QStringView text) const { return trimmed().readsBackFrom(text); }
    /// A part of the line, by the places in the text that was read.
    InlineLine unitsIn(TextRange part) const;

private:
    bool readsBackFrom(QStringView text) const;
    InlineLine trimmed() const;
    Written withEmphasis() const;
    Written withCode(qsizetype shortestFence) const;
};
