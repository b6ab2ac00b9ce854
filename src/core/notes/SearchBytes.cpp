#include "core/notes/SearchBytes.h"

#include <QStringEncoder>

#include <algorithm>
#include <array>

namespace {

/// In UTF-8 all of them begin with this byte, and so do the others between U+3000 and U+30FF.
constexpr uchar lead = 0xE3;
/// One for each byte that UTF-8 never uses. Folded, hiragana are katakana.
constexpr std::u16string_view frequent = u"、。ノイニタシテルトハヲガ";
constexpr std::array<uchar, frequent.size()> unused{0xC0, 0xC1, 0xF5, 0xF6, 0xF7, 0xF8, 0xF9, 0xFA, 0xFB, 0xFC, 0xFD, 0xFE, 0xFF};

/// By the last byte of the letter's number; 0 for those that keep their three bytes.
constexpr std::array<uchar, 256> shortForms = [] {
    std::array<uchar, 256> forms{};
    for (size_t index = 0; index < frequent.size(); ++index)
        forms[frequent[index] & 0xFF] = unused[index];
    return forms;
}();

char16_t longForm(uchar byte)
{
    const auto place = std::ranges::find(unused, byte);
    return place == unused.end() ? u'\0' : frequent[size_t(place - unused.begin())];
}

void shorten(QByteArray &bytes, qsizetype start)
{
    char *out = bytes.data() + start;
    for (const char *at = out, *const end = bytes.constEnd(); at != end;) {
        const bool isCandidate = uchar(at[0]) == lead && (uchar(at[1]) & 0xFC) == 0x80;
        const uchar form = isCandidate ? shortForms[uchar((at[1] & 0x03) << 6 | (at[2] & 0x3F))] : 0;
        *out++ = form ? char(form) : *at;
        at += form ? 3 : 1;
    }
    bytes.truncate(out - bytes.constData());
}

} // namespace

QByteArray SearchBytes::of(QStringView folded)
{
    QByteArray bytes = folded.toUtf8();
    shorten(bytes, 0);
    return bytes;
}

void SearchBytes::append(QStringView folded, QByteArray &bytes)
{
    QStringEncoder encoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless);
    // In parts: for all at once the encoder wants three times the room that most texts take.
    constexpr qsizetype part = 1 << 18;
    while (!folded.isEmpty()) {
        qsizetype length = std::min(part, folded.size());
        if (length < folded.size() && folded[length - 1].isHighSurrogate())
            --length;
        const qsizetype start = bytes.size();
        bytes.resize(start + encoder.requiredSpace(length));
        bytes.truncate(encoder.appendToBuffer(bytes.data() + start, folded.first(length)) - bytes.constData());
        shorten(bytes, start);
        folded = folded.sliced(length);
    }
}

QString SearchBytes::text(QByteArrayView bytes)
{
    QByteArray utf8;
    utf8.reserve(bytes.size() * 3 / 2);
    for (const char byte : bytes) {
        if (const char16_t letter = uchar(byte) < 0xC0 ? u'\0' : longForm(uchar(byte)))
            utf8.append(char(lead)).append(char(0x80 | (letter >> 6 & 0x3F))).append(char(0x80 | (letter & 0x3F)));
        else
            utf8.append(byte);
    }
    return QString::fromUtf8(utf8);
}
