#include "base/Characters.h"

#include <unicode/ubrk.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <memory>

namespace {

/// Break iterators are dear to make and serve one thread each; the text is set anew for each question.
UBreakIterator *breaks(UBreakIteratorType type, QStringView text)
{
    struct Close {
        void operator()(UBreakIterator *iterator) const { ubrk_close(iterator); }
    };
    thread_local std::unique_ptr<UBreakIterator, Close> kept[UBRK_WORD + 1];
    std::unique_ptr<UBreakIterator, Close> &iterator = kept[type];
    UErrorCode status = U_ZERO_ERROR;
    if (!iterator)
        iterator.reset(ubrk_open(type, "ja", nullptr, 0, &status));
    static const UChar nothing = 0;
    const UChar *units = text.isEmpty() ? &nothing : reinterpret_cast<const UChar *>(text.utf16());
    ubrk_setText(iterator.get(), units, int32_t(text.size()), &status);
    if (U_FAILURE(status))
        qFatal("Text can't be divided: %s", u_errorName(status));
    return iterator.get();
}

qsizetype following(UBreakIterator *iterator, qsizetype offset, qsizetype end)
{
    const int32_t found = ubrk_following(iterator, int32_t(offset));
    return found == UBRK_DONE ? end : found;
}

qsizetype preceding(UBreakIterator *iterator, qsizetype offset)
{
    const int32_t found = ubrk_preceding(iterator, int32_t(offset));
    return found == UBRK_DONE ? 0 : found;
}

/// The part between two breaks that holds the unit at `offset`.
TextRange part(UBreakIterator *iterator, qsizetype offset, qsizetype end)
{
    const qsizetype start = ubrk_isBoundary(iterator, int32_t(offset)) ? offset : preceding(iterator, offset);
    return TextRange::between(start, following(iterator, offset, end));
}

/// Units that never join a neighbour of their own kind into one character: most of Latin and Japanese text.
bool standsAlone(char16_t unit)
{
    return (unit >= 0x20 && unit < 0x300) || (unit >= 0x3041 && unit <= 0x3096) || (unit >= 0x30A0 && unit <= 0x30FF)
        || (unit >= 0x4E00 && unit <= 0x9FFF) || unit == u'\n' || unit == u'\t' || unit == u'\u3001' || unit == u'\u3002';
}

/// Whether the character that begins there is a single unit. Saves asking the iterator, which takes far longer.
bool isSingle(QStringView text, qsizetype at)
{
    return standsAlone(text[at].unicode()) && (at + 1 == text.size() || standsAlone(text[at + 1].unicode()));
}

/// In units. Flags and families have fewer; what is longer was made to be: any number of emoji can be joined to one.
constexpr qsizetype longestCharacter = 32;
/// On average, even where emoji stand side by side.
constexpr qsizetype unitsOfCharacter = 4;

/// The ends of the characters from `start` on, in order, until `visit` answers false.
template <typename Visit>
void forEachCharacterEnd(QStringView text, Visit visit)
{
    UBreakIterator *iterator = nullptr;
    for (qsizetype end = 0; end < text.size();) {
        if (isSingle(text, end)) {
            ++end;
        } else {
            if (!iterator)
                iterator = breaks(UBRK_CHARACTER, text);
            end = following(iterator, end, text.size());
        }
        if (!visit(end))
            return;
    }
}

/// Whether accents belong to their letters, as people see and type them. What is no letter, as emoji, goes whole, too.
bool hasWholeCharacters(UScriptCode script)
{
    switch (script) {
    case USCRIPT_COMMON:
    case USCRIPT_INHERITED:
    case USCRIPT_LATIN:
    case USCRIPT_GREEK:
    case USCRIPT_CYRILLIC:
    case USCRIPT_HIRAGANA:
    case USCRIPT_KATAKANA:
    case USCRIPT_HAN:
    case USCRIPT_HANGUL:
    case USCRIPT_INVALID_CODE:
        return true;
    default:
        return false;
    }
}

bool isWord(UBreakIterator *iterator)
{
    return ubrk_getRuleStatus(iterator) >= UBRK_WORD_NONE_LIMIT;
}

} // namespace

qsizetype Characters::count(QStringView text)
{
    qsizetype count = 0;
    forEachCharacterEnd(text, [&count](qsizetype) {
        ++count;
        return true;
    });
    return count;
}

QStringView Characters::prefix(QStringView text, qsizetype count)
{
    if (count <= 0)
        return {};
    if (const qsizetype most = count * unitsOfCharacter + longestCharacter; text.size() > most) {
        text = text.first(most);
        if (text.back().isHighSurrogate())
            text.chop(1);
    }
    qsizetype length = 0;
    forEachCharacterEnd(text, [&](qsizetype end) {
        length = end;
        return --count > 0;
    });
    return text.first(length);
}

qsizetype Characters::next(QStringView text, qsizetype offset)
{
    if (offset >= text.size())
        return text.size();
    return offset >= 0 && isSingle(text, offset) ? offset + 1 : following(breaks(UBRK_CHARACTER, text), offset, text.size());
}

qsizetype Characters::previous(QStringView text, qsizetype offset)
{
    return offset <= 0 ? 0 : preceding(breaks(UBRK_CHARACTER, text), offset);
}

TextRange Characters::range(QStringView text, qsizetype offset)
{
    if (offset >= text.size())
        return {text.size(), 0};
    return part(breaks(UBRK_CHARACTER, text), offset, text.size());
}

TextRange Characters::erasedBefore(QStringView text, qsizetype offset)
{
    const qsizetype start = previous(text, offset);
    const char16_t *units = text.utf16();
    UChar32 letter = 0;
    U16_GET(units, start, start, offset, letter);
    UErrorCode status = U_ZERO_ERROR;
    if (start == offset || hasWholeCharacters(uscript_getScript(letter, &status)))
        return TextRange::between(start, offset);
    qsizetype sign = offset;
    U16_BACK_1(units, start, sign);
    return TextRange::between(sign, offset);
}

qsizetype Words::count(QStringView text)
{
    UBreakIterator *iterator = breaks(UBRK_WORD, text);
    qsizetype count = 0;
    ubrk_first(iterator);
    while (ubrk_next(iterator) != UBRK_DONE)
        count += isWord(iterator);
    return count;
}

TextRange Words::range(QStringView text, qsizetype offset)
{
    if (text.isEmpty())
        return {};
    return part(breaks(UBRK_WORD, text), std::min(offset, text.size() - 1), text.size());
}

qsizetype Words::nextEnd(QStringView text, qsizetype offset)
{
    UBreakIterator *iterator = breaks(UBRK_WORD, text);
    for (int32_t end = ubrk_following(iterator, int32_t(offset)); end != UBRK_DONE; end = ubrk_next(iterator)) {
        if (isWord(iterator))
            return end;
    }
    return text.size();
}

qsizetype Words::previousStart(QStringView text, qsizetype offset)
{
    UBreakIterator *iterator = breaks(UBRK_WORD, text);
    while (offset > 0) {
        offset = preceding(iterator, offset);
        // The iterator tells the kind of what ends where it stands.
        ubrk_following(iterator, int32_t(offset));
        if (isWord(iterator))
            break;
    }
    return offset;
}
