/*
 * Turns the bytes of a note file into text with line feeds, and such text back into UTF-8. `read`
 * tries the encodings in a fixed order and records the mark and the line ends in a `NoteEncoding`.
 * `encode` needs that record, and for mixed line ends also the bytes the file held, to give
 * unchanged lines the ends they had.
 */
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
    // Neither FF nor FE occurs in valid UTF-8, so trying UTF-8 first takes no such file away.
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

void findLineEnds(QStringView text, NoteEncoding &encoding)
{
    using LineEnd = NoteEncoding::LineEnd;
    // Each CRLF is in all three counts, so it is subtracted from the other two. "a\r\nb\nc\r\n"
    // has 2 together, 3 - 2 = 1 lf and 2 - 2 = 0 cr: CRLF wins, and 2 < 3 means that there are
    // others. In a tie Lf goes first, then CrLf.
    const qsizetype together = text.count(u"\r\n"), lf = text.count(u'\n') - together, cr = text.count(u'\r') - together;
    const qsizetype most = std::max({together, lf, cr});
    encoding.lineEnd = most == lf ? LineEnd::Lf : most == together ? LineEnd::CrLf : LineEnd::Cr;
    encoding.hasOtherLineEnds = most < together + lf + cr;
}

QByteArrayList lineEnds(QByteArrayView bytes)
{
    QByteArrayList ends;
    for (qsizetype at = 0; at < bytes.size(); ++at) {
        const qsizetype length = bytes.sliced(at).startsWith("\r\n") ? 2 : 1;
        if (bytes[at] == '\r' || bytes[at] == '\n')
            ends.append(bytes.sliced(at, length).toByteArray());
        // Steps over the line feed of a CRLF, which would otherwise count as an end of its own.
        at += length - 1;
    }
    return ends;
}

/// Both the same text but for what was changed, `text` with line feeds only.
QByteArray withEndsFrom(QByteArray before, const QByteArray &text, const QByteArray &usual)
{
    // Must come first: the replacements below change `before` itself. Entry n is the end of line n
    // in `old`.
    const QByteArrayList ends = lineEnds(before);
    if (before.startsWith(mark))
        before.remove(0, mark.size());
    const QByteArrayList old = before.replace("\r\n", "\n").replace('\r', '\n').split('\n'), lines = text.split('\n');
    // The number of equal lines at the top, which is also the index of the first line that
    // differs.
    const qsizetype above = std::ranges::mismatch(old, lines).in1 - old.begin();
    const qsizetype added = lines.size() - old.size();
    QByteArray written = lines.first();
    for (qsizetype line = 1; line < lines.size(); ++line) {
        const qsizetype ended = line - 1;
        // Lines that came or went did so above the last one that was written on.
        const qsizetype was = ended < above ? ended : ended - added;
        // From "a\r\nb\nc\r" to "a\nx\nb\nc\n", `above` is 1 and `added` is 1. Line a keeps end 0;
        // x would get 0, which is less than 1, so it takes the usual one; b gets end 1 and c end
        // 2. With an empty `before` there are no ends, and every line takes the usual one.
        written += was >= std::min(ended, above) && was < ends.size() ? ends[was] : usual;
        written += lines[line];
    }
    return written;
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
        // Has to count before the next line makes all ends alike. Text without a carriage return
        // keeps the defaults, which say the same.
        findLineEnds(note->text, note->encoding);
        note->text.replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n');
    }
    return note;
}

std::optional<QString> NoteEncoding::decode(const QByteArray &bytes)
{
    auto note = read(bytes);
    return note ? std::optional(std::move(note->text)) : std::nullopt;
}

QByteArray NoteEncoding::encode(const QString &text, const QByteArray &before) const
{
    const QByteArray usual = lineEnd == LineEnd::Lf ? "\n" : lineEnd == LineEnd::CrLf ? "\r\n" : "\r";
    QByteArray bytes = text.toUtf8();
    if (hasOtherLineEnds)
        bytes = withEndsFrom(before, bytes, usual);
    else if (lineEnd != LineEnd::Lf)
        bytes.replace("\n", usual);
    return hasMark ? bytes.prepend(mark) : bytes;
}
