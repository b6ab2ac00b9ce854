#include "core/notes/Unfolding.h"

#include <algorithm>
#include <cstring>

namespace {

/// How a stretch of a text differs from its folded form. Each takes one byte, with the length of the stretch.
enum class Change : uchar {
    None,
    Case,  ///< "A" is kept as "a"
    Kana,  ///< "あ" is kept as "ア". All else is as it was, so that the stretch goes on over kanji.
    Other, ///< in the next byte stands how many units there were, then these
};
constexpr int lengthBits = 6;
constexpr qsizetype longestStretch = (1 << lengthBits) - 1;
constexpr qsizetype longestOther = 0xFF;

bool isKatakana(char16_t unit) { return (unit >= 0x30A1 && unit <= 0x30F6) || unit == 0x30FD || unit == 0x30FE; }

char16_t before(Change change, char16_t folded)
{
    switch (change) {
    case Change::Case: return char16_t(folded - 0x20);
    case Change::Kana: return isKatakana(folded) ? char16_t(folded - 0x60) : folded;
    default: return folded;
    }
}

struct Stretch {
    Change change = Change::Other;
    qsizetype length = 0;
};

/// The longest one that two equally long texts begin with; none where only the written units themselves tell what they were.
Stretch firstStretch(QStringView written, QStringView folded)
{
    const qsizetype most = std::min(longestStretch, folded.size());
    Stretch longest;
    for (const Change change : {Change::None, Change::Kana, Change::Case}) {
        qsizetype length = 0;
        while (length < most && before(change, folded.utf16()[length]) == written.utf16()[length])
            ++length;
        if (length > longest.length)
            longest = {change, length};
        if (length == most)
            break;
    }
    return longest;
}

void append(Change change, qsizetype length, QByteArray &differences)
{
    differences.append(char(uchar(change) << lengthBits | uchar(length)));
}

/// As many folded units stand for as many written ones as can be told at once.
void appendOther(QStringView written, QStringView folded, QByteArray &differences)
{
    while (!written.isEmpty() || !folded.isEmpty()) {
        const QStringView units = written.first(std::min(longestOther, written.size()));
        const qsizetype length = std::min(longestStretch, folded.size());
        append(Change::Other, length, differences);
        differences.append(char(units.size()));
        differences.append(reinterpret_cast<const char *>(units.utf16()), units.size() * 2);
        written = written.sliced(units.size());
        folded = folded.sliced(length);
    }
}

/// Of texts that are equally long, unit by unit.
void appendStretches(QStringView written, QStringView folded, QByteArray &differences)
{
    for (qsizetype start = 0, end = 0; start < folded.size(); start = end) {
        const Stretch stretch = firstStretch(written.sliced(start), folded.sliced(start));
        end = start + stretch.length;
        if (stretch.length > 0) {
            append(stretch.change, stretch.length, differences);
            continue;
        }
        do
            ++end;
        while (end < folded.size() && firstStretch(written.sliced(end), folded.sliced(end)).length == 0);
        appendOther(written.sliced(start, end - start), folded.sliced(start, end - start), differences);
    }
}

/// Takes the first word off a text, with the blank behind it.
QStringView takeWord(QStringView &text)
{
    const auto isEnd = [](QChar unit) { return unit == u' ' || unit == u'\n' || unit == u'\u3000'; };
    const auto end = std::find_if(text.begin(), text.end(), isEnd);
    const QStringView word = text.first(end - text.begin() + (end != text.end()));
    text = text.sliced(word.size());
    return word;
}

} // namespace

void Unfolding::appendDifferences(QStringView written, QStringView folded, QByteArray &differences)
{
    if (written.size() == folded.size())
        return appendStretches(written, folded, differences);
    // Some letter became two, or two became one: that costs only its word.
    while (!written.isEmpty() || !folded.isEmpty()) {
        const QStringView word = takeWord(written);
        const QStringView foldedWord = takeWord(folded);
        if (word.size() == foldedWord.size())
            appendStretches(word, foldedWord, differences);
        else
            appendOther(word, foldedWord, differences);
    }
}

QString Unfolding::written(QStringView folded, QByteArrayView differences)
{
    QString text;
    text.reserve(folded.size());
    for (qsizetype at = 0; at < differences.size(); ++at) {
        const auto change = Change(uchar(differences[at]) >> lengthBits);
        const QStringView stretch = folded.first(std::min<qsizetype>(uchar(differences[at]) & longestStretch, folded.size()));
        folded = folded.sliced(stretch.size());
        if (change != Change::Other) {
            for (const QChar unit : stretch)
                text.append(QChar(before(change, unit.unicode())));
            continue;
        }
        if (++at == differences.size())
            break;
        const qsizetype length = std::min<qsizetype>(uchar(differences[at]), (differences.size() - at - 1) / 2);
        const qsizetype start = text.size();
        text.resize(start + length);
        std::memcpy(text.data() + start, differences.data() + at + 1, size_t(length) * 2);
        at += length * 2;
    }
    return text;
}
