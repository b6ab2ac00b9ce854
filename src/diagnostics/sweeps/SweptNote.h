#pragma once

#include "diagnostics/EditorProbe.h"

/// A note in the editor that is gone through line by line.
class SweptNote : public EditorProbe {
public:
    using EditorProbe::EditorProbe;

    const StructureLines &lines() const { return context().lines.lines(); }
    bool isFoldedAway(qsizetype offset) const { return context().folds.isHidden(offset); }
    /// Whether the line stands there by itself, with text to click on; a drawn block doesn't.
    bool isText(const StructureLine &line) const;
    /// The beginning of a line, for messages.
    QString label(const StructureLine &line) const { return text().mid(line.start, std::min(line.contentLength, qsizetype(14))); }

    /// How high each line stands, in whole points (-1: not at all), and the height of all of them.
    QList<int> tops();

    enum class Place { Start, Middle, End };
    /// Scrolls to the line and clicks on its text. False where there is nothing to click.
    bool click(const StructureLine &line, Place place);

private:
    std::optional<QPointF> point(const StructureLine &line, Place place);
};
