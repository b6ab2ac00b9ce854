#pragma once

#include <QByteArrayView>
#include <QString>

#include <memory>

class MemoryBlocks;

/// The texts of a note that a search reads, in UTF-8, which takes the least time to look through.
///
/// They may come later than the note itself: a list is there before they are. Whoever asks for them waits, if need be.
class SearchableText {
public:
    struct Content {
        QByteArrayView search; ///< the title, a line feed, and the note, folded line by line
        QByteArrayView plain;  ///< the words that `search` has only with Markdown inside them
        QByteArrayView differences; ///< of `search` from what was written (`Unfolding`)
        std::shared_ptr<const char> memory; ///< where they all stand

        /// The title, a line feed, and the note as it was written: put together anew each time.
        QString written() const;
    };
    /// Texts that are read all at once, when the first of them is asked for.
    class Later {
    public:
        virtual ~Later() = default;
        virtual const Content &at(qsizetype index) = 0;
    };

    SearchableText() = default;
    explicit SearchableText(Content content) : m_content(std::make_shared<const Content>(std::move(content))) {}
    SearchableText(std::shared_ptr<Later> later, qsizetype index) : m_later(std::move(later)), m_index(index) {}

    /// Folds a note's text. Many notes at once share `blocks`.
    static Content read(const QString &title, const QString &text, MemoryBlocks *blocks = nullptr);

    const Content &content() const;
    bool contains(QByteArrayView term) const;

private:
    std::shared_ptr<const Content> m_content;
    std::shared_ptr<Later> m_later;
    qsizetype m_index = 0;
};
