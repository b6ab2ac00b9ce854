#include "core/notes/SearchableText.h"

#include "core/markdown/ShownText.h"
#include "core/notes/HitLine.h"
#include "core/notes/MemoryBlocks.h"
#include "core/notes/SearchBytes.h"
#include "core/notes/SearchText.h"
#include "core/notes/Unfolding.h"

#include <QStringBuilder>
#include <QStringTokenizer>

#include <algorithm>

namespace {

/// Enough for nearly every note. What a very big one took is given back.
constexpr qsizetype keptBytes = 1 << 20;

/// Of a longer one, each word is looked for only so far around its place.
constexpr qsizetype longLine = 10'000;

/// Only words that the folded text hasn't as they stand. A term never spans words, nor lines.
QString plainWords(QStringView text, QStringView folded)
{
    QString plain;
    const QStringTokenizer foldedLines(folded, u'\n');
    auto foldedLine = foldedLines.begin();
    for (const QStringView line : QStringTokenizer(text, u'\n')) {
        const QStringView all = *foldedLine++;
        const QList<TextRange> hidden = ShownText::hiddenParts(line, true);
        if (hidden.isEmpty())
            continue;
        const QString foldedWithout = SearchText::fold(ShownText::without(line, hidden));
        qsizetype last = 0; // nearly always the next word stands right behind it
        for (const QStringView word : QStringTokenizer(foldedWithout, u' ')) {
            const QStringView ahead = all.sliced(last, std::min(all.size() - last, longLine));
            if (const qsizetype place = ahead.indexOf(word); place >= 0)
                last += place;
            else if (!QStringView(all.begin() + std::max<qsizetype>(0, last - longLine), ahead.end()).contains(word))
                plain += word % u'\n';
        }
    }
    return plain;
}

} // namespace

SearchableText::Content SearchableText::read(const QString &title, const QString &text, MemoryBlocks *blocks)
{
    thread_local QByteArray bytes;
    bytes.resize(0); // keeps its memory for the next note
    const QString foldedTitle = SearchText::fold(title) + u'\n';
    const QString folded = SearchText::fold(text);
    SearchBytes::append(foldedTitle, bytes);
    SearchBytes::append(folded, bytes);
    const qsizetype plain = bytes.size();
    SearchBytes::append(plainWords(text, folded), bytes);
    const qsizetype differences = bytes.size();
    Unfolding::appendDifferences(title + u'\n', foldedTitle, bytes);
    Unfolding::appendDifferences(text, folded, bytes);

    const std::shared_ptr<char> memory = blocks ? blocks->allocate(bytes.size()) : MemoryBlocks::allocateAlone(bytes.size());
    std::copy(bytes.cbegin(), bytes.cend(), memory.get());
    const Content content(memory, plain, differences - plain, bytes.size() - differences);
    if (bytes.capacity() > keptBytes)
        bytes = {};
    return content;
}

QString SearchableText::Content::written() const { return Unfolding::written(SearchBytes::text(search()), differences()); }

QString SearchableText::Content::note() const
{
    const QString written = this->written();
    return written.sliced(written.indexOf(u'\n') + 1);
}

const SearchableText::Content &SearchableText::content() const
{
    return m_later ? m_later->at(m_index) : m_content;
}

bool SearchableText::contains(QByteArrayView term) const
{
    const Content &texts = content();
    return HitLine::find(texts.search(), term) >= 0 || HitLine::find(texts.plain(), term) >= 0;
}
