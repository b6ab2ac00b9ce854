#pragma once

#include "core/colour/SRGB.h"

#include <QList>
#include <QStringList>

#include <optional>

/// Every colour of the program in light and dark, derived from two to four seed colours so that text stays readable.
struct ThemeColors {
    /// 0xRRGGBB values.
    struct Seeds {
        quint32 main = 0x0096A9;                 ///< hue and tone of links, selections, scales and categories
        quint32 base = 0xEDEAE3;                 ///< the light paper
        std::optional<quint32> accent = {};      ///< small marks
        std::optional<quint32> darkBase = {};    ///< the dark paper

        /// Reads "main,base[,accent[,dark base]]"; nothing unless the first two are colours. "-" leaves one out.
        static std::optional<Seeds> fromList(QStringView list);

        friend bool operator==(const Seeds &, const Seeds &) = default;
    };

    /// One of the colours that tell things apart.
    struct Category {
        SRGB text, dot, tint;

        friend bool operator==(const Category &, const Category &) = default;
    };

    struct SidebarIconColors {
        QList<SRGB> places; ///< one for each category hue
        SRGB neutral, folder;

        friend bool operator==(const SidebarIconColors &, const SidebarIconColors &) = default;
    };

    struct Roles {
        SRGB paper;
        SRGB listBackground;
        SRGB sidebarBackground;
        SRGB codeBackground;
        SRGB rule;
        SRGB raised;
        SRGB text;
        SRGB secondaryText;
        SRGB inlineCodeText;
        SRGB link;
        SRGB accent;
        SRGB textSelection;
        SRGB highlight;
        SRGB selectedRow;
        SRGB tertiaryText; ///< for large type
        SRGB onAccent;
        QList<SRGB> mainScale;    ///< ten tones, lightest first; the same in light and dark
        QList<SRGB> neutralScale; ///< likewise
        QList<Category> categories; ///< six; the first has the main hue
        SidebarIconColors sidebarIcons;
        SRGB codeKeyword;
        SRGB codeString;
        SRGB codeNumber;
        SRGB codeType;
        SRGB codeFunction;

        friend bool operator==(const Roles &, const Roles &) = default;
    };

    /// A pair that is drawn on top of each other, and the contrast that it needs.
    struct Check {
        QString mode;
        QString name;
        SRGB foreground;
        SRGB background;
        double required;

        double ratio() const { return contrast(foreground, background); }
        bool passes() const { return ratio() >= required; }
    };

    ThemeColors(); ///< from the default seeds
    explicit ThemeColors(const Seeds &seeds);

    /// The colours that the program shows: from the seeds in VANTU_THEME when it holds some, else from the default ones.
    static const ThemeColors &shared();

    QList<Check> checks() const;

    Roles light;
    Roles dark;
    /// Roles that were moved beyond their own target to stay readable elsewhere.
    QStringList adjustments;
    Seeds seeds;

    friend bool operator==(const ThemeColors &, const ThemeColors &) = default;
};
