#pragma once

#include "core/colour/SRGB.h"

#include <QList>
#include <QStringList>

#include <algorithm>
#include <array>

/// Finds the colours of a family (a hue and a rule for the chroma) that are just readable on their background.
class LightnessSolver {
public:
    /// Which side of its background's lightness a colour lies on.
    enum class Direction { Darken, Lighten };

    /// A background that a colour has to be readable on as well.
    struct Constraint {
        SRGB background;
        double ratio;
    };
    using Constraints = QList<Constraint>;

    struct Solution {
        SRGB colour;
        double lightness;
    };

    /// The tones of a scale, lightest first.
    static constexpr std::array<double, 10> scaleLightness{0.97, 0.94, 0.855, 0.77, 0.685, 0.60, 0.515, 0.43, 0.345, 0.26};

    explicit LightnessSolver(SRGB main);

    /// The colour of the family with the least contrast that still reaches `target` on `background`; from there on
    /// away from the background until it is readable on the others too, which leaves a note under `name`.
    template<typename Family>
    Solution solved(const QString &name, double target, SRGB background, Direction direction, const Constraints &also,
                    const Family &family);

    /// One colour for each hue offset from the main colour (degrees), all of one lightness: that of the hardest hue.
    QList<SRGB> rotated(const QString &name, const QList<double> &offsets, double chroma, double target, SRGB background,
                        Direction direction, const Constraints &also = {});

    /// The main colour's hue at another lightness: full chroma at its own, less towards black and white.
    SRGB mainTone(double lightness, double factor = 1) const;

    /// Which roles had to move further than their own target asks, in the order they were solved.
    QStringList notes;

private:
    void addNote(const QString &name, double lightness);

    SRGB::Lch m_main;
    double m_pivot;
};

/// Each background with the same ratio.
LightnessSolver::Constraints on(const QList<SRGB> &backgrounds, double ratio);

/// The candidate with the most contrast; the first of equals.
SRGB readable(SRGB background, const QList<SRGB> &candidates);

template<typename Family>
LightnessSolver::Solution LightnessSolver::solved(const QString &name, double target, SRGB background, Direction direction,
                                                  const Constraints &also, const Family &family)
{
    const bool darken = direction == Direction::Darken;
    const double edge = background.oklab().l;
    double low = darken ? 0 : edge;
    double high = darken ? edge : 1;
    for (int round = 0; round < 40; ++round) {
        const double mid = (low + high) / 2;
        const bool reached = contrast(family(mid), background) >= target;
        (reached == darken ? low : high) = mid;
    }
    double lightness = darken ? low : high;
    SRGB colour = family(lightness);

    const auto isReadableEverywhere = [&] {
        return std::all_of(also.begin(), also.end(),
                           [&](const Constraint &pair) { return contrast(colour, pair.background) >= pair.ratio; });
    };
    bool moved = false;
    while (!isReadableEverywhere() && lightness > 0.02 && lightness < 0.99) {
        lightness += darken ? -0.004 : 0.004;
        colour = family(lightness);
        moved = true;
    }
    if (moved)
        addNote(name, lightness);
    return {colour, lightness};
}
