#pragma once

#include "ui/text/StyledParagraph.h"
#include "ui/theme/Fonts.h"

#include <QString>

#include <optional>

/// How the text of notes is set: the user's choices, and the fonts, heights and spaces that follow from them.
struct EditorTheme {
    using Design = Fonts::Face;
    using ImageSize = ::ImageSize;
    using MarkdownSymbols = ::MarkdownSymbols;

    /// One line of body text, measured downwards from its top.
    struct BodyLineMetrics {
        qreal inkTop, inkBottom; ///< of kanji
        qreal baseline;
        qreal height;

        friend bool operator==(const BodyLineMetrics &, const BodyLineMetrics &) = default;
    };

    struct Spacing {
        qreal before, after;
    };

    Design design = Design::System;
    qreal fontSize;
    qreal lineHeight; ///< of body text, in font sizes
    qreal maxWidth;
    bool spellCheck;
    ImageSize imageSize = ImageSize::Medium;

    friend bool operator==(const EditorTheme &, const EditorTheme &) = default;

    /// What holds until the user chooses.
    EditorTheme();
    /// The theme of the user's settings.
    static EditorTheme current();
    static MarkdownSymbols currentMarkdownSymbols();

    QFont font(qreal size, QFont::Weight weight = QFont::Normal) const { return Fonts::font(design, size, weight); }
    QFont bodyFont() const { return font(fontSize); }
    /// Level 1 to 6; other levels count as the nearest.
    QFont headingFont(int level) const;
    qreal codeFontSize() const;
    QFont codeFont() const { return Fonts::font(Fonts::Face::Code, codeFontSize()); }

    BodyLineMetrics bodyLineMetrics() const;
    qreal bodyLineHeight() const;
    qreal headingLineHeight(int level) const;
    qreal headingSpacingBefore(int level) const;
    qreal headingSpacingAfter() const;
    /// What a block quote needs above and below, so that its bar ends with the ink.
    Spacing quoteSpacing() const;

    // Extra height of a line lies above its letters.
    ParagraphStyle bodyParagraphStyle() const;
    ParagraphStyle codeParagraphStyle() const;
    /// A row drawn in place of a line (image, card, rule): exactly `height` high, spaced as if it were text.
    ParagraphStyle blockParagraphStyle(qreal height) const;
};

/// Nothing for images as wide as the text.
std::optional<qreal> displayWidth(EditorTheme::ImageSize size);
