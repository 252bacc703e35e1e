#include "tavolin/cloning/smart_strokes.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/clone.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/cloning/auto_painting_settings.h"
#include "tavolin/cloning/stroke_numbers.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/engine/stroke_points.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double shortest = 10; // stroke, in pixels

struct Place {
    double h, v;
};

// Along the edge that is nearest. Nothing: it is too far away for this stroke.
std::optional<double> direction_at(const LuminanceMap& map, const SmartStrokeShape& shape, const Place& place,
                                   int farthest)
{
    constexpr double wavering = 0.1 * std::numbers::pi;
    const int limit = shape.details < 1 ? int(std::ceil(farthest * shape.details)) : farthest;
    LuminanceMap::Slope slope;
    for (int distance = 2; distance <= farthest; ++distance) {
        if (distance > limit)
            return {};
        slope = map.SlopeAt(place.h, place.v, distance);
        if (slope.IsSteeperThan(shape.gradient))
            break;
    }
    return std::atan2(slope.up, -slope.across) + (random_fraction() - 0.5) * wavering + std::numbers::pi / 2;
}

std::vector<BrushSavePnt> sampled(const std::vector<Place>& places, double part)
{
    const size_t step = size_t(std::max(1.0, double(places.size()) * part));
    std::vector<BrushSavePnt> points;
    for (size_t i = 0; i < places.size(); ++i)
        if (i % step == 0 || i + 1 == places.size())
            points.push_back({.x = nearest_fixed(places[i].h),
                              .y = nearest_fixed(places[i].v),
                              .time = int32_t(i),
                              .pressure = 0x10000,
                              .wheel = 0x10000});
    return points;
}

} // namespace

std::optional<LuminanceMap> map_clone_source(const canvas& document, int smoothing)
{
    LuminanceMap map(document.height, document.width);
    std::vector<uint32_t> row(size_t(document.width));
    for (int16_t v = 0; v < document.height; ++v) {
        std::ranges::fill(row, 0xFFFFFFu);
        clone_get(v, 0, document.width, row.data());
        std::ranges::transform(row, map.Row(v), luminance_of);
    }
    progress_begin(wide_to_utf8(StringTable::Instance().Lookup(L"AutoPainting", L"Looking")).c_str());
    const bool done = map.Smooth(smoothing);
    progress_end();
    return done ? std::optional(std::move(map)) : std::nullopt;
}

SmartStrokeShape::SmartStrokeShape(const SmartStrokePass& pass, double radius, const LuminanceMap& map)
{
    const auto length = [radius](Fixed times) { return std::max(shortest, real(times) * radius); };
    average_length = length(pass.average_length);
    least_length = length(pass.least_length);
    greatest_length =
        std::max(least_length, std::min(length(pass.greatest_length), 0.5 * std::min(map.Height(), map.Width())));
    random_length = real(pass.random_length);
    sampling = real(pass.sampling);
    gradient = int(std::lround(real(pass.gradient_threshold)));
    details = real(pass.details_threshold);
}

std::vector<BrushSavePnt> trace_smart_stroke(const LuminanceMap& map, const SmartStrokeShape& shape, double h, double v)
{
    constexpr double farthest_edge = 239;
    const double wanted =
        (random_fraction() - 0.5) * (shape.greatest_length - shape.least_length) * shape.random_length +
        shape.average_length;
    const double length = std::clamp(wanted, shape.least_length, shape.greatest_length);
    const size_t count = std::min(size_t(std::ceil(length)), StrokePointList::most_points);
    std::vector<Place> places = {{std::clamp(h, 0.0, double(map.Width())), std::clamp(v, 0.0, double(map.Height()))}};
    while (places.size() < count) {
        const Place last = places.back();
        const auto direction = direction_at(map, shape, last, int(std::min(length, farthest_edge)));
        if (!direction)
            return {};
        places.push_back({last.h + std::cos(*direction), last.v + std::sin(*direction)});
    }
    return sampled(places, shape.sampling);
}
