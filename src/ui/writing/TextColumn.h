#pragma once

#include "base/TextRange.h"

#include <QObject>

struct EditorStyle;
class TextSurface;

/// The column in which a note stands in its scroll area: centred, with room below it for the last line to be scrolled to the
/// top, and some of the text around wherever it is scrolled to. Without a scroll area it leaves the surface alone.
class TextColumn : public QObject {
public:
    explicit TextColumn(TextSurface &surface);

    /// How far the text begins below the upper edge.
    static constexpr qreal topMargin = 48;
    void fit(const EditorStyle &style);
    /// So that nobody writes at the very edge. False when that is up to the surface.
    bool scrollTo(TextRange range);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    qreal visibleHeight() const;
    void fit();

    TextSurface &m_surface;
    const EditorStyle *m_style = nullptr;
};
