#pragma once

#include "core/markdown/InlineSpan.h"

#include <array>

/// A look that people give to letters: how it is written, what a page makes of it, and what asks for it.
struct InlineStyle {
    InlineSpan::Kind kind;
    QStringView sign;      ///< as commands write it on both sides
    QStringView otherSign; ///< also read; empty without one
    QStringView element;   ///< in HTML
    QStringView command;   ///< its name in the table of commands
};

/// All that is particular to one style, but for its look, its button and the pattern that finds it.
namespace InlineStyles {

using Kind = InlineSpan::Kind;

/// The outer ones first, as marks are written that begin at the same letter.
inline constexpr std::array<InlineStyle, 5> all{{
    {Kind::Highlight, u"==", u"", u"mark", u"mdHighlight"},
    {Kind::Strike, u"~~", u"", u"del", u"mdStrikethrough"},
    {Kind::Bold, u"**", u"__", u"strong", u"mdBold"},
    {Kind::Italic, u"*", u"_", u"em", u"mdItalic"},
    {Kind::Code, u"`", u"", u"code", u"mdInlineCode"},
}};

/// Nothing for links and the like.
constexpr const InlineStyle *of(Kind kind)
{
    for (const InlineStyle &style : all) {
        if (style.kind == kind)
            return &style;
    }
    return nullptr;
}

/// By the sign that commands write.
constexpr const InlineStyle *written(QStringView sign)
{
    for (const InlineStyle &style : all) {
        if (style.sign == sign)
            return &style;
    }
    return nullptr;
}

inline constexpr size_t markCount = [] {
    size_t count = 0;
    for (const InlineStyle &style : all)
        count += style.kind == Kind::Code ? 0 : style.otherSign.isEmpty() ? 1 : 2;
    return count;
}();
/// All that is read as a mark of them, but for backticks: nothing between these is one. Longer ones come first.
inline constexpr std::array<QStringView, markCount> marks = [] {
    std::array<QStringView, markCount> marks;
    size_t next = 0;
    for (const qsizetype length : {2, 1}) {
        for (const InlineStyle &style : all) {
            for (const QStringView sign : {style.sign, style.otherSign}) {
                if (style.kind != Kind::Code && sign.size() == length)
                    marks[next++] = sign;
            }
        }
    }
    return marks;
}();

inline constexpr std::array<bool, 128> signs = [] {
    std::array<bool, 128> signs{};
    for (const QStringView mark : marks)
        signs[mark.utf16()[0]] = true;
    return signs;
}();
/// Whether marks consist of it.
constexpr bool isSign(QChar unit) { return unit.unicode() < signs.size() && signs[unit.unicode()]; }

/// Several of them at once.
class Set {
public:
    constexpr bool has(Kind kind) const { return (m_bits & bit(kind)) != 0; }
    constexpr void set(Kind kind, bool isOn = true) { m_bits = isOn ? m_bits | bit(kind) : m_bits & ~bit(kind); }
    constexpr bool isEmpty() const { return m_bits == 0; }
    friend constexpr bool operator==(Set, Set) = default;

private:
    static constexpr quint32 bit(Kind kind) { return 1U << int(kind); }
    quint32 m_bits = 0;
};

} // namespace InlineStyles
