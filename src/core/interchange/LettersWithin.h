#pragma once

#include "core/markdown/Letters.h"

/// What the letters of a line are that is written from texts of another program. There, stars are stars.
class LettersWithin {
public:
    /// A text that stands at a place of the line, with marks around it. `isText`: its signs are letters, but those of code and addresses,
    /// which no backslash makes text.
    void add(const QString &text, bool isText, const Letters::Marks &around, qsizetype place);

    /// The line with backslashes where its letters would be read as marks.
    QString keptIn(const QString &line) const;

    /// Tells a mark that begins at a place of the line from others.
    static qsizetype own(qsizetype place) { return -2 - place; }

private:
    void read(const QString &text, TextRange part, Letters::Rules::Marks rule, const Letters::Marks &around, qsizetype place);

    std::vector<Letters::Letter> m_letters;
    bool m_hasText = false; ///< that might be read as marks
};
