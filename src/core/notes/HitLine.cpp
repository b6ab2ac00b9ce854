/*
 * Searches folded bytes for a line in which words begin with all terms. It jumps from hit to hit
 * of the longest term and checks the other terms only in the lines around those hits.
 */
#include "core/notes/HitLine.h"

#include "core/notes/SearchBytes.h"

#include <algorithm>
#include <cctype>
#include <cstring>

namespace {

/// Japanese has no blanks between words, so there each character may begin one.
bool beginsWord(QByteArrayView line, QByteArrayView term)
{
    // For "art" in "start art", the hit at 2 follows a letter and is passed over; the one at 6
    // follows a blank and counts. Terms mustn't be empty, as their first byte is read.
    for (qsizetype at = HitLine::find(line, term); at >= 0; at = HitLine::find(line, term, at + 1)) {
        if (at == 0 || !std::isalnum(uchar(line[at - 1])) || !std::isalnum(uchar(term[0])))
            return true;
    }
    return false;
}

} // namespace

qsizetype HitLine::find(QByteArrayView text, QByteArrayView term, qsizetype from)
{
    // `from` mustn't be beyond the end, or the unsigned length would wrap around.
    const void *found = ::memmem(text.data() + from, size_t(text.size() - from), term.data(), size_t(term.size()));
    return found ? static_cast<const char *>(found) - text.data() : -1;
}

std::optional<qsizetype> HitLine::withAll(QByteArrayView text, qsizetype from, const QStringList &terms)
{
    QList<QByteArray> bytes;
    for (const QString &term : terms)
        bytes.append(SearchBytes::of(term));
    // The longest is the rarest.
    const QByteArray rarest = *std::ranges::max_element(bytes, {}, &QByteArray::size);
    while (from < text.size()) {
        const qsizetype hit = find(text, rarest, from);
        if (hit < 0)
            return {};
        const qsizetype start = text.first(hit).lastIndexOf('\n') + 1;
        const qsizetype feed = text.indexOf('\n', hit);
        const QByteArrayView line = text.sliced(start, (feed < 0 ? text.size() : feed) - start);
        if (std::ranges::all_of(bytes, [line](const QByteArray &term) { return beginsWord(line, term); }))
            return start;
        from = start + line.size() + 1;
    }
    return {};
}
