#include "bristlon/store/clone_view.h"

#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/store/clone_mapping.h"
#include "bristlon/store/store_row.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace bristlon
{

namespace
{

struct View {
    Rect area = {};   // of the source; empty: no view
    Rect limits = {}; // beyond them the last pixels within go on
    std::vector<uint32_t> pixels;

    const uint32_t& At(int h, int v) const
    {
        const int row = std::clamp<int>(v, limits.top, limits.bottom - 1);
        const int column = std::clamp<int>(h, limits.left, limits.right - 1);
        return pixels[size_t(row - area.top) * size_t(area.right - area.left) + size_t(column - area.left)];
    }
};
View view;

// A pattern has none.
Rect limits_of(const PictureRecord& source)
{
    constexpr int16_t first = std::numeric_limits<int16_t>::min(), last = std::numeric_limits<int16_t>::max();
    return source.wrap_on ? Rect{first, first, last, last} : source.Whole();
}

PlanePoint mapped(double h, double v)
{
    const PlanePoint centre = {h + 0.5, v + 0.5};
    return *context.clone_points_needed < 4 ? clone_mapping.affine(centre) : clone_mapping.ThroughQuads(centre);
}

// The part of the source that the mapping takes the dab to, by the places of some of its pixels.
Rect mapped_area(const Rect& dab, const Rect& limits)
{
    constexpr int probe = 4;
    double left = limits.right, top = limits.bottom, right = limits.left, bottom = limits.top;
    for (int v = dab.top; v < dab.bottom + probe; v += probe)
        for (int h = dab.left; h < dab.right + probe; h += probe) {
            const PlanePoint there = mapped(h, v);
            if (!std::isfinite(there.x) || !std::isfinite(there.y))
                continue;
            left = std::min(left, there.x);
            top = std::min(top, there.y);
            right = std::max(right, there.x);
            bottom = std::max(bottom, there.y);
        }
    const double margin = 2 + probe * std::max((right - left) / std::max(dab.right - dab.left, 1),
                                               (bottom - top) / std::max(dab.bottom - dab.top, 1));
    const auto limited = [](double place, int first, int end) {
        return int16_t(std::floor(std::clamp(place, double(first), double(end))));
    };
    return {limited(top - margin, limits.top, limits.bottom), limited(left - margin, limits.left, limits.right),
            limited(bottom + margin, limits.top, limits.bottom), limited(right + margin, limits.left, limits.right)};
}

} // namespace

CloneView::CloneView(const Rect& dab)
{
    PictureRecord* source = context.clone_source();
    if (!store_chain.clone_row_fill || !source || !source->is_canvas)
        return;
    Rect in_document = dab;
    const Point origin = painted_origin();
    MacOffsetRect(&in_document, origin.h, origin.v);
    const Rect limits = limits_of(*source), area = mapped_area(in_document, limits);
    constexpr int64_t most_pixels = 1 << 24; // a mapping may reach for the horizon
    const int64_t width = area.right - area.left, height = area.bottom - area.top;
    if (width <= 0 || height <= 0 || width * height > most_pixels)
        return;
    view.pixels.resize(std::max(view.pixels.size(), size_t(width * height)));
    const auto read = [source](int v, int h, int count, uint32_t* pixels) {
        host.composite_row(source, int16_t(h), int16_t(v), int16_t(count), pixels);
    };
    for (int v = area.top; v < area.bottom; ++v) {
        uint32_t* const row = &view.pixels[size_t((v - area.top) * width)];
        if (source->wrap_on)
            read_pattern(*source, v, area.left, int(width), row, read);
        else
            read(v, area.left, int(width), row);
    }
    view.area = area;
    view.limits = limits;
}

CloneView::~CloneView()
{
    view.area = {};
}

bool sample_clone_view(int64_t h, int64_t v, uint32_t* pixel)
{
    const Rect &area = view.area, &limits = view.limits;
    if (area.right == area.left) // there is none
        return false;
    constexpr int middle = 0x8000; // of a pixel
    const int64_t x = h - middle, y = v - middle;
    const int64_t column = x >> 16, row = y >> 16;
    const auto holds = [](int64_t place, int first, int end, int least, int most) {
        return std::max<int64_t>(place, least) >= first && std::min<int64_t>(place + 1, most - 1) < end;
    };
    if (!holds(column, area.left, area.right, limits.left, limits.right) ||
        !holds(row, area.top, area.bottom, limits.top, limits.bottom))
        return false;
    const int left = int(column), top = int(row);
    const uint32_t above[2] = {view.At(left, top), view.At(left + 1, top)};
    const uint32_t below[2] = {view.At(left, top + 1), view.At(left + 1, top + 1)};
    *pixel = host.blend_bilinear_pixels(above, below, int16_t(x >> 1 & 0x7FFF), int16_t(y >> 1 & 0x7FFF));
    return true;
}

} // namespace bristlon
