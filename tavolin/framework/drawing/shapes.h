#pragma once

#include "platform/drawing/graphics.h"

#include <cstdint>
#include <memory>
#include <span>

// Pictures and shapes that several elements of the interface draw.

// A clear bitmap, and what draws into it smoothly.
struct QualityGraphics {
    std::unique_ptr<NativeBitmap> bitmap;
    std::unique_ptr<Graphics> graphics;
};
QualityGraphics make_quality_graphics(int width, int height);

// Rows of straight 0xAARRGGBB, the top one first.
std::unique_ptr<NativeBitmap> bitmap_from_pixels(int width, int height, std::span<const uint32_t> pixels);

void draw_image_with_opacity(Graphics& graphics, const NativeBitmap& bitmap, const FRect& to, const FRect& from,
                             float alpha);

// Each corner is a quarter of an ellipse of the corner's width and height; 0 gives a plain rectangle.
Path rounded_rect_path(float x, float y, float width, float height, float corner_width, float corner_height);

void draw_rounded_rect_outline(Graphics& graphics, const FRect& rect, float radius_x, float radius_y,
                               const Stroke& pen);

// From the top of `gradient` to its bottom, as much of it as `fill` covers.
void fill_gradient(Graphics& graphics, uint32_t start, uint32_t end, const RECT& fill, const RECT& gradient);
