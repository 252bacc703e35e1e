#include "tavolin/effects/esoterica/growth.h"

#include "tavolin/base/toolbox/random_numbers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double full_turn = 2 * std::numbers::pi;
constexpr double one = 65536;
constexpr int most_levels = 11, most_first_branches = 20;

int whole(Fixed value, int most)
{
    return std::clamp((value + 0x8000) >> 16, 1, most);
}

PlanePoint at_angle(PlanePoint from, double angle, double distance)
{
    return from + PlanePoint{std::cos(angle), std::sin(angle)} * distance;
}

class Growing
{
public:
    Growing(const GrowthSettings& settings, PlanePoint middle, double radius)
        : m_settings(settings),
          m_middle(middle),
          m_levels(whole(settings.levels, most_levels)),
          m_first_branches(whole(settings.first_branches, most_first_branches)),
          m_length_factor(settings.length_factor / one),
          m_width_factor(settings.width_factor / one)
    {
        double lengths = 0, next = 1; // a straight line of all levels reaches the radius
        for (int level = 0; level < m_levels; ++level, next *= m_length_factor)
            lengths += next;
        m_first = {0, radius / lengths, radius * settings.first_width / one};
    }

    std::vector<Branch> Grow()
    {
        if (m_settings.is_tree)
            GrowTrunks();
        else
            GrowRing(m_middle, m_first, 0, full_turn, 0);
        return std::move(m_branches);
    }

private:
    struct Size {
        int level;
        double length, width;
    };

    // Around one half; the ends are as far apart as the jitter.
    double Part() const { return (random_real() - 0.5) * m_settings.jitter / one + 0.5; }

    Size Next(const Size& size) const
    {
        return {size.level + 1, size.length * m_length_factor, size.width * m_width_factor};
    }

    void Add(PlanePoint from, PlanePoint to, const Size& size)
    {
        m_branches.push_back({from, to, size.width, size.width * m_width_factor});
    }

    void GrowTrunks()
    {
        const double sector = full_turn / m_first_branches;
        for (int i = 0; i < m_first_branches; ++i) {
            const double angle = (i + Part()) * sector;
            const PlanePoint end = at_angle(m_middle, angle, m_first.length);
            Add(m_middle, end, m_first);
            GrowPair(end, Next(m_first), angle, m_settings.spread / one);
        }
    }

    void GrowPair(PlanePoint node, const Size& size, double angle, double spread)
    {
        if (size.level >= m_levels)
            return;
        const double left = angle - spread * Part(), right = angle + spread * Part();
        for (const double way : {left, right}) {
            const PlanePoint end = at_angle(node, way, size.length);
            Add(node, end, size);
            GrowPair(end, Next(size), way, spread * m_settings.spread_factor / one);
        }
    }

    // From a node, within a sector around the middle.
    void GrowRing(PlanePoint node, const Size& size, double start, double end, double radius)
    {
        if (size.level >= m_levels)
            return;
        const int count = size.level == 0 ? m_first_branches : size.level == 1 ? 3 : 2;
        const double sector = (end - start) / count;
        radius += size.length;
        for (int i = 0; i < count; ++i) {
            const double from = start + i * sector;
            const PlanePoint next = at_angle(m_middle, from + sector * Part(), radius);
            Add(node, next, size);
            GrowRing(next, Next(size), from, from + sector, radius);
        }
    }

    const GrowthSettings& m_settings;
    const PlanePoint m_middle;
    const int m_levels, m_first_branches;
    const double m_length_factor, m_width_factor;
    Size m_first = {};
    std::vector<Branch> m_branches;
};

} // namespace

std::vector<Branch> grow_branches(const GrowthSettings& settings, PlanePoint middle, double radius)
{
    return Growing(settings, middle, radius).Grow();
}
