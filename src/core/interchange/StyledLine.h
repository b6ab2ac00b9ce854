#pragma once

#include "core/interchange/RunStyle.h"

#include <QList>

/// One line of text with its styles, and the Markdown that a person would write for it.
class StyledLine {
public:
    struct Run {
        QString text;
        RunStyle style;
    };

    void append(QStringView text, const RunStyle &style);

    /// Call it behind a link. One whose text is its own address becomes that address alone, between the two `brackets` if any.
    void showAddress(const QString &address, QStringView brackets);

    /// Empties the line and answers its text.
    QString takeText();

    bool isEmpty() const { return m_runs.isEmpty(); }
    bool isBlank() const;
    bool hasStyle() const;
    /// The last unit; a space at the start of the line.
    QChar last() const { return isEmpty() ? u' ' : m_runs.last().text.back(); }

    /// Blanks stand outside the markers, which close in the reverse of the order in which they open.
    QString markdown() const;

private:
    QList<Run> m_runs; ///< none is empty, and neighbours differ in style
};
