#include "core/notes/SearchableText.h"

#include "core/notes/MemoryBlocks.h"
#include "core/notes/SearchText.h"

#include <QStringEncoder>

#include <algorithm>
#include <cstring>

namespace {

/// Enough for nearly every note. What a very big one took is given back.
constexpr qsizetype keptBytes = 1 << 20;

void appendUtf8(QStringView text, QByteArray &bytes)
{
    QStringEncoder encoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless);
    // In parts: for all at once the encoder wants three times the room that most texts take.
    constexpr qsizetype part = 1 << 18;
    while (!text.isEmpty()) {
        qsizetype length = std::min(part, text.size());
        if (length < text.size() && text[length - 1].isHighSurrogate())
            --length;
        const qsizetype start = bytes.size();
        bytes.resize(start + encoder.requiredSpace(length));
        bytes.truncate(encoder.appendToBuffer(bytes.data() + start, text.first(length)) - bytes.constData());
        text = text.sliced(length);
    }
}

bool contains(QByteArrayView text, QByteArrayView term)
{
    return ::memmem(text.data(), size_t(text.size()), term.data(), size_t(term.size())) != nullptr;
}

/// Only lines that differ: the others are found in the folded text as it stands. A term never spans lines.
QString plainLines(QStringView text)
{
    QString plain;
    for (const QStringView line : QStringTokenizer(text, u'\n')) {
        const QString without = SearchText::plainForSearch(line);
        if (!without.isEmpty() && without != line)
            plain += SearchText::fold(without) + u'\n';
    }
    return plain;
}

} // namespace

SearchableText::Content SearchableText::read(const QString &title, const QString &text, MemoryBlocks *blocks)
{
    thread_local QByteArray bytes;
    bytes.resize(0); // keeps its memory for the next note
    appendUtf8(title, bytes);
    bytes.append('\n');
    appendUtf8(text, bytes);
    const qsizetype search = bytes.size();
    appendUtf8(SearchText::fold(title), bytes);
    bytes.append('\n');
    appendUtf8(SearchText::fold(text), bytes);
    const qsizetype plain = bytes.size();
    appendUtf8(plainLines(text), bytes);

    const std::shared_ptr<char> memory = blocks ? blocks->allocate(bytes.size()) : MemoryBlocks::allocateAlone(bytes.size());
    std::copy(bytes.cbegin(), bytes.cend(), memory.get());
    const QByteArrayView all(memory.get(), bytes.size());
    if (bytes.capacity() > keptBytes)
        bytes = {};
    return {all.first(search), all.sliced(search, plain - search), all.sliced(plain), memory};
}

const SearchableText::Content &SearchableText::content() const
{
    static const Content none;
    if (m_content)
        return *m_content;
    return m_later ? m_later->at(m_index) : none;
}

bool SearchableText::contains(QByteArrayView term) const
{
    const Content &texts = content();
    return ::contains(texts.search, term) || ::contains(texts.plain, term);
}
