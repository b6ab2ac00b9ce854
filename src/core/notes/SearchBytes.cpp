#include "core/notes/SearchBytes.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <array>

namespace {

/// One for each byte that UTF-8 never uses. Folded, hiragana are katakana.
constexpr std::u16string_view frequent = u"、。ノイニタシテルトハヲガ";
constexpr std::array<uchar, frequent.size()> unused{0xC0, 0xC1, 0xF5, 0xF6, 0xF7, 0xF8, 0xF9, 0xFA, 0xFB, 0xFC, 0xFD, 0xFE, 0xFF};

/// The bytes of the letters from here on; 0 for those that have none of their own.
constexpr char16_t firstKana = 0x3000;
constexpr std::array<uchar, 256> bytesOfKana = [] {
    std::array<uchar, 256> bytes{};
    for (size_t index = 0; index < frequent.size(); ++index)
        bytes[frequent[index] - firstKana] = unused[index];
    return bytes;
}();
constexpr std::array<char16_t, 256> kanaOfBytes = [] {
    std::array<char16_t, 256> kana{};
    for (size_t index = 0; index < frequent.size(); ++index)
        kana[unused[index]] = frequent[index];
    return kana;
}();

/// The other kana take two bytes instead of three: they change places with letters of Syria, the Maldives and West Africa.
constexpr char32_t exchanged(char32_t character)
{
    const char32_t block = character >> 8;
    return block == 0x30 || block == 0x07 ? character ^ 0x3700 : character;
}

} // namespace

QByteArray SearchBytes::of(QStringView folded)
{
    QByteArray bytes;
    append(folded, bytes);
    return bytes;
}

void SearchBytes::append(QStringView folded, QByteArray &bytes)
{
    constexpr qsizetype part = 1 << 16; // for all at once there would have to be three times the room that most texts take
    const char16_t *const units = folded.utf16();
    qsizetype size = bytes.size();
    for (qsizetype at = 0; at < folded.size();) {
        const qsizetype end = std::min(at + part, folded.size());
        bytes.resize(size + 3 * (end - at) + 1); // one more for a pair that goes on behind the end
        auto *const out = reinterpret_cast<uchar *>(bytes.data());
        while (at < end) {
            if (units[at] < 0x80) {
                out[size++] = uchar(units[at++]);
                continue;
            }
            char32_t character;
            U16_NEXT_OR_FFFD(units, at, folded.size(), character);
            const char32_t kana = character - firstKana;
            if (kana < bytesOfKana.size() && bytesOfKana[kana])
                out[size++] = bytesOfKana[kana];
            else
                U8_APPEND_UNSAFE(out, size, exchanged(character));
        }
    }
    bytes.truncate(size);
}

QString SearchBytes::text(QByteArrayView bytes)
{
    const auto *const in = reinterpret_cast<const uchar *>(bytes.data());
    QString text(bytes.size(), Qt::Uninitialized); // no byte stands for more than one unit
    auto *const units = reinterpret_cast<char16_t *>(text.data());
    qsizetype size = 0;
    for (qsizetype at = 0; at < bytes.size();) {
        char32_t character = kanaOfBytes[in[at]];
        if (character) {
            ++at;
        } else {
            U8_NEXT_OR_FFFD(in, at, bytes.size(), character);
            character = exchanged(character);
        }
        U16_APPEND_UNSAFE(units, size, character);
    }
    text.truncate(size);
    return text;
}
