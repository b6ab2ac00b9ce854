#include "core/notes/NoteEncoding.h"

#include "base/OldEncodings.h"
#include "base/TextDecoding.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using TextDecoding::Encoding;

namespace {

constexpr QByteArrayView mark = "\xEF\xBB\xBF";

/// No other language has these letters, and no text in another encoding looks as if it did. Half-width kana prove nothing.
bool hasKana(QStringView text)
{
    return std::ranges::any_of(text, [](QChar unit) { return (unit >= u'ぁ' && unit <= u'ゖ') || (unit >= u'ァ' && unit <= u'ヺ'); });
}

std::optional<DecodedNote> decodeAny(const QByteArray &bytes)
{
    // Its escape sequences are valid UTF-8, too, and would stay in the text.
    if (TextDecoding::looksLikeIso2022Jp(bytes)) {
        if (auto text = TextDecoding::decode(bytes, Encoding::Iso2022Jp))
            return DecodedNote{*std::move(text), {}};
    }
    if (auto text = TextDecoding::decode(bytes, Encoding::Utf8))
        return DecodedNote{*std::move(text), {.hasMark = bytes.startsWith(mark)}};
    if (bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF")) {
        if (auto text = TextDecoding::decode(bytes, Encoding::Utf16))
            return DecodedNote{*std::move(text), {}};
    }
    if (auto text = decodeOldEncoding(bytes)) {
        const bool isGuess = !hasKana(*text);
        return DecodedNote{*std::move(text), {.isGuess = isGuess}};
    }
    return {};
}

NoteEncoding::LineEnd mostFrequent(QStringView text)
{
    const qsizetype together = text.count(u"\r\n"), lf = text.count(u'\n') - together, cr = text.count(u'\r') - together;
    if (together > lf && together >= cr)
        return NoteEncoding::LineEnd::CrLf;
    return cr > lf ? NoteEncoding::LineEnd::Cr : NoteEncoding::LineEnd::Lf;
}

} // namespace

std::optional<DecodedNote> NoteEncoding::read(const QByteArray &bytes)
{
    std::optional<DecodedNote> note = decodeAny(bytes);
    if (!note)
        return {};
    if (note->text.startsWith(u'\uFEFF'))
        note->text.remove(0, 1);
    if (note->text.contains(u'\r')) {
        note->encoding.lineEnd = mostFrequent(note->text);
        note->text.replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n');
    }
    return note;
}

std::optional<QString> NoteEncoding::decode(const QByteArray &bytes)
{
    auto note = read(bytes);
    return note ? std::optional(std::move(note->text)) : std::nullopt;
}

QByteArray NoteEncoding::encode(const QString &text) const
{
    QByteArray bytes = text.toUtf8();
    if (lineEnd != LineEnd::Lf)
        bytes.replace("\n", lineEnd == LineEnd::CrLf ? "\r\n" : "\r");
    return hasMark ? bytes.prepend(mark) : bytes;
}
