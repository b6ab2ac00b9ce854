#include "ui/media/reader/LetterPlaces.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

/// What it costs to have a letter wider or narrower than the others, to cut through one, to leave one out, to take in blank
/// room, and to stray from where the engine has seen it.
constexpr double unevenWide = 6, unevenNarrow = 1, cut = 3, left = 4, empty = 1, astray = 0.15;
/// Of the letters, in heights. The engine takes some lines for much higher than they are; others have room between their letters.
constexpr double widths[] = {0.62, 0.68, 0.74, 0.8, 0.86, 0.93, 1, 1.07, 1.14, 1.22, 1.32, 1.45};
constexpr float blank = 0.02f;
constexpr double never = std::numeric_limits<double>::infinity();

/// All ways to cut the line into its letters, of which the cheapest is found from left to right.
class Cuts {
public:
    Cuts(const QList<LetterPlaces::Letter> &letters, const std::vector<float> &ink, double width)
        : m_ink(ink), m_width(width), m_inked(ink.size() + 1)
    {
        for (size_t x = 0; x < ink.size(); ++x)
            m_inked[x + 1] = m_inked[x] + (ink[x] > blank ? left / width : 0);
        std::vector<double> costs = m_inked; // of all that ends here
        for (const LetterPlaces::Letter &letter : letters) {
            if (letter.isAfterSpace)
                skip(costs);
            costs = place(letter, costs);
        }
        for (size_t x = 0; x < costs.size(); ++x)
            costs[x] += m_inked.back() - m_inked[x];
        const auto end = std::ranges::min_element(costs);
        m_cost = *end;
        m_end = int(end - costs.begin());
    }

    double cost() const { return m_cost; }
    void applyTo(QList<LetterPlaces::Letter> &letters) const
    {
        int end = m_end;
        size_t step = m_steps.size();
        for (auto letter = letters.rbegin(); letter != letters.rend(); ++letter) {
            letter->end = end;
            end = m_steps[--step][size_t(end)];
            letter->start = end;
            if (letter->isAfterSpace)
                end = m_steps[--step][size_t(end)];
        }
    }

private:
    /// Any room may follow, as long as nothing is written there.
    void skip(std::vector<double> &costs)
    {
        std::vector<int> &from = m_steps.emplace_back(costs.size());
        for (size_t x = 1; x < costs.size(); ++x) {
            const double farther = costs[x - 1] + m_inked[x] - m_inked[x - 1];
            from[x] = farther < costs[x] ? from[x - 1] : int(x);
            costs[x] = std::min(farther, costs[x]);
        }
    }

    std::vector<double> place(const LetterPlaces::Letter &letter, const std::vector<double> &costs)
    {
        const int last = int(costs.size()) - 1;
        const double usual = letter.isWide ? m_width : m_width / 2, uneven = letter.isWide ? unevenWide : unevenNarrow;
        const int least = std::max(1, int(usual * (letter.isWide ? 0.7 : 0.4))), most = int(usual * (letter.isWide ? 1.3 : 1.8)) + 1;
        std::vector<double> ends(costs.size(), never);
        std::vector<int> &from = m_steps.emplace_back(costs.size());
        const int first = std::max(0, int(letter.start - 1.5 * m_width)), end = std::min(last, int(letter.start + 1.5 * m_width));
        for (int start = first; start <= end; ++start) {
            const double away = (start - letter.start) / m_width, here = costs[size_t(start)] + astray * away * away;
            if (here == never)
                continue;
            for (int x = start + least; x <= std::min(last, start + most); ++x) {
                const double difference = (x - start - usual) / usual;
                const double written = (m_inked[size_t(x)] - m_inked[size_t(start)]) / left;
                const double cost = here + uneven * difference * difference + empty * ((x - start) / m_width - written) + (x < last ? cut * double(m_ink[size_t(x)]) : 0);
                if (cost < ends[size_t(x)]) {
                    ends[size_t(x)] = cost;
                    from[size_t(x)] = start;
                }
            }
        }
        return ends;
    }

    const std::vector<float> &m_ink;
    const double m_width;
    std::vector<double> m_inked; ///< what it costs to leave out all up to here
    std::vector<std::vector<int>> m_steps; ///< where each began, by its end
    double m_cost = never;
    int m_end = 0;
};

} // namespace

void LetterPlaces::fit(QList<Letter> &letters, const std::vector<float> &ink, double height)
{
    std::optional<Cuts> best;
    for (const double width : widths) {
        Cuts cuts(letters, ink, width * height);
        if (!best || cuts.cost() < best->cost())
            best.emplace(std::move(cuts));
    }
    if (best->cost() < never)
        best->applyTo(letters);
}
