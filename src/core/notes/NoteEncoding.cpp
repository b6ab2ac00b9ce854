#include "core/notes/NoteEncoding.h"

#include "base/OldEncodings.h"
#include "base/TextDecoding.h"

using namespace Qt::StringLiterals;
using TextDecoding::Encoding;

namespace {

std::optional<QString> decodeAny(const QByteArray &bytes)
{
    // Its escape sequences are valid UTF-8, too, and would stay in the text.
    if (TextDecoding::looksLikeIso2022Jp(bytes)) {
        if (auto text = TextDecoding::decode(bytes, Encoding::Iso2022Jp))
            return text;
    }
    if (auto text = TextDecoding::decode(bytes, Encoding::Utf8))
        return text;
    if (bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF")) {
        if (auto text = TextDecoding::decode(bytes, Encoding::Utf16))
            return text;
    }
    return decodeOldEncoding(bytes);
}

} // namespace

std::optional<QString> NoteEncoding::decode(const QByteArray &bytes)
{
    std::optional<QString> text = decodeAny(bytes);
    if (!text)
        return {};
    if (text->startsWith(u'\uFEFF'))
        text->remove(0, 1);
    if (text->contains(u'\r'))
        text->replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n');
    return text;
}
