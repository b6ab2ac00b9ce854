#pragma once

#include "core/interchange/RunStyle.h"

#include <QList>

/// One line of text with its styles, and the Markdown that a person would write for it.
class StyledLine {
public:
    /// What signs such as stars are in a text: marks as in Markdown, or letters that are to stay what they are.
    enum class Signs { Marks, Letters };
    struct Run {
        QString text;
        RunStyle style;
        Signs signs = Signs::Marks;
    };

    void append(QStringView text, const RunStyle &style, Signs signs = Signs::Marks);

    /// Call it behind a link. One whose text is its own address becomes that address alone, between the two `brackets` if any.
    void showAddress(const QString &address, QStringView brackets);

    /// Empties the line and answers its text.
    QString takeText();

    bool isEmpty() const { return m_runs.isEmpty(); }
    bool isBlank() const;
    bool hasStyle() const;
    /// The last unit; a space at the start of the line.
    QChar last() const { return isEmpty() ? u' ' : m_runs.last().text.back(); }

    /// Blanks stand outside the markers, which close in the reverse of the order in which they open. Signs that are letters get a
    /// backslash where they would be marks.
    QString markdown() const;

private:
    QList<Run> m_runs; ///< none is empty, and neighbours differ in more than their text
};
