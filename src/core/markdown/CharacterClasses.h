#pragma once

#include "base/Trim.h"

#include <QStringView>

#include <unicode/uchar.h>
#include <unicode/utf16.h>

/// The character classes of the patterns, for scanners that must agree with them.
namespace CharacterClasses {

constexpr char32_t none = 0xFFFFFFFF; ///< beyond an end of the text; belongs to no class

/// A zero beyond the end.
inline char16_t unitAt(QStringView text, qsizetype offset) { return offset < text.size() ? text[offset].unicode() : u'\0'; }

inline char32_t at(QStringView text, qsizetype offset)
{
    if (offset >= text.size())
        return none;
    const char16_t unit = text[offset].unicode();
    if (U16_IS_LEAD(unit) && offset + 1 < text.size() && U16_IS_TRAIL(text[offset + 1].unicode()))
        return U16_GET_SUPPLEMENTARY(unit, text[offset + 1].unicode());
    return unit;
}

inline char32_t before(QStringView text, qsizetype offset)
{
    if (offset <= 0)
        return none;
    const char16_t unit = text[offset - 1].unicode();
    if (U16_IS_TRAIL(unit) && offset > 1 && U16_IS_LEAD(text[offset - 2].unicode()))
        return U16_GET_SUPPLEMENTARY(text[offset - 2].unicode(), unit);
    return unit;
}

/// Whether a backslash makes the sign there text; one that is text itself doesn't.
inline bool isEscaped(QStringView text, qsizetype offset)
{
    qsizetype start = offset;
    while (start > 0 && text[start - 1] == u'\\')
        --start;
    return (offset - start) % 2 == 1;
}

/// "\s"
inline bool isSpace(char32_t character)
{
    if (character < 0x80)
        return character == ' ' || (character >= '\t' && character <= '\r');
    return character != none && u_isUWhiteSpace(UChar32(character));
}

/// "\w"
inline bool isWord(char32_t character)
{
    if (character < 0x80)
        return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z')
            || (character >= '0' && character <= '9') || character == '_';
    if (character == none)
        return false;
    return u_isUAlphabetic(UChar32(character)) || character == 0x200C || character == 0x200D
        || (U_GET_GC_MASK(UChar32(character)) & (U_GC_M_MASK | U_GC_ND_MASK | U_GC_PC_MASK));
}

/// "\d"
inline bool isDigit(char32_t character)
{
    if (character < 0x80)
        return character >= '0' && character <= '9';
    return character != none && u_charType(UChar32(character)) == U_DECIMAL_DIGIT_NUMBER;
}

/// "[\p{L}\p{N}\p{M}_\-]"
inline bool isTagCharacter(char32_t character)
{
    if (character < 0x80)
        return isWord(character) || character == '-';
    return character != none && (U_GET_GC_MASK(UChar32(character)) & (U_GC_L_MASK | U_GC_N_MASK | U_GC_M_MASK));
}

/// Where "[ \t]*" ends.
inline qsizetype skipBlanks(QStringView text, qsizetype from)
{
    while (from < text.size() && Trim::isSpaceOrTab(text[from].unicode()))
        ++from;
    return from;
}

/// "$": the end, or a last terminator before it.
inline bool isAtEnd(QStringView text, qsizetype offset)
{
    const qsizetype rest = text.size() - offset;
    return rest == 0 || (rest == 1 && Trim::isNewline(text[offset].unicode())) || (rest == 2 && text.endsWith(u"\r\n"));
}

} // namespace CharacterClasses
