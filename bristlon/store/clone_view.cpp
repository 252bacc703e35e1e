#include "bristlon/store/clone_view.h"

#include "bristlon/engine/state.h"
#include "bristlon/store/clone_mapping.h"
#include "bristlon/store/store_row.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace bristlon
{

namespace
{

struct View {
    Rect area = {}; // of the source; empty: no view
    int source_width = 0, source_height = 0;
    std::vector<uint32_t> pixels;

    const uint32_t& At(int h, int v) const
    {
        const int row = std::clamp(v, 0, source_height - 1), column = std::clamp(h, 0, source_width - 1);
        return pixels[size_t(row - area.top) * size_t(area.right - area.left) + size_t(column - area.left)];
    }
};
View view;

MapPoint mapped(double h, double v)
{
    const MapPoint centre = {h + 0.5, v + 0.5};
    return *context.clone_points_needed < 4 ? clone_mapping.affine(centre) : clone_mapping.ThroughQuads(centre);
}

// The part of the source that the mapping takes the dab to, by the places of some of its pixels.
Rect mapped_area(const Rect& dab, const picture_record& source)
{
    constexpr int probe = 4;
    double left = source.width, top = source.height, right = 0, bottom = 0;
    for (int v = dab.top; v < dab.bottom + probe; v += probe)
        for (int h = dab.left; h < dab.right + probe; h += probe) {
            const MapPoint there = mapped(h, v);
            if (!std::isfinite(there.x) || !std::isfinite(there.y))
                continue;
            left = std::min(left, there.x);
            top = std::min(top, there.y);
            right = std::max(right, there.x);
            bottom = std::max(bottom, there.y);
        }
    const double margin = 2 + probe * std::max((right - left) / std::max(dab.right - dab.left, 1),
                                               (bottom - top) / std::max(dab.bottom - dab.top, 1));
    const auto limited = [](double place, int size) { return int16_t(std::clamp(place, 0.0, double(size))); };
    return {limited(top - margin, source.height), limited(left - margin, source.width),
            limited(bottom + margin, source.height), limited(right + margin, source.width)};
}

} // namespace

CloneView::CloneView(const Rect& dab)
{
    picture_record* source = context.clone_source();
    if (!store_chain.clone_row_fill || !source || !source->is_canvas || source->wrap_on)
        return;
    Rect in_document = dab;
    const Point origin = painted_origin();
    MacOffsetRect(&in_document, origin.h, origin.v);
    const Rect area = mapped_area(in_document, *source);
    constexpr int64_t most_pixels = 1 << 24; // a mapping may reach for the horizon
    const int64_t width = area.right - area.left, height = area.bottom - area.top;
    if (width <= 0 || height <= 0 || width * height > most_pixels)
        return;
    view.pixels.resize(std::max(view.pixels.size(), size_t(width * height)));
    for (int v = area.top; v < area.bottom; ++v)
        host.composite_row(source, area.left, int16_t(v), int16_t(width), &view.pixels[size_t((v - area.top) * width)]);
    view.area = area;
    view.source_width = source->width;
    view.source_height = source->height;
}

CloneView::~CloneView()
{
    view.area = {};
}

bool sample_clone_view(int64_t h, int64_t v, uint32_t* pixel)
{
    if (view.area.right == 0) // there is none
        return false;
    constexpr int middle = 0x8000; // of a pixel
    const int64_t x = h - middle, y = v - middle;
    const int column = int(x >> 16), row = int(y >> 16);
    const Rect& area = view.area;
    const auto holds = [](int place, int first, int end, int size) {
        return std::max(place, 0) >= first && std::min(place + 1, size - 1) < end;
    };
    if (!holds(column, area.left, area.right, view.source_width) ||
        !holds(row, area.top, area.bottom, view.source_height))
        return false;
    const uint32_t above[2] = {view.At(column, row), view.At(column + 1, row)};
    const uint32_t below[2] = {view.At(column, row + 1), view.At(column + 1, row + 1)};
    *pixel = host.blend_bilinear_pixels(above, below, int16_t(x >> 1 & 0x7FFF), int16_t(y >> 1 & 0x7FFF));
    return true;
}

} // namespace bristlon
