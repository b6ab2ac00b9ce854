#pragma once

#include <QTextBoundaryFinder>
#include <QTextLayout>

#include <optional>

/// For each line that a word fills, Qt looks at all that is left of the word: a million letters without a blank would take half a
/// minute. Where only the width can end the line, it is told so.
class LongWords {
public:
    explicit LongWords(QTextLayout &layout) : m_layout(layout), m_usual(layout.textOption()), m_anywhere(m_usual)
    {
        m_anywhere.setWrapMode(QTextOption::WrapAnywhere);
        if (layout.text().size() > longWord && m_usual.wrapMode() == QTextOption::WrapAtWordBoundaryOrAnywhere)
            m_breaks.emplace(QTextBoundaryFinder::Line, layout.text());
    }
    ~LongWords()
    {
        if (m_breaks)
            m_layout.setTextOption(m_usual);
    }
    Q_DISABLE_COPY_MOVE(LongWords)

    /// For the line that begins at `start`.
    void prepare(qsizetype start)
    {
        if (!m_breaks)
            return;
        if (start >= m_end) {
            m_breaks->setPosition(start);
            const qsizetype end = m_breaks->toNextBoundary();
            m_end = end < 0 ? m_layout.text().size() : end;
        }
        m_layout.setTextOption(m_end - start > longWord ? m_anywhere : m_usual);
    }

private:
    static constexpr qsizetype longWord = 2000; ///< more than any line holds

    QTextLayout &m_layout;
    const QTextOption m_usual;
    QTextOption m_anywhere;
    std::optional<QTextBoundaryFinder> m_breaks;
    qsizetype m_end = 0; ///< of the word that the last line began with
};
