#include "bristlon/dynamic/bristles/bristle_set.h"

#include "bristlon/dabs/static_bristles.h"
#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/wash.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/random.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace bristlon
{

namespace
{

constexpr double most_bristles = 10000;

// Draws the random properties of bristles without a trace in the sequences that strokes draw from.
class BristleMaker
{
public:
    explicit BristleMaker(const DynamicBrushShared& shared) : m_random(shared.random), m_engine_state(random_state()) {}
    ~BristleMaker() { random_seed(m_engine_state); }
    BristleMaker(const BristleMaker&) = delete;
    BristleMaker& operator=(const BristleMaker&) = delete;

    BrushBristle Make(float weight)
    {
        const BrushVariant& brush = variant();
        const float volume = brush.bristle_random_volume, size = brush.bristle_random_size;
        BrushBristle bristle;
        bristle.weight = std::max(0.0f, weight - 0.5f * m_random.Next());
        bristle.volume_factor = m_random.Next() * volume + (1 - volume);
        bristle.size_factor = std::max(0.1f, m_random.Next() * size + (1 - size));
        bristle.loaded_color = bristle.color = varied_own_color();
        return bristle;
    }

private:
    BrushRandom m_random;
    const int32_t m_engine_state;
};

// The pattern of points, tiled over a disc. Lengths are in cells of the pattern.
struct BristleDisc {
    BristleDisc()
    {
        const BristlePoints& points = bristle_points();
        const double radius = variant().radius;
        cell = bristle_spacing() / points.mean_weight;
        reach = radius > 0 ? radius / cell : 0;
        const double count = double(points.places.size()) * std::numbers::pi;
        reach = std::min(reach, std::sqrt(most_bristles / count));
        tiles = ceil_float_to_short(float(reach - 0.5));
    }

    template <class Visit>
    void ForPoints(const Visit& visit) const
    {
        const bool even = lays_even_wash(variant());
        for (int row = -tiles; row <= tiles; ++row)
            for (int column = -tiles; column <= tiles; ++column)
                for (const PlanePoint& place : bristle_points().places) {
                    const double x = column + place.x - 0.5, y = row + place.y - 0.5;
                    const double distance = std::sqrt(x * x + y * y) / reach;
                    if (distance < 1)
                        visit(float(x), float(y),
                              float(even ? even_wash_weight(distance) : std::min(1.0, (1 - distance) * 5)));
                }
    }

    double cell = 1; // pixels
    double reach = 0;
    int tiles = 0;
};

} // namespace

float bristle_spacing()
{
    const BrushVariant& brush = variant();
    const float size = brush.use_feature_map ? feature_size_by_radius(brush) : brush.feature_size;
    constexpr float usual = 0.1f, smallest = 0.001f;
    return size > 0 ? std::max(size, smallest) : usual;
}

std::vector<BrushBristle> bristles_in_disc(const DynamicBrushShared& shared)
{
    const BristleDisc disc;
    size_t count = 0;
    disc.ForPoints([&](float, float, float) { ++count; });
    host.tile_memory_prep(int64_t(std::max<size_t>(count, 1) * sizeof(BrushBristle)));

    std::vector<BrushBristle> bristles;
    bristles.reserve(std::max<size_t>(count, 1));
    BristleMaker maker(shared);
    disc.ForPoints([&](float x, float y, float weight) {
        BrushBristle& bristle = bristles.emplace_back(maker.Make(weight));
        bristle.u = float(x / disc.reach);
        bristle.v = float(y / disc.reach);
        bristle.offset_x = float(x * disc.cell);
        bristle.offset_y = float(y * disc.cell);
    });
    if (bristles.empty())
        bristles.push_back(maker.Make(1));
    return bristles;
}

std::vector<BrushBristle> loose_bristles(const DynamicBrushShared& shared, size_t count)
{
    host.tile_memory_prep(int64_t(count * sizeof(BrushBristle)));
    BristleMaker maker(shared);
    std::vector<BrushBristle> bristles(count);
    std::ranges::generate(bristles, [&] { return maker.Make(1); });
    return bristles;
}

} // namespace bristlon
