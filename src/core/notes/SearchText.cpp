#include "core/notes/SearchText.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <array>
#include <functional>
#include <numeric>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

/// One of the normalizers that ICU has built in.
const icu::Normalizer2 &normalizer(const icu::Normalizer2 *(*find)(UErrorCode &))
{
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2 *found = find(error);
    Q_ASSERT(U_SUCCESS(error));
    return *found;
}

const icu::Normalizer2 &composer()
{
    static const icu::Normalizer2 &instance = normalizer(icu::Normalizer2::getNFCInstance);
    return instance;
}

const icu::Normalizer2 &compatibilityComposer()
{
    static const icu::Normalizer2 &instance = normalizer(icu::Normalizer2::getNFKCInstance);
    return instance;
}

bool isWidthVariant(UChar32 character)
{
    const int type = u_getIntPropertyValue(character, UCHAR_DECOMPOSITION_TYPE);
    return type == U_DT_WIDE || type == U_DT_NARROW;
}

/// Curly quotes are written by programs, straight ones by people who search.
UChar32 straight(UChar32 character)
{
    switch (character) {
    case 0x2018: case 0x2019: case 0x201A: return '\'';
    case 0x201C: case 0x201D: case 0x201E: return '"';
    default: return character;
    }
}

/// Where a word may be divided: pages bring these signs along, and nobody sees or types them.
bool isHiddenBreak(UChar32 character) { return character == 0x00AD || character == 0x200B; }

UChar32 katakana(UChar32 character)
{
    const bool hiragana = (character >= 0x3041 && character <= 0x3096) || character == 0x309D || character == 0x309E;
    return hiragana ? character + 0x60 : character;
}

/// The rule itself, for any text.
icu::UnicodeString foldBySteps(const icu::UnicodeString &text)
{
    UErrorCode error = U_ZERO_ERROR;
    icu::UnicodeString composed = composer().normalize(text, error);
    composed.foldCase(U_FOLD_CASE_DEFAULT);
    icu::UnicodeString folded;
    for (int32_t at = 0; at < composed.length(); at = composed.moveIndex32(at, 1)) {
        const UChar32 character = composed.char32At(at);
        if (isHiddenBreak(character))
            continue;
        if (!isWidthVariant(character)) {
            folded.append(katakana(straight(character)));
            continue;
        }
        icu::UnicodeString narrow;
        if (compatibilityComposer().getRawDecomposition(character, narrow))
            folded.append(narrow.foldCase(U_FOLD_CASE_DEFAULT));
    }
    // Half-width letters have their voiced marks behind them: only now can the two become one.
    return composer().normalize(folded, error);
}

/// True of most units. Asking for all of them in turn by the whole rule would hold up every first search and scan.
bool foldsToItself(UChar32 unit)
{
    return !u_hasBinaryProperty(unit, UCHAR_CASED) && composer().isInert(unit) && !isWidthVariant(unit) && !isHiddenBreak(unit)
        && katakana(straight(unit)) == unit;
}

/// What each unit folds to by itself. 0 stands for units that depend on their neighbours or change the length.
const std::vector<char16_t> &simpleFolds()
{
    static const std::vector<char16_t> table = [] {
        std::vector<char16_t> folds(0x10000, 0);
        for (UChar32 unit = 1; unit < 0x10000; ++unit) {
            if (!U_IS_SURROGATE(unit) && foldsToItself(unit)) {
                folds[size_t(unit)] = char16_t(unit);
                continue;
            }
            UErrorCode error = U_ZERO_ERROR;
            const icu::UnicodeString text(unit);
            if (U_IS_SURROGATE(unit) || !composer().hasBoundaryBefore(unit) || !composer().isNormalized(text, error))
                continue;
            const icu::UnicodeString folded = foldBySteps(text);
            if (folded.length() == 1 && composer().hasBoundaryBefore(folded.char32At(0)))
                folds[size_t(unit)] = folded.charAt(0);
        }
        return folds;
    }();
    return table;
}

/// Pictographs and rare ideographs, which fold to themselves.
bool isPlainPair(char16_t high, char16_t low)
{
    if (!QChar::isHighSurrogate(high) || !QChar::isLowSurrogate(low))
        return false;
    const char32_t character = QChar::surrogateToUcs4(high, low);
    return (character >= 0x1F000 && character < 0x20000) || (character >= 0x20000 && character < 0x2F800);
}

/// Folds units by themselves up to the first one that needs the whole rule, and answers how many these are.
qsizetype foldSimply(QStringView text, char16_t *folded)
{
    const char16_t *const folds = simpleFolds().data();
    const char16_t *const units = text.utf16();
    constexpr qsizetype many = 16;
    for (qsizetype at = 0; at < text.size();) {
        // Latin letters are folded many at once.
        if (std::array<char16_t, many> latin; text.size() - at >= many) {
            std::copy_n(units + at, many, latin.begin());
            if (std::accumulate(latin.begin(), latin.end(), 0U, std::bit_or()) < 0x80) {
                for (char16_t &unit : latin)
                    unit = char16_t(unit + (char16_t(unit - u'A') < 26) * 32);
                std::copy_n(latin.begin(), many, folded + at);
                at += many;
                continue;
            }
        }
        for (const qsizetype end = std::min(at + many, text.size()); at < end; ++at) {
            if (const char16_t fold = folds[units[at]]) {
                folded[at] = fold;
            } else if (at + 1 < text.size() && isPlainPair(units[at], units[at + 1])) {
                folded[at] = units[at];
                ++at;
                folded[at] = units[at];
            } else {
                return at;
            }
        }
    }
    return text.size();
}

} // namespace

SearchText::Folded SearchText::folded(QStringView text)
{
    Folded folded;
    for (qsizetype start = 0; start < text.size();) {
        const qsizetype known = folded.text.size();
        folded.text.resize(known + text.size() - start);
        const qsizetype difficult = start + foldSimply(text.sliced(start), reinterpret_cast<char16_t *>(folded.text.data()) + known);
        if (difficult == text.size())
            break;
        // Nothing composes across a line feed, so a line with a difficult letter costs no more than itself.
        const qsizetype line = text.first(difficult).lastIndexOf(u'\n') + 1, feed = text.indexOf(u'\n', difficult);
        const qsizetype end = feed < 0 ? text.size() : feed + 1;
        const icu::UnicodeString whole = foldBySteps(icu::UnicodeString(false, text.utf16() + line, int32_t(end - line)));
        folded.text.truncate(known + line - start);
        folded.text.append(reinterpret_cast<const QChar *>(whole.getBuffer()), whole.length());
        folded.isInPlace = false;
        start = end;
    }
    return folded;
}

QStringList SearchText::terms(QStringView field)
{
    return fold(field).replace(u'\u3000', u' ').split(u' ', Qt::SkipEmptyParts);
}

SearchText::Query SearchText::parse(QStringView field)
{
    Query query;
    for (const QString &term : terms(field)) {
        if (!term.startsWith(u'-'))
            query.include.append(term);
        else if (term.size() > 1)
            query.exclude.append(term.sliced(1));
    }
    return query;
}

bool SearchText::isBlank(char32_t character)
{
    return character == U'\t' || character == U'\n' || character == U'\r' || character == U' ' || character == 0x3000;
}

bool SearchText::isJapanese(char32_t character)
{
    return (character >= 0x3040 && character <= 0x30FF) || (character >= 0x3400 && character <= 0x4DBF)
        || (character >= 0x4E00 && character <= 0x9FFF) || (character >= 0xF900 && character <= 0xFAFF)
        || (character >= 0xFF65 && character <= 0xFF9F) || character == 0x3005;
}

QString SearchText::compactJapanese(QStringView text)
{
    QString compact;
    compact.reserve(text.size());
    // All of these characters are single units, so units do for both tests.
    for (qsizetype at = 0; at < text.size();) {
        qsizetype end = at;
        while (end < text.size() && isBlank(text[end].unicode()))
            ++end;
        const bool between = end > at && end < text.size() && !compact.isEmpty()
            && isJapanese(compact.back().unicode()) && isJapanese(text[end].unicode());
        if (!between)
            compact += text.sliced(at, end - at);
        if (end < text.size())
            compact += text[end++];
        at = end;
    }
    return compact;
}
