#pragma once

#include "core/markdown/Callout.h"
#include "ui/theme/Appearance.h"
#include "ui/theme/EditorTheme.h"
#include "ui/theme/Palette.h"

#include <QColor>
#include <QList>
#include <QMarginsF>
#include <QString>

#include <array>

/// Every font, measure and colour that the editor draws with, worked out once from the user's theme.
///
/// Colours are those of one look: build the style anew when the appearance changes.
struct EditorStyle {
    explicit EditorStyle(const EditorTheme &theme = {}, Look look = Appearance::shared().look());

    struct Callout {
        QColor text, accent;
        friend bool operator==(const Callout &, const Callout &) = default;
    };

    /// Copies have the same: what was worked out with one holds for the other.
    int edition = 0;

    // Type.
    qreal bodySize = 16;
    QFont body;
    QFont boldBody;
    QFont tableHeader;
    QFont code;
    std::array<QFont, 6> headings;
    QFont footnote; ///< Of a definition and its number.
    std::array<qreal, 12> numberWidths{}; ///< Of the digits, "." and ")" in body text.
    qreal spaceWidth = 0;

    // Heights.
    qreal lineHeight = 0;
    qreal codeLineHeight = 0;
    std::array<qreal, 6> headingLineHeights{};

    // Spaces. A block is a run of lines that belong together.
    qreal indentUnit = 0; ///< One level of lists, tasks and quotes.
    std::array<qreal, 6> headingSpaceBefore{};
    qreal headingSpaceAfter = 0;
    qreal bodySpaceAfter = 0;
    qreal listSpaceAfter = 0;
    qreal listBlockSpaceAfter = 0;
    EditorTheme::Spacing quoteBlockSpace{};
    EditorTheme::Spacing boxSpace{}; ///< Of code, pictures, cards and tables.
    /// From the edge of a code block's last line to that of its box: as much as there is above the first line.
    qreal codeBottomPadding = 0;
    /// Of code, from the edges of the text.
    qreal codeIndent = 0, codeTailIndent = 0;
    qreal codeOverhang = 0; ///< How far its box goes beyond the text on either side.
    qreal foldMarkerOffset = 12;
    qreal narrowestColumn = 180; ///< Of a table that has room enough.
    std::optional<qreal> imageWidth; ///< Absent: as wide as the text.
    qreal maxTextWidth = 0;
    bool checksSpelling = false;
    QColor mistake; ///< Under a word that the dictionary doesn't have.
    QSizeF inset{48, 48};

    // Colours.
    QColor text, secondary, accent, marker, placeholder, link, linkUnderline, tag;
    QColor background, caret, selection;
    QColor quoteBar, highlight, rule;
    QColor inlineCodeText, inlineCodeBackground, codeBackground;
    QList<QColor> codeColors; ///< comment, keyword, string, number, type, function
    std::array<Callout, 5> callouts;

    /// Other levels count as the nearest.
    const QFont &headingFont(int level) const { return headings[headingIndex(level)]; }
    qreal headingLineHeight(int level) const { return headingLineHeights[headingIndex(level)]; }
    /// A callout with a name of the user's own looks like a note.
    const Callout &callout(std::optional<CalloutKind> kind) const { return callouts[kind ? std::size_t(*kind) : 0]; }
    static QString calloutSymbol(std::optional<CalloutKind> kind);
    static Palette::Category calloutColors(CalloutKind kind);
    /// The width of a list number with what stands behind it, such as "10.".
    qreal numberWidth(QStringView number) const;
    /// How far a footnote's text stands behind its number.
    qreal footnoteIndent(int number) const;
    /// Room around the text in a view of that width: the column is centred, no wider than `maxTextWidth`.
    QMarginsF margins(qreal viewWidth, std::optional<qreal> vertical = {}) const;

    /// For a line that is as high as the box it shows.
    static void spaceBox(ParagraphStyle &paragraph, EditorTheme::Spacing space)
    {
        paragraph.lineHeight.reset();
        paragraph.spaceBefore = space.before;
        paragraph.spaceAfter = space.after;
    }

    static std::size_t headingIndex(int level) { return std::size_t(std::clamp(level, 1, 6) - 1); }
};
