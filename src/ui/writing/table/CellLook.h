#pragma once

#include "core/markdown/InlineSpan.h"
#include "core/markdown/MarkdownTable.h"
#include "ui/text/StyledParagraph.h"

#include <QHash>
#include <QMarginsF>

struct EditorStyle;

/// How the text of a table's cell is shown.
struct CellLook {
    const EditorStyle *style = nullptr;
    bool isHeader = false;
    MarkdownTable::Align align = MarkdownTable::Align::None;
    QHash<QString, int> footnotes; ///< the numbers of those that the note has
    bool isBelowArabic = false; ///< Or Hebrew: what has no letters yet begins at the right, as its column's header does.

    friend bool operator==(const CellLook &, const CellLook &) = default;

    /// What people read and write for a cell's source: without the backslashes that only keep it in the table.
    static QString written(const QString &source);

    /// The place in a source that an offset in its text means.
    static qsizetype placeInSource(QStringView source, qsizetype offset);

    /// What leads somewhere at a place in the text.
    static std::optional<InlineSpan> linkAt(const QString &text, qsizetype offset);

    /// As it is written, for whoever edits it.
    StyledParagraph plain(const QString &text) const;
    /// With its styles, and its markup out of sight.
    StyledParagraph atRest(const QString &text) const;

    qreal lineHeight() const;
    /// Room around the text. The lines are further apart than the letters of one are high: above the first, that is too much.
    QMarginsF padding() const;
};
