#include "tavolin/shapes/shape_drawing.h"

#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/outline_filler.h"
#include "tavolin/shapes/shape_outline.h"
#include "tavolin/shapes/shape_stroke.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

constexpr uint16_t full_opacity = 0xFFFF;
constexpr int32_t full = 0x10000; // coverage
constexpr uint32_t colour_bits = 0x00FFFFFF;

struct PartLook {
    uint32_t colour;
    uint16_t opacity;
    int method;
};

PartLook look_of(const shape& drawn, ShapePart part)
{
    if (part == ShapePart::Fill)
        return {drawn.fill_color & colour_bits, drawn.fill_opacity, drawn.FillMethod()};
    return {drawn.stroke_color & colour_bits, drawn.stroke_opacity, drawn.StrokeMethod()};
}

bool has_part(const shape& drawn, ShapePart part)
{
    return part == ShapePart::Fill ? drawn.IsFilled() : drawn.IsStroked();
}

double scale_of(const drawing_transform& transform)
{
    return std::sqrt(std::abs(transform.a * transform.d - transform.b * transform.c));
}

// The pixels of the buffer that the shape can touch.
Rect touched_area(const shape& drawn, const drawing_transform& transform, const Rect& clip)
{
    const TNxRect& extent = drawn.extent;
    double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;
    for (const TNxPoint corner : {extent.TopLeft(), extent.TopRight(), extent.BottomLeft(), extent.BottomRight()}) {
        const double h = corner.x / 65536.0, v = corner.y / 65536.0;
        const double x = transform.a * h + transform.c * v + transform.tx;
        const double y = transform.b * h + transform.d * v + transform.ty;
        left = std::min(left, x);
        right = std::max(right, x);
        top = std::min(top, y);
        bottom = std::max(bottom, y);
    }
    const auto whole = [](double value) { return to_short(int(std::clamp(value, -32768.0, 32767.0))); };
    return common_rect(
        {whole(std::floor(top)), whole(std::floor(left)), whole(std::ceil(bottom)), whole(std::ceil(right))}, clip);
}

void add_fill(const shape& drawn, OutlineFiller& filler)
{
    for_each_outline(drawn, [&](const shape& outline) {
        for (int i = 0; i < segment_count(outline); ++i)
            filler.Add(outline_segment(outline, i));
        if (outline.IsOpen() && !outline.points.empty())
            filler.AddLine(outline.points.back().anchor, outline.points.front().anchor);
    });
}

void add_stroke(const shape& drawn, OutlineFiller& filler, double scale)
{
    for (const outline_polygon& polygon : shape_stroke_polygons(drawn, scale))
        for (size_t i = 1; i < polygon.size(); ++i)
            filler.AddLine(polygon[i - 1], polygon[i]);
}

// Calls `use` for each run of covered pixels: its first one, and the coverage of all.
template <class Use>
void scan_part(const shape& drawn, ShapePart part, const drawing_buffer& buffer, const drawing_transform& transform,
               const Rect& clip, const Use& use)
{
    const Rect area =
        touched_area(drawn, transform, common_rect(clip, {0, 0, to_short(buffer.rows), to_short(buffer.width)}));
    if (is_empty_rect(area))
        return;
    const bool even_odd = part == ShapePart::Fill && drawn.flags & shape_flag::even_odd;
    OutlineFiller filler(even_odd ? FillRule::EvenOdd : FillRule::NonZero, transform, area);
    if (part == ShapePart::Fill)
        add_fill(drawn, filler);
    else
        add_stroke(drawn, filler, scale_of(transform));
    filler.Fill([&](int row, int left, std::span<const int32_t> coverage) {
        const int v = area.top + row, h = area.left + left;
        use(buffer.pixels + ptrdiff_t(v) * buffer.width + h, v, h, coverage);
    });
}

uint32_t transparency_bits(int32_t coverage)
{
    return coverage >= full ? 0 : uint32_t(255 - std::max(coverage, 0) / 256) << 24;
}

// Where a full weight leaves none of the old pixel.
void lay_colour(uint32_t* pixels, const PartLook& look, std::span<const int32_t> coverage)
{
    const bool opaque = look.opacity == full_opacity;
    const int32_t opacity = opaque ? full : look.opacity;
    const int32_t rounding = !opaque ? 0x4000 : look.colour == 0 ? 0x7FFF : 0;
    for (size_t i = 0; i < coverage.size(); ++i) {
        const int32_t covered = std::clamp(coverage[i], 0, full);
        const int32_t weight = opaque ? covered : (opacity >> 3) * (covered >> 1) >> 12;
        if (weight >= full) {
            pixels[i] = look.colour;
            continue;
        }
        uint32_t mixed = pixels[i] & ~colour_bits;
        for (int shift = 0; shift < 24; shift += 8) {
            const int32_t from = pixels[i] >> shift & 0xFF, to = look.colour >> shift & 0xFF;
            mixed |= uint32_t(from + (((to - from) * (weight >> 1) + rounding) >> 15)) << shift;
        }
        pixels[i] = mixed;
    }
}

// Runs of colour, as a layer would hold them.
class ColourRun
{
public:
    explicit ColourRun(uint32_t colour) : m_colour(colour) {}

    const uint32_t* With(std::span<const int32_t> coverage)
    {
        m_pixels.resize(coverage.size());
        std::ranges::transform(coverage, m_pixels.begin(),
                               [this](int32_t covered) { return m_colour | transparency_bits(covered); });
        return m_pixels.data();
    }

private:
    const uint32_t m_colour;
    std::vector<uint32_t> m_pixels;
};

} // namespace

ShownPixel::ShownPixel(const drawing_transform& to)
{
    const double area = to.a * to.d - to.b * to.c;
    if (area == 0)
        return;
    m_back = {to.d / area, -to.b / area, -to.c / area, to.a / area};
    m_back.tx = -(m_back.a * to.tx + m_back.c * to.ty);
    m_back.ty = -(m_back.b * to.tx + m_back.d * to.ty);
}

Point ShownPixel::At(int h, int v) const
{
    const double x = h + 0.5, y = v + 0.5;
    const auto whole = [](double value) { return int16_t(std::clamp(std::floor(value), -32768.0, 32767.0)); };
    return {whole(m_back.b * x + m_back.d * y + m_back.ty), whole(m_back.a * x + m_back.c * y + m_back.tx)};
}

void draw_shape(const shape& drawn, ShapePart part, const drawing_buffer& buffer, const drawing_transform& transform,
                const Rect& clip, DrawingTarget target)
{
    const PartLook look = look_of(drawn, part);
    if (look.opacity == 0 || !has_part(drawn, part))
        return;
    const auto scan = [&](const auto& use) { scan_part(drawn, part, buffer, transform, clip, use); };
    const bool is_normal = look.method == 0 || look.method == 8;
    if (target == DrawingTarget::Opaque && is_normal) {
        scan(
            [&](uint32_t* pixels, int, int, std::span<const int32_t> coverage) { lay_colour(pixels, look, coverage); });
        return;
    }
    layer_shape_combine_setup(&drawn, part == ShapePart::Stroke, target == DrawingTarget::Transparent);
    ColourRun run(look.colour);
    const ShownPixel shown(transform);
    scan([&](uint32_t* pixels, int v, int h, std::span<const int32_t> coverage) {
        combine_run(pixels, run.With(coverage), int(coverage.size()), [&](int i) { return shown.At(h + i, v); });
    });
}

layer* render_shape_part(const shape& drawn, ShapePart part)
{
    constexpr int band_rows = 64;
    const Rect& area = drawn.bounds;
    canvas* const document = current_document();
    if (!has_part(drawn, part) || drawn.points.size() < 2 || is_empty_rect(area))
        return nullptr;
    const PartLook look = look_of(drawn, part);
    const uint32_t clear = look.colour | 0xFF000000;
    layer* const made = new_layer_for_rect(document, area, 0xFF000000);
    if (!made)
        return nullptr;
    made->name = drawn.name;
    made->opacity = look.opacity;
    made->composite_method = int16_t(look.method);
    made->masking_on = true;

    const int width = rect_width(area);
    std::vector<uint32_t> pixels;
    for (int top = area.top; top < area.bottom; top += band_rows) {
        const int rows = std::min(band_rows, area.bottom - top);
        pixels.assign(size_t(width) * size_t(rows), clear);
        drawing_transform to_band;
        to_band.tx = -area.left;
        to_band.ty = -top;
        scan_part(drawn, part, {pixels.data(), rows, width}, to_band, {0, 0, to_short(rows), to_short(width)},
                  [&](uint32_t* run, int, int, std::span<const int32_t> coverage) {
                      for (size_t i = 0; i < coverage.size(); ++i)
                          run[i] = look.colour | transparency_bits(coverage[i]);
                  });
        for (int row = 0; row < rows; ++row)
            made->pixels->pb_put(top + row - made->origin_v, area.left - made->origin_h, width,
                                 &pixels[size_t(row) * size_t(width)]);
    }
    return made;
}

bool render_shape_pictures(const shape& drawn, picture*& fill, picture*& stroke)
{
    fill = render_shape_part(drawn, ShapePart::Fill);
    stroke = render_shape_part(drawn, ShapePart::Stroke);
    const bool complete = (fill || !drawn.IsFilled()) && (stroke || !drawn.IsStroked());
    if (!complete) {
        release_cruiser(std::exchange(fill, nullptr));
        release_cruiser(std::exchange(stroke, nullptr));
    }
    return fill || stroke;
}
