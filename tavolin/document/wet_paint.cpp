#include "tavolin/document/wet_paint.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/document/picture.h"
#include "tavolin/painting/engine_state.h"

#include <vector>

namespace
{

void apply_plane(const picture& owner, const picture_database& plane, Fixed fringe, int row, int column, int count,
                 uint32_t* pixels)
{
    if (!database_ref_is_valid(plane))
        return;
    thread_local std::vector<uint32_t> wet;
    wet.resize(count);
    plane->pb_get_extended(row, column, count, wet.data());
    if (owner.is_canvas)
        DigitalWet::ApplyWetPaint(pixels, wet.data(), count, fringe);
    else
        DigitalWet::ApplyWetPaintLayer(pixels, wet.data(), count, fringe);
}

} // namespace

bool has_wet_paint(const picture& owner)
{
    return owner.digital_wet && !owner.digital_wet->AllDry() && database_ref_is_valid(owner.digital_wet_plane);
}

bool shows_wet_paint(const picture& owner)
{
    return has_wet_paint(owner) || (owner.digital_wet && database_ref_is_valid(owner.digital_wet_plane2));
}

void apply_wet_paint(const picture& owner, int row, int column, int count, uint32_t* pixels)
{
    apply_plane(owner, owner.digital_wet_plane, Fixed(current_variant().wet_fringe * 65536), row, column, count,
                pixels);
    apply_plane(owner, owner.digital_wet_plane2, 0, row, column, count, pixels);
}
