#include "platform/drawing/path_shape.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

// Rectangles, ovals and lines as sets of pixels. A shape is complete before it is filled, so that an inverting pen
// never meets a pixel twice.

namespace
{
// The pixels of one row whose centres lie inside an oval of this size.
std::pair<int32_t, int32_t> oval_row(__int128 width, __int128 height, int64_t row)
{
    const __int128 dy = 2 * row + 1 - height;
    const __int128 limit =
        width * width * (height * height - dy * dy); // height² · (2x + 1 - width)² must not exceed it
    const auto inside = [&](int64_t x) {
        const __int128 dx = 2 * x + 1 - width;
        return dx * dx * height * height <= limit;
    };
    int64_t x = int64_t((double(width) - 1 - std::sqrt(double(limit)) / double(height)) / 2);
    while (x > 0 && inside(x - 1))
        --x;
    while (x < width / 2 && !inside(x))
        ++x;
    return {int32_t(x), int32_t(width - x)};
}

// Rows of an oval that was pulled apart by straight sides.
NativeRegion round_region(const Rect& rect, int32_t oval_width, int32_t oval_height)
{
    const int32_t width = rect.right - rect.left, height = rect.bottom - rect.top;
    oval_width = std::clamp(oval_width, 0, std::max(width, 0));
    oval_height = std::clamp(oval_height, 0, std::max(height, 0));
    if (oval_width == 0 || oval_height == 0)
        return NativeRegion(native_rect(rect));
    std::vector<RECT> runs;
    for (int32_t row = 0; row < height; ++row) {
        const int32_t straight = height - oval_height;
        const int32_t oval_at = row < oval_height / 2 ? row : std::max(row - straight, std::min(row, oval_height / 2));
        const auto [left, right] = oval_row(oval_width, oval_height, oval_at);
        runs.push_back({rect.left + left, rect.top + row, rect.right - (oval_width - right), rect.top + row + 1});
    }
    return region_from_runs(runs);
}

Rect inset(Rect rect, Point pen)
{
    return toolbox_rect({rect.left + pen.h, rect.top + pen.v, rect.right - pen.h, rect.bottom - pen.v});
}

NativeRegion frame_region(const Shape& shape, Point pen)
{
    NativeRegion frame = shape_region(shape);
    if (shape.kind == Shape::Kind::Region) {
        NativeRegion inside = frame;
        for (const auto& [dh, dv] : {std::pair{pen.h, int16_t(0)},
                                     {int16_t(-pen.h), int16_t(0)},
                                     {int16_t(0), pen.v},
                                     {int16_t(0), int16_t(-pen.v)}}) {
            NativeRegion moved = frame;
            moved.Offset(dh, dv);
            inside.Intersect(moved);
        }
        frame.Subtract(inside);
        return frame;
    }
    Shape inner = shape;
    inner.rect = inset(shape.rect, pen);
    inner.oval = {int16_t(std::max(shape.oval.v - 2 * pen.v, 0)), int16_t(std::max(shape.oval.h - 2 * pen.h, 0))};
    if (!is_empty(native_rect(inner.rect)))
        frame.Subtract(shape_region(inner));
    return frame;
}

void draw_frame(GrafPort& port, const Shape& shape)
{
    const RECT outer = native_rect(shape.rect), inner = native_rect(inset(shape.rect, port.penSize));
    if (shape.kind != Shape::Kind::Rectangle || is_empty(inner)) {
        fill_region(port, frame_region(shape, port.penSize), port.penMode, port.penPattern);
        return;
    }
    const RECT sides[] = {{outer.left, outer.top, outer.right, inner.top},
                          {outer.left, inner.top, inner.left, inner.bottom},
                          {inner.right, inner.top, outer.right, inner.bottom},
                          {outer.left, inner.bottom, outer.right, outer.bottom}};
    fill_rects(port, sides, port.penMode, port.penPattern);
}
} // namespace

NativeRegion oval_region(const Rect& rect)
{
    return round_region(rect, rect.right - rect.left, rect.bottom - rect.top);
}

NativeRegion shape_region(const Shape& shape)
{
    switch (shape.kind) {
    case Shape::Kind::RoundRectangle:
        return round_region(shape.rect, shape.oval.h, shape.oval.v);
    case Shape::Kind::Oval:
        return oval_region(shape.rect);
    case Shape::Kind::Region:
        return shape.region ? *(*shape.region)->pixels : NativeRegion();
    default:
        return NativeRegion(native_rect(shape.rect));
    }
}

NativeRegion line_region(Point from, Point to, Point pen)
{
    if (pen.h <= 0 || pen.v <= 0)
        return {};
    if (std::pair{from.v, from.h} > std::pair{to.v, to.h})
        std::swap(from, to);
    const int32_t dh = to.h - from.h, dv = to.v - from.v;
    if (dh == 0 || dv == 0)
        return NativeRegion({std::min(from.h, to.h), from.v, std::max(from.h, to.h) + pen.h, to.v + pen.v});

    // The pen stops at each point of the line; a row is covered from its leftmost to its rightmost stop.
    std::vector<RECT> rows(size_t(dv + pen.v), {INT32_MAX, 0, INT32_MIN, 0});
    const int32_t steps = std::max(std::abs(dh), dv);
    for (int64_t i = 0; i <= steps; ++i) {
        const auto at = [&](int64_t distance) {
            const int64_t doubled = 2 * std::abs(distance) * i + steps;
            return int32_t(doubled / (2 * steps)) * (distance < 0 ? -1 : 1);
        };
        const int32_t h = from.h + at(dh), row = at(dv);
        for (int32_t y = row; y < row + pen.v; ++y) {
            rows[size_t(y)].left = std::min(rows[size_t(y)].left, h);
            rows[size_t(y)].right = std::max(rows[size_t(y)].right, h + pen.h);
        }
    }
    for (size_t y = 0; y < rows.size(); ++y) {
        rows[y].top = from.v + int32_t(y);
        rows[y].bottom = rows[y].top + 1;
    }
    return region_from_runs(rows);
}

void draw_shape(Verb verb, const Shape& shape, const Pattern* pattern)
{
    GrafPort& port = current_port();
    if (port.recorder) {
        port.recorder->RecordShape(port, verb, shape, pattern);
        return;
    }
    switch (verb) {
    case Verb::Frame:
        draw_frame(port, shape);
        break;
    case Verb::Paint:
        fill_region(port, shape_region(shape), port.penMode, port.penPattern);
        break;
    case Verb::Erase:
        fill_region(port, shape_region(shape), patCopy, qd.white);
        break;
    case Verb::Invert:
        fill_region(port, shape_region(shape), patXor, qd.black);
        break;
    case Verb::Fill:
        fill_region(port, shape_region(shape), patCopy, *pattern);
        break;
    }
}

void MacLineTo(int16_t h, int16_t v)
{
    GrafPort& port = current_port();
    const Point from = port.penPlace, to{v, h};
    port.penPlace = to;
    if (port.recorder)
        port.recorder->RecordLine(port, from, to);
    else
        fill_region(port, line_region(from, to, port.penSize), port.penMode, port.penPattern);
}

void MacFrameRect(const Rect* rect)
{
    draw_shape(Verb::Frame, {Shape::Kind::Rectangle, *rect});
}

void PaintRect(const Rect* rect)
{
    draw_shape(Verb::Paint, {Shape::Kind::Rectangle, *rect});
}

void EraseRect(const Rect* rect)
{
    draw_shape(Verb::Erase, {Shape::Kind::Rectangle, *rect});
}

void InvertRect(const Rect* rect)
{
    draw_shape(Verb::Invert, {Shape::Kind::Rectangle, *rect});
}

void FillRect(const Rect* rect, const Pattern* pattern)
{
    draw_shape(Verb::Fill, {Shape::Kind::Rectangle, *rect}, pattern);
}

void FrameOval(const Rect* rect)
{
    draw_shape(Verb::Frame, {Shape::Kind::Oval, *rect});
}

void PaintOval(const Rect* rect)
{
    draw_shape(Verb::Paint, {Shape::Kind::Oval, *rect});
}

void EraseOval(const Rect* rect)
{
    draw_shape(Verb::Erase, {Shape::Kind::Oval, *rect});
}

void FrameRoundRect(const Rect* rect, int16_t width, int16_t height)
{
    draw_shape(Verb::Frame, {Shape::Kind::RoundRectangle, *rect, {height, width}});
}

void FrameRgn(RgnHandle region)
{
    draw_shape(Verb::Frame, {Shape::Kind::Region, {}, {}, region});
}

void PaintRgn(RgnHandle region)
{
    draw_shape(Verb::Paint, {Shape::Kind::Region, {}, {}, region});
}

void EraseRgn(RgnHandle region)
{
    draw_shape(Verb::Erase, {Shape::Kind::Region, {}, {}, region});
}
