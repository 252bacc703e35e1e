#include "tavolin/shapes/shape_drawing.h"

#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/shapes/kept_strokes.h"
#include "tavolin/shapes/outline_filler.h"
#include "tavolin/shapes/span_compositing.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{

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

double scale_of(const DrawingTransform& transform)
{
    return std::sqrt(std::abs(transform.a * transform.d - transform.b * transform.c));
}

struct BufferArea {
    double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;

    Rect Touched(const Rect& clip) const
    {
        const auto whole = [](double value) { return to_short(int(std::clamp(value, -32768.0, 32767.0))); };
        return common_rect(
            {whole(std::floor(top)), whole(std::floor(left)), whole(std::ceil(bottom)), whole(std::ceil(right))}, clip);
    }
};

// What the buffer shows of a rectangle, which may stand aslant there.
BufferArea area_in_buffer(const TNxRect& extent, const DrawingTransform& transform)
{
    BufferArea area;
    for (const TNxPoint corner : {extent.TopLeft(), extent.TopRight(), extent.BottomLeft(), extent.BottomRight()}) {
        const double h = corner.x / 65536.0, v = corner.y / 65536.0;
        const double x = transform.a * h + transform.c * v + transform.tx;
        const double y = transform.b * h + transform.d * v + transform.ty;
        area.left = std::min(area.left, x);
        area.right = std::max(area.right, x);
        area.top = std::min(area.top, y);
        area.bottom = std::max(area.bottom, y);
    }
    return area;
}

Rect whole_buffer(const DrawingBuffer& buffer)
{
    return {0, 0, to_short(buffer.rows), to_short(buffer.width)};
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
    const auto polygons = kept_stroke_polygons(drawn, scale);
    for (const OutlinePolygon& polygon : *polygons)
        for (size_t i = 1; i < polygon.size(); ++i)
            filler.AddLine(polygon[i - 1], polygon[i]);
}

// Calls `use` for each run of covered pixels: its first one, and the coverage of all.
template <class Use>
void scan_part(const shape& drawn, ShapePart part, const DrawingBuffer& buffer, const DrawingTransform& transform,
               const Rect& clip, const Use& use)
{
    const Rect area = area_in_buffer(drawn.extent, transform).Touched(common_rect(clip, whole_buffer(buffer)));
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

int ellipse_side_count(double radius)
{
    constexpr double most = 300, strays = 0.5;
    return int(std::clamp(2 * std::numbers::pi / std::sqrt(strays / radius), 8.0, most));
}

uint32_t transparency_bits(int32_t coverage)
{
    return coverage >= full ? 0 : uint32_t(255 - std::max(coverage, 0) / 256) << 24;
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

Point shown_pixel(const DrawingTransform& to_buffer, int h, int v)
{
    const auto whole = [](double value) { return int16_t(std::clamp(std::floor(value), -32768.0, 32767.0)); };
    return {whole((v + 0.5 - to_buffer.ty) / to_buffer.d + to_buffer.dragged.v),
            whole((h + 0.5 - to_buffer.tx) / to_buffer.a + to_buffer.dragged.h)};
}

void draw_shape(const shape& drawn, ShapePart part, const DrawingBuffer& buffer, const DrawingTransform& transform,
                const Rect& clip, DrawingTarget target)
{
    const PartLook look = look_of(drawn, part);
    if (look.opacity == 0 || !has_part(drawn, part))
        return;
    const auto scan = [&](const auto& use) { scan_part(drawn, part, buffer, transform, clip, use); };
    ColourRun run(look.colour);
    if (target == DrawingTarget::Dye && look.method == dye_method) {
        scan([&](uint32_t* pixels, int, int, std::span<const int32_t> coverage) {
            lay_dye_on_dye(pixels, run.With(coverage), int(coverage.size()), look.opacity);
        });
        return;
    }
    const PaintCombiner combiner =
        layer_shape_combine_setup(&drawn, part == ShapePart::Stroke, target != DrawingTarget::Opaque);
    scan([&](uint32_t* pixels, int v, int h, std::span<const int32_t> coverage) {
        combiner.Lay(pixels, run.With(coverage), int(coverage.size()),
                     [&](int i) { return shown_pixel(transform, h + i, v); });
    });
}

void fill_ellipse(const TNxRect& place, uint32_t colour, SpanMethod method, int32_t opacity,
                  const DrawingBuffer& buffer, const DrawingTransform& transform, const Rect& clip)
{
    const BufferArea shown = area_in_buffer(place, transform);
    const Rect area = shown.Touched(common_rect(clip, whole_buffer(buffer)));
    if (is_empty_rect(area))
        return;
    const double h = (shown.left + shown.right) / 2, v = (shown.top + shown.bottom) / 2;
    const double across = (shown.right - shown.left) / 2, down = (shown.bottom - shown.top) / 2;
    const int sides = ellipse_side_count(across);
    const auto corner = [&](int i) {
        const double angle = 2 * std::numbers::pi * (i % sides) / sides;
        return TNxPoint{nearest_fixed(h + across * std::cos(angle)), nearest_fixed(v + down * std::sin(angle))};
    };
    OutlineFiller filler(FillRule::NonZero, {}, area);
    for (int i = 0; i < sides; ++i)
        filler.AddLine(corner(i), corner(i + 1));
    filler.Fill([&](int row, int left, std::span<const int32_t> coverage) {
        uint32_t* const pixels = buffer.pixels + ptrdiff_t(area.top + row) * buffer.width + area.left + left;
        composite_colour_cov(method, opacity, pixels, colour, coverage);
    });
}

layer* render_shape_part(const shape& drawn, ShapePart part)
{
    constexpr int band_rows = 64;
    const Rect& area = drawn.bounds;
    if (!has_part(drawn, part) || drawn.points.size() < 2 || is_empty_rect(area))
        return nullptr;
    const PartLook look = look_of(drawn, part);
    const uint32_t clear = look.colour | 0xFF000000;
    layer* const made = new_layer_for_rect(document_of(drawn), area, 0xFF000000);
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
        DrawingTransform to_band;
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
