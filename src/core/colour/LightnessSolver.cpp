/*
 * Derives tones from one main colour, whose lightness, chroma and hue are taken once in the
 * constructor. `rotated` leaves the search to `solved`, which reports through `addNote` when other
 * backgrounds pushed a colour further.
 */
#include "core/colour/LightnessSolver.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

// The clamp also keeps both divisors in `mainTone` well above zero: at least 0.15 and 0.25.
LightnessSolver::LightnessSolver(SRGB main) : m_main(main.oklch()), m_pivot(std::clamp(m_main.l, 0.25, 0.85)) {}

SRGB LightnessSolver::mainTone(double lightness, double factor) const
{
    const bool lighter = lightness > m_pivot;
    const double distance = lighter ? (1 - lightness) / (1 - m_pivot) : lightness / m_pivot;
    // A negative base with a fractional exponent would give NaN, hence the floor at 0. With the
    // pivot at 0.6, lightness 0.8 is halfway to white and keeps 0.5^0.75, about 59% of the chroma.
    const double chroma = m_main.c * std::pow(std::max(0.0, distance), lighter ? 0.75 : 1.2) * factor;
    return SRGB::oklch(lightness, chroma, m_main.h);
}

QList<SRGB> LightnessSolver::rotated(const QString &name, const QList<double> &offsets, double chroma, double target,
                                     SRGB background, Direction direction, const Constraints &also)
{
    const auto colour = [&](double lightness, double offset) { return SRGB::oklch(lightness, chroma, m_main.h + offset); };
    double common = direction == Direction::Darken ? 1 : 0;
    for (double offset : offsets) {
        const double lightness =
            solved(name, target, background, direction, also, [&](double l) { return colour(l, offset); }).lightness;
        // The lightness furthest from the background wins: darkening to 0.52 and 0.48 gives 0.48
        // for both hues.
        common = direction == Direction::Darken ? std::min(common, lightness) : std::max(common, lightness);
    }
    QList<SRGB> colours;
    for (double offset : offsets)
        colours.append(colour(common, offset));
    return colours;
}

void LightnessSolver::addNote(const QString &name, double lightness)
{
    notes.append(name + u": ほかの背景でも読めるよう、明るさを "_s + QString::number(lightness, 'f', 2) + u" にしました"_s);
}

LightnessSolver::Constraints on(const QList<SRGB> &backgrounds, double ratio)
{
    LightnessSolver::Constraints pairs;
    for (SRGB background : backgrounds)
        pairs.append({background, ratio});
    return pairs;
}

SRGB readable(SRGB background, const QList<SRGB> &candidates)
{
    // Needs at least one candidate, since the end of an empty list can't be dereferenced.
    return *std::max_element(candidates.begin(), candidates.end(),
                             [&](SRGB a, SRGB b) { return contrast(a, background) < contrast(b, background); });
}
