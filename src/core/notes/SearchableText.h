#pragma once

#include <QByteArrayView>
#include <QString>

#include <memory>

class MemoryBlocks;

/// The texts of a note that a search reads, as bytes (`SearchBytes`), which take the least time to look through.
///
/// They may come later than the note itself: a list is there before they are. Whoever asks for them waits, if need be.
class SearchableText {
public:
    class Content {
    public:
        Content() = default;
        /// The three stand there one behind the other, and are so long.
        Content(std::shared_ptr<const char> memory, qsizetype search, qsizetype plain, qsizetype differences)
            : m_memory(std::move(memory)), m_search(quint32(search)), m_plain(quint32(plain)), m_differences(quint32(differences))
        {
        }

        /// The title, a line feed, and the note, folded line by line.
        QByteArrayView search() const { return {m_memory.get(), m_search}; }
        /// The words that `search` has only with Markdown inside them.
        QByteArrayView plain() const { return {m_memory.get() + m_search, m_plain}; }
        /// Of `search` from what was written (`Unfolding`).
        QByteArrayView differences() const { return {m_memory.get() + m_search + m_plain, m_differences}; }
        /// The title, a line feed, and the note as it was written: put together anew each time.
        QString written() const;
        /// The same without the title.
        QString note() const;

    private:
        std::shared_ptr<const char> m_memory;
        quint32 m_search = 0, m_plain = 0, m_differences = 0; ///< no note is larger (`FileContents::mostBytes`)
    };
    /// Texts that are read all at once, when the first of them is asked for.
    class Later {
    public:
        virtual ~Later() = default;
        virtual const Content &at(qsizetype index) = 0;
    };

    SearchableText() = default;
    explicit SearchableText(Content content) : m_content(std::move(content)) {}
    SearchableText(std::shared_ptr<Later> later, qsizetype index) : m_later(std::move(later)), m_index(index) {}

    /// Folds a note's text. Many notes at once share `blocks`.
    static Content read(const QString &title, const QString &text, MemoryBlocks *blocks = nullptr);

    const Content &content() const;
    bool contains(QByteArrayView term) const;

private:
    Content m_content;
    std::shared_ptr<Later> m_later; ///< who has the content otherwise
    qsizetype m_index = 0;
};
