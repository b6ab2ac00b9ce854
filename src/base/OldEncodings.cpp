#include "base/OldEncodings.h"

#include "base/TextDecoding.h"

#include <algorithm>

using TextDecoding::Encoding;

namespace {

bool isHigh(char byte) { return uchar(byte) >= 0x80; }
bool isLetter(char byte) { return (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z'); }
bool isHalfWidthKana(QChar unit) { return unit >= u'\uFF61' && unit <= u'\uFF9F'; }

/// Kana and full stops: hardly any Japanese text goes without, and Western text has none when it is taken for Japanese.
bool hasKana(QStringView text)
{
    qsizetype halfWidth = 0; // a single one is what an accented letter looks like
    return std::ranges::any_of(text, [&halfWidth](QChar unit) {
        halfWidth = isHalfWidthKana(unit) ? halfWidth + 1 : 0;
        return halfWidth == 3 || unit == u'、' || unit == u'。' || (unit >= u'ぁ' && unit <= u'ヺ');
    });
}

/// Whether Shift JIS without kana is Japanese. An accented letter and the next one make a rare kanji, and an apostrophe or a
/// dash within a word makes a common one.
bool isMostlyCommon(QByteArrayView bytes)
{
    qsizetype common = 0;
    qsizetype rare = 0;
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        const uchar lead = uchar(bytes[i]);
        if (lead < 0x80)
            continue;
        if (lead >= 0xA1 && lead <= 0xDF) {
            ++rare; // half-width kana
            continue;
        }
        const qsizetype next = i + 2;
        const bool isSecondLevel = lead > 0x98 || (lead == 0x98 && next <= bytes.size() && uchar(bytes[i + 1]) >= 0x9F);
        const bool isInWord = i > 0 && isLetter(bytes[i - 1]) && (next >= bytes.size() || !isHigh(bytes[next]));
        const bool isWesternMark = lead == 0x92 || lead == 0x96 || lead == 0x97;
        ++(isSecondLevel || (isWesternMark && isInWord) ? rare : common);
        ++i;
    }
    return common >= rare;
}

/// In any other encoding it would come out as nonsense, and be saved as such.
bool isBrokenUtf8(QByteArrayView bytes)
{
    const QString text = QString::fromUtf8(bytes);
    const qsizetype broken = text.count(QChar::ReplacementCharacter);
    const qsizetype whole = std::ranges::count_if(text, [](QChar unit) { return unit >= u'\u0080'; }) - broken;
    return whole > 0 && whole >= 2 * broken;
}

std::optional<QString> western(QByteArrayView bytes)
{
    // Western text is mostly plain letters, and other scripts and other data aren't.
    if (std::ranges::count_if(bytes, isHigh) * 3 > bytes.size() * 2)
        return {};
    const auto isControl = [](char byte) { return uchar(byte) < 0x20 && (byte < '\t' || byte > '\r'); };
    if (std::ranges::any_of(bytes, isControl))
        return {};
    return TextDecoding::decode(bytes, Encoding::Windows1252);
}

} // namespace

std::optional<QString> decodeOldEncoding(QByteArrayView bytes)
{
    if (TextDecoding::looksLikeIso2022Jp(bytes))
        return TextDecoding::decode(bytes, Encoding::Iso2022Jp);
    if (isBrokenUtf8(bytes))
        return {};
    const auto shiftJis = TextDecoding::decode(bytes, Encoding::ShiftJis);
    const auto eucJp = TextDecoding::decode(bytes, Encoding::EucJp);
    // Most of EUC-JP is valid Shift JIS too, as rows of half-width kana that nobody writes.
    if (eucJp && (!shiftJis || std::ranges::count_if(*eucJp, isHalfWidthKana) < std::ranges::count_if(*shiftJis, isHalfWidthKana)))
        return eucJp;
    if (shiftJis && (hasKana(*shiftJis) || isMostlyCommon(bytes)))
        return shiftJis;
    const auto text = western(bytes);
    return text ? text : shiftJis;
}
