#include "tavolin/effects/surface/warp_fields.h"

#include "tavolin/document/rects.h"
#include "tavolin/effects/pixel_sampler.h"

#include <cmath>

WarpPlane::WarpPlane(int pixels_across, int pixels_down)
{
    if (pixels_across < pixels_down) {
        width = double(pixels_across) / pixels_down;
        left = (1 - width) / 2;
    } else if (pixels_across > pixels_down) {
        height = double(pixels_down) / pixels_across;
        bottom = (1 + height) / 2; // not in the middle; scripts count on it
    }
}

namespace
{

double weight_at(const WarpField& field, double squared_distance)
{
    const double inward = 1 - std::sqrt(squared_distance) / field.radius;
    switch (field.shape) {
    case WarpShape::Smooth:
        return inward * inward * (3 - 2 * inward);
    case WarpShape::Spherical:
        return std::sqrt(1 - squared_distance / (field.radius * field.radius));
    default:
        return inward;
    }
}

} // namespace

bool warp_point(const std::vector<WarpField>& fields, PlanePoint& place)
{
    bool moved = false;
    for (const WarpField& field : fields) {
        const PlanePoint from_centre = place - field.centre;
        const double squared_distance = dot(from_centre, from_centre);
        if (!(squared_distance < field.radius * field.radius))
            continue;
        place = place + weight_at(field, squared_distance) * field.shift;
        moved = true;
    }
    return moved;
}

EffectWork warp_with(const std::vector<WarpField>& fields)
{
    return with_relief([&fields](EffectSurface& surface) {
        const uint32_t nothing = surface.HasTransparency() ? 0xFFFFFFFF : 0xFFFFFF;
        const Rect& area = surface.Area();
        const int width = rect_width(area), height = rect_height(area);
        const WarpPlane plane(width, height);
        const EffectCopy copy(surface, 1);
        const PixelSampler sampler(copy);
        return make_rows(surface, [&](const EffectRow& row) {
            for (int i = 0; i < width; ++i) {
                PlanePoint place = plane.FromShare({(i + 0.5) / width, (row.v - area.top + 0.5) / height});
                uint32_t& pixel = row.pixels[size_t(i)];
                if (!warp_point(fields, place)) {
                    pixel = copy.At(row.v, row.h + i);
                } else if (!plane.Holds(place)) {
                    pixel = nothing;
                } else {
                    const PlanePoint share = plane.ToShare(place);
                    pixel = sampler.Between(area.left + share.x * width, area.top + share.y * height);
                }
            }
        });
    });
}
