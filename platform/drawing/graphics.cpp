#include "platform/drawing/graphics_state.h"
#include "platform/drawing/path_shape.h"

#include <cstring>
#include <numbers>
#include <utility>

CairoSurface surface_over(const Surface& pixels)
{
    return CairoSurface(cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(pixels.pixels),
                                                            CAIRO_FORMAT_ARGB32, pixels.width, pixels.height,
                                                            pixels.stride * 4));
}

void set_source_colour(cairo_t* cairo, uint32_t colour)
{
    cairo_set_source_rgba(cairo, (colour >> 16 & 0xFF) / 255.0, (colour >> 8 & 0xFF) / 255.0, (colour & 0xFF) / 255.0,
                          (colour >> 24) / 255.0);
}

Graphics::Graphics(const Surface& pixels, POINT origin, std::optional<NativeRegion> clip)
    : m_state(std::make_unique<State>())
{
    m_state->pixels = pixels;
    m_state->origin = origin;
    NativeRegion whole(RECT{0, 0, pixels.width, pixels.height});
    if (clip)
        whole.Intersect(*clip);
    m_state->clips.push_back(std::move(whole));
}

Graphics::Graphics(NativeBitmap& bitmap) : Graphics(bitmap.Pixels()) {}

Graphics::~Graphics() = default;

void Graphics::Keep(std::shared_ptr<void> memory)
{
    m_state->kept = std::move(memory);
}

const Surface& Graphics::Pixels() const
{
    return m_state->pixels;
}

POINT Graphics::Origin() const
{
    return m_state->origin;
}

RECT Graphics::TakeChanged()
{
    return std::exchange(m_state->changed, RECT{});
}

// State

void Graphics::Save()
{
    cairo_save(m_state->Cairo());
    m_state->clips.push_back(m_state->Clip());
}

void Graphics::Restore()
{
    if (m_state->clips.size() < 2)
        return;
    m_state->clips.pop_back();
    cairo_restore(m_state->Cairo());
}

void Graphics::Translate(float dx, float dy)
{
    cairo_translate(m_state->Cairo(), dx, dy);
}

void Graphics::Rotate(float degrees)
{
    cairo_rotate(m_state->Cairo(), degrees * std::numbers::pi / 180);
}

void Graphics::Scale(float x, float y)
{
    if (x != 0 && y != 0)
        cairo_scale(m_state->Cairo(), x, y);
}

void Graphics::Clip(const RECT& rect)
{
    Clip(NativeRegion(rect));
}

void Graphics::Clip(const NativeRegion& region)
{
    NativeRegion moved = region;
    moved.Offset(m_state->origin.x, m_state->origin.y);
    m_state->clips.back().Intersect(moved);
    if (m_state->cairo)
        m_state->Narrow();
}

void Graphics::Clip(const Path& path)
{
    cairo_t* cairo = m_state->Cairo();
    cairo_new_path(cairo);
    cairo_path_t* copy = cairo_copy_path(path.m_shape->cairo.get());
    cairo_append_path(cairo, copy);
    cairo_path_destroy(copy);
    cairo_clip(cairo);
}

RECT Graphics::ClipBox() const
{
    return moved(m_state->Clip().Bounds(), -m_state->origin.x, -m_state->origin.y);
}

// Shapes

Fill Fill::Linear(float x1, float y1, float x2, float y2, uint32_t from, uint32_t to, bool repeat)
{
    Fill fill;
    fill.kind = Kind::Linear;
    fill.stops = {{0, from}, {1, to}};
    fill.box = {x1, y1, x2 - x1, y2 - y1};
    fill.repeat = repeat;
    return fill;
}

Fill Fill::Radial(const FRect& oval, uint32_t centre, uint32_t edge, float focus_x, float focus_y)
{
    Fill fill;
    fill.kind = Kind::Radial;
    fill.stops = {{0, centre}, {1, edge}};
    fill.box = oval;
    fill.focus_x = focus_x;
    fill.focus_y = focus_y;
    return fill;
}

namespace
{
CairoPattern gradient(const Fill& fill)
{
    CairoPattern pattern;
    double start = 0;
    if (fill.kind == Fill::Kind::Linear) {
        pattern.reset(cairo_pattern_create_linear(fill.box.x, fill.box.y, fill.box.x + fill.box.width,
                                                  fill.box.y + fill.box.height));
        cairo_pattern_set_extend(pattern.get(), fill.repeat ? CAIRO_EXTEND_REPEAT : CAIRO_EXTEND_PAD);
    } else {
        pattern.reset(cairo_pattern_create_radial(0, 0, 0, 0, 0, 1));
        cairo_matrix_t matrix;
        cairo_matrix_init_scale(&matrix, 2 / std::max(fill.box.width, 1e-3f), 2 / std::max(fill.box.height, 1e-3f));
        cairo_matrix_translate(&matrix, -fill.box.x - fill.box.width / 2, -fill.box.y - fill.box.height / 2);
        cairo_pattern_set_matrix(pattern.get(), &matrix);
        start = std::clamp((fill.focus_x + fill.focus_y) / 2, 0.f, 1.f);
    }
    for (const GradientStop& stop : fill.stops)
        cairo_pattern_add_color_stop_rgba(pattern.get(), start + stop.at * (1 - start),
                                          (stop.colour >> 16 & 0xFF) / 255.0, (stop.colour >> 8 & 0xFF) / 255.0,
                                          (stop.colour & 0xFF) / 255.0, (stop.colour >> 24) / 255.0);
    return pattern;
}

void set_source(cairo_t* cairo, const Fill& fill)
{
    if (fill.kind == Fill::Kind::Solid)
        set_source_colour(cairo, fill.colour);
    else
        cairo_set_source(cairo, gradient(fill).get());
}

uint32_t premultiplied(uint32_t colour)
{
    const uint32_t alpha = colour >> 24;
    const auto part = [&](int shift) { return ((colour >> shift & 0xFF) * alpha + 127) / 255 << shift; };
    return alpha << 24 | part(16) | part(8) | part(0);
}

void use_path(cairo_t* cairo, cairo_t* shape)
{
    cairo_path_t* copy = cairo_copy_path(shape);
    cairo_new_path(cairo);
    cairo_append_path(cairo, copy);
    cairo_path_destroy(copy);
}

void set_stroke(cairo_t* cairo, const Stroke& stroke)
{
    set_source_colour(cairo, stroke.colour);
    cairo_set_line_width(cairo, stroke.width);
    cairo_set_line_cap(cairo, stroke.round ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
    cairo_set_line_join(cairo, stroke.round ? CAIRO_LINE_JOIN_ROUND : CAIRO_LINE_JOIN_MITER);
    const std::vector<double> dashes(stroke.dashes.begin(), stroke.dashes.end());
    cairo_set_dash(cairo, dashes.data(), int(dashes.size()), 0);
}
} // namespace

void Graphics::Clear(uint32_t colour)
{
    const uint32_t value = premultiplied(colour);
    m_state->EachRun(m_state->Clip().Bounds(),
                     [&](uint32_t* to, int32_t, int32_t, int32_t count) { std::fill_n(to, count, value); });
}

void Graphics::FillRect(const RECT& rect, const Fill& fill)
{
    if (is_empty(rect))
        return;
    cairo_t* cairo = m_state->Cairo();
    set_source(cairo, fill);
    cairo_new_path(cairo);
    cairo_rectangle(cairo, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
    cairo_fill(cairo);
    m_state->Touch(rect.left, rect.top, rect.right, rect.bottom);
}

void Graphics::FrameRect(const RECT& rect, uint32_t colour, int width)
{
    const int side = std::min({width, rect.right - rect.left, rect.bottom - rect.top});
    if (side <= 0)
        return;
    FillRect({rect.left, rect.top, rect.right, rect.top + side}, colour);
    FillRect({rect.left, rect.bottom - side, rect.right, rect.bottom}, colour);
    FillRect({rect.left, rect.top + side, rect.left + side, rect.bottom - side}, colour);
    FillRect({rect.right - side, rect.top + side, rect.right, rect.bottom - side}, colour);
}

void Graphics::FillPath(const Path& path, const Fill& fill)
{
    cairo_t* cairo = m_state->Cairo();
    use_path(cairo, path.m_shape->cairo.get());
    double x1, y1, x2, y2;
    cairo_fill_extents(cairo, &x1, &y1, &x2, &y2);
    m_state->Touch(x1, y1, x2, y2);
    set_source(cairo, fill);
    cairo_fill(cairo);
}

void Graphics::StrokePath(const Path& path, const Stroke& stroke)
{
    cairo_t* cairo = m_state->Cairo();
    use_path(cairo, path.m_shape->cairo.get());
    set_stroke(cairo, stroke);
    double x1, y1, x2, y2;
    cairo_stroke_extents(cairo, &x1, &y1, &x2, &y2);
    m_state->Touch(x1, y1, x2, y2);
    cairo_stroke(cairo);
}

void Graphics::Line(float x1, float y1, float x2, float y2, const Stroke& stroke)
{
    cairo_t* cairo = m_state->Cairo();
    set_stroke(cairo, stroke);
    cairo_new_path(cairo);
    cairo_move_to(cairo, x1, y1);
    cairo_line_to(cairo, x2, y2);
    cairo_stroke(cairo);
    const float room = stroke.width;
    m_state->Touch(std::min(x1, x2) - room, std::min(y1, y2) - room, std::max(x1, x2) + room, std::max(y1, y2) + room);
}

// Pictures

void Graphics::DrawBitmap(const NativeBitmap& bitmap, float x, float y, float opacity)
{
    const FRect whole{0, 0, float(bitmap.Width()), float(bitmap.Height())};
    DrawBitmap(bitmap, {x, y, whole.width, whole.height}, whole, opacity);
}

void Graphics::DrawBitmap(const NativeBitmap& bitmap, const FRect& to, const FRect& from, float opacity)
{
    if (bitmap.Empty() || from.width <= 0 || from.height <= 0 || to.width <= 0 || to.height <= 0)
        return;
    const CairoSurface source = surface_over(const_cast<NativeBitmap&>(bitmap).Pixels());
    cairo_t* cairo = m_state->Cairo();
    cairo_save(cairo);
    cairo_translate(cairo, to.x, to.y);
    cairo_scale(cairo, to.width / from.width, to.height / from.height);
    cairo_new_path(cairo);
    cairo_rectangle(cairo, 0, 0, from.width, from.height);
    cairo_clip(cairo);
    cairo_set_source_surface(cairo, source.get(), -from.x, -from.y);
    const bool scaled = to.width != from.width || to.height != from.height;
    cairo_pattern_set_filter(cairo_get_source(cairo), scaled ? CAIRO_FILTER_GOOD : CAIRO_FILTER_BILINEAR);
    cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_PAD);
    cairo_paint_with_alpha(cairo, std::clamp(opacity, 0.f, 1.f));
    cairo_restore(cairo);
    m_state->Touch(to.x, to.y, to.x + to.width, to.y + to.height);
}

// Pixels

void Graphics::CopyPixels(int x, int y, int width, int height, const uint32_t* rows, ptrdiff_t stride)
{
    const RECT place = moved({x, y, x + width, y + height}, m_state->origin.x, m_state->origin.y);
    m_state->EachRun(place, [&](uint32_t* to, int32_t left, int32_t row, int32_t count) {
        std::memcpy(to, rows + (row - place.top) * stride + (left - place.left), size_t(count) * 4);
    });
}

void Graphics::InvertPixels(int x, int y, int width, int height, const uint32_t* rows, ptrdiff_t stride)
{
    const RECT place = moved({x, y, x + width, y + height}, m_state->origin.x, m_state->origin.y);
    m_state->EachRun(place, [&](uint32_t* to, int32_t left, int32_t row, int32_t count) {
        const uint32_t* from = rows + (row - place.top) * stride + (left - place.left);
        for (int32_t i = 0; i < count; ++i)
            to[i] ^= from[i];
    });
}

void GdiplusStartup() {}
void GdiplusShutdown() {}
