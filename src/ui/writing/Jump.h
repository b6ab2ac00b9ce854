#pragma once

#include "base/TextRange.h"

#include <QPropertyAnimation>

class MarkdownSurface;

/// Brings a line to the top, so that the eye can follow, and shows it there.
class Jump : public QObject {
public:
    explicit Jump(MarkdownSurface &surface);

    void to(qsizetype place);

private:
    int positionAtTop() const;
    void arrive();

    MarkdownSurface &m_surface;
    QPropertyAnimation m_scrolling;
    TextRange m_line; ///< Shown when the scrolling ends.
};
