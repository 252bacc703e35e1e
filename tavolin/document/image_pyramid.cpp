#include "tavolin/document/image_pyramid.h"

#include "riplib/picture_database.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/quad_resampling.h"
#include "tavolin/document/rects.h"

#include <cmath>
#include <new>

namespace
{

constexpr int smallest_side = 120;

// Where the side is odd, its last pixels count twice.
layer* half_of(const picture& larger)
{
    const int height = rect_height(larger.bounds), width = rect_width(larger.bounds);
    const int half_height = (height + 1) / 2, half_width = (width + 1) / 2;
    layer* const made = new_layer(half_height, half_width, clear_pixel);
    if (!made)
        return nullptr;
    made->bounds = {0, 0, to_short(half_height), to_short(half_width)};
    transform_quad quad = quad_init_from_rect({0, 0, to_short(height), to_short(width)});
    for (quad_point& corner : quad.corners)
        corner = 0.5 * corner;
    const Point corner = {int16_t(larger.bounds.top - larger.origin_v), int16_t(larger.bounds.left - larger.origin_h)};
    resample_quad(quad, {PlaneKind::Layer, larger.pixels, corner, made->pixels, {}, clear_pixel}, made->bounds);
    return made;
}

} // namespace

image_pyramid* build_image_pyramid(picture* source)
{
    auto* const pyramid = new (std::nothrow) image_pyramid;
    if (!pyramid) {
        release_cruiser(source);
        return nullptr;
    }
    pyramid->levels[0] = source;
    pyramid->level_count = 1;
    const picture* last = source;
    while (std::max(rect_height(last->bounds), rect_width(last->bounds)) > smallest_side &&
           pyramid->level_count < image_pyramid::max_levels) {
        layer* const half = half_of(*last);
        if (!half)
            break;
        pyramid->levels[size_t(pyramid->level_count++)] = half;
        last = half;
    }
    return pyramid;
}

const picture& pyramid_level_for(const image_pyramid& pyramid, const layer_transform& transform)
{
    constexpr double one = 65536;
    double scale = std::max(std::hypot(transform.forwards_xx, transform.forwards_yx),
                            std::hypot(transform.forwards_xy, transform.forwards_yy)) /
                   one;
    size_t level = 0;
    for (; scale < 0.5 && level + 2 < size_t(pyramid.level_count); scale *= 2)
        ++level;
    return *pyramid.levels[level];
}

void release_image_pyramid(image_pyramid* pyramid)
{
    if (!pyramid || --pyramid->use_count > 0)
        return;
    for (picture* const level : pyramid->levels)
        release_cruiser(level);
    delete pyramid;
}
