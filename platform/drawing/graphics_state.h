#pragma once

#include "platform/drawing/cairo_objects.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

// What a context knows, for the files that draw.
struct Graphics::State {
    Surface pixels;
    POINT origin;
    std::vector<NativeRegion> clips; // pixel coordinates; the last one holds
    CairoSurface surface;
    CairoContext cairo;
    RECT changed{};
    NativeFont font;
    std::shared_ptr<void> kept;

    const NativeRegion& Clip() const { return clips.back(); }

    // Made when something is drawn that is not plain pixels.
    cairo_t* Cairo()
    {
        if (!cairo) {
            surface = surface_over(pixels);
            cairo.reset(cairo_create(surface.get()));
            Narrow();
            cairo_translate(cairo.get(), origin.x, origin.y);
        }
        return cairo.get();
    }

    void Narrow()
    {
        cairo_matrix_t matrix;
        cairo_get_matrix(cairo.get(), &matrix);
        cairo_identity_matrix(cairo.get());
        cairo_new_path(cairo.get());
        for (const RECT& rect : Clip().Rects())
            cairo_rectangle(cairo.get(), rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
        cairo_clip(cairo.get());
        cairo_set_matrix(cairo.get(), &matrix);
    }

    void Touch(const RECT& part) { changed = bounding_box(changed, intersection(part, Clip().Bounds())); }

    // A box in user space, with room for what antialiasing adds.
    void Touch(double x1, double y1, double x2, double y2)
    {
        double left = INFINITY, top = INFINITY, right = -INFINITY, bottom = -INFINITY;
        for (const auto& [px, py] : {std::pair{x1, y1}, {x2, y1}, {x1, y2}, {x2, y2}}) {
            double x = px, y = py;
            cairo_user_to_device(Cairo(), &x, &y);
            left = std::min(left, x);
            top = std::min(top, y);
            right = std::max(right, x);
            bottom = std::max(bottom, y);
        }
        const auto limited = [](double value) { return int32_t(std::clamp(value, -1e9, 1e9)); };
        Touch({limited(std::floor(left) - 1), limited(std::floor(top) - 1), limited(std::ceil(right) + 1),
               limited(std::ceil(bottom) + 1)});
    }

    void DrawLayout(PangoLayout* layout, float x, float y, uint32_t colour); // (x, y): top left

    // Calls `row(to, x, y, count)` for each run of pixels of the rectangle that the clip lets through.
    template <class Row>
    void EachRun(const RECT& rect, Row row)
    {
        for (const RECT& piece : Clip().Rects()) {
            const RECT part = intersection(piece, rect);
            for (int32_t y = part.top; y < part.bottom; ++y)
                row(pixels.row(y) + part.left, part.left, y, part.right - part.left);
        }
        Touch(rect);
    }
};
