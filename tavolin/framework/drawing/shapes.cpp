#include "tavolin/framework/drawing/shapes.h"

QualityGraphics make_quality_graphics(int width, int height)
{
    auto bitmap = std::make_unique<NativeBitmap>(width, height);
    auto graphics = std::make_unique<Graphics>(*bitmap);
    return {std::move(bitmap), std::move(graphics)};
}

std::unique_ptr<NativeBitmap> bitmap_from_pixels(int width, int height, std::span<const uint32_t> pixels)
{
    const bool enough = width > 0 && height > 0 && uint64_t(width) * uint64_t(height) <= pixels.size();
    return enough ? bitmap_from_straight(width, height, pixels.data(), width) : nullptr;
}

void draw_image_with_opacity(Graphics& graphics, const NativeBitmap& bitmap, const FRect& to, const FRect& from,
                             float alpha)
{
    graphics.DrawBitmap(bitmap, to, from, alpha);
}

Path rounded_rect_path(float x, float y, float width, float height, float corner_width, float corner_height)
{
    Path path;
    if (corner_width == 0 || corner_height == 0)
        return path.Rectangle({x, y, width, height});
    const float right = x + width - corner_width, bottom = y + height - corner_height;
    return path.Arc({right, y, corner_width, corner_height}, 270, 90)
        .Arc({right, bottom, corner_width, corner_height}, 0, 90)
        .Arc({x, bottom, corner_width, corner_height}, 90, 90)
        .Arc({x, y, corner_width, corner_height}, 180, 90)
        .Close();
}

void draw_rounded_rect_outline(Graphics& graphics, const FRect& rect, float radius_x, float radius_y, const Stroke& pen)
{
    graphics.StrokePath(rounded_rect_path(rect.x, rect.y, rect.width, rect.height, 2 * radius_x, 2 * radius_y), pen);
}

void fill_gradient(Graphics& graphics, uint32_t start, uint32_t end, const RECT& fill, const RECT& gradient)
{
    graphics.FillRect(fill, Fill::Linear(0, float(gradient.top), 0, float(gradient.bottom), start, end));
}
