#include "base/TextDecoding.h"

#include <QStringDecoder>
#include <QtEndian>

#include <unicode/ucnv.h>

#include <algorithm>
#include <memory>

using namespace Qt::StringLiterals;

namespace {

/// So many letters more than needed are kept with a text rather than copying it.
constexpr qsizetype spare = 1 << 18;

std::optional<QString> utf8(QByteArrayView bytes)
{
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless); // leaves a leading mark out
    QString text(decoder.requiredSpace(bytes.size()), Qt::Uninitialized);
    text.truncate(decoder.appendToBuffer(text.data(), bytes) - text.constData());
    if (decoder.hasError())
        return {};
    if (text.capacity() - text.size() > spare)
        text.squeeze(); // it had room for as many letters as there are bytes
    return text;
}

std::optional<QString> utf16(QByteArrayView bytes)
{
    const bool isLittle = bytes.startsWith("\xFF\xFE");
    if ((!isLittle && !bytes.startsWith("\xFE\xFF")) || bytes.size() % 2 != 0)
        return {};
    const qsizetype size = bytes.size() / 2 - 1;
    QString text(size, Qt::Uninitialized);
    if (isLittle)
        qFromLittleEndian<char16_t>(bytes.data() + 2, size, text.data());
    else
        qFromBigEndian<char16_t>(bytes.data() + 2, size, text.data());
    return text.isValidUtf16() ? std::optional(text) : std::nullopt;
}

std::optional<QString> byConverter(QByteArrayView bytes, const char *name)
{
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<UConverter, decltype(&ucnv_close)> converter(ucnv_open(name, &status), ucnv_close);
    ucnv_setToUCallBack(converter.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
    if (U_FAILURE(status))
        qFatal("No converter for %s: %s", name, u_errorName(status));
    // None of these encodings needs more units than bytes.
    QString text(bytes.size() + 1, Qt::Uninitialized);
    const int32_t size = ucnv_toUChars(converter.get(), reinterpret_cast<UChar *>(text.data()), int32_t(text.size()),
                                       bytes.data(), int32_t(bytes.size()), &status);
    if (U_FAILURE(status))
        return {};
    text.resize(size);
    // Stray bytes come through as these control characters, which no text has.
    const bool isText = std::ranges::none_of(text, [](QChar unit) { return unit >= u'\u0080' && unit < u'\u00A0'; });
    return isText ? std::optional(text) : std::nullopt;
}

/// Shift JIS with the additions that Windows makes.
std::optional<QString> shiftJis(QByteArrayView bytes)
{
    std::optional<QString> text = byConverter(bytes, "ibm-943_P15A-2003");
    // This converter gives three control characters each other's places. Old files end with one of them.
    static constexpr QStringView swapped = u"\x1C\x7F\x1A";
    static constexpr QStringView meant = u"\x1A\x1C\x7F";
    if (text && (bytes.contains('\x1A') || bytes.contains('\x1C') || bytes.contains('\x7F'))) {
        for (QChar &unit : *text) {
            if (const qsizetype place = swapped.indexOf(unit); place >= 0)
                unit = meant[place];
        }
    }
    return text;
}

} // namespace

std::optional<QString> TextDecoding::decode(QByteArrayView bytes, Encoding encoding)
{
    switch (encoding) {
    case Encoding::Utf8:
        return utf8(bytes);
    case Encoding::Utf16:
        return utf16(bytes);
    case Encoding::ShiftJis:
        return shiftJis(bytes);
    case Encoding::EucJp:
        return byConverter(bytes, "EUC-JP");
    case Encoding::Iso2022Jp:
        return byConverter(bytes, "ISO-2022-JP");
    case Encoding::Windows1252:
        return byConverter(bytes, "windows-1252");
    }
    Q_UNREACHABLE();
}

bool TextDecoding::looksLikeIso2022Jp(QByteArrayView bytes)
{
    return bytes.contains('\x1B') && (bytes.contains("\x1B$B") || bytes.contains("\x1B$@"))
        && std::ranges::all_of(bytes, [](char byte) { return uchar(byte) < 0x80; });
}
