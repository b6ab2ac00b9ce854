#pragma once

#include "core/markdown/Comments.h"
#include "core/markdown/StructureLine.h"
#include "core/markdown/StructureScan.h"

#include <QList>
#include <QStringList>

#include <functional>

/// Some lines of a text, read together, so that an edit costs the section that it touches. Lists never reach from one into
/// another; of other blocks, the state says what goes on. Places count from the section's start, and so do blocks.
struct StructureSection {
    using State = StructureScan::State;
    struct Footnote {
        QString name;
        qsizetype place = 0;
        bool isInNote = false; ///< of a reference in the text of a footnote
    };
    /// Whether a section of so many lines may end before a line that starts there.
    using MayEnd = std::function<bool(qsizetype start, const State &state, qsizetype lines)>;

    /// `state` becomes the one behind the section. It ends by itself where it can when it has grown long.
    StructureSection(const StructureScan &scan, qsizetype start, State &state, const MayEnd &mayEnd);

    qsizetype length() const { return lines.last().end(); }

    State before;
    QList<StructureLine> lines;    ///< never empty
    qsizetype tableGoesOn = 0; ///< lines of a table that began above: number -1
    qsizetype quoteGoesOn = 0; ///< the same for a quote or callout
    QList<TableBlock> tables;
    QList<CalloutBlock> callouts;
    QStringList languages;         ///< of the code blocks that begin here, from number 1 on; 0 goes on from above
    QList<Footnote> definitions;   ///< with their lines
    QList<Footnote> references;    ///< with their offsets
    QList<Comments::Sign> comments;
    std::optional<LineSpan> frontMatter;
    int highestHeading = 7;        ///< the smallest level
};
