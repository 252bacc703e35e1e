#include "bristlon/engine/state.h"
#include "bristlon/store/well.h"

using namespace bristlon;

bool clones()
{
    constexpr int16_t cloning_methods = 5;
    return host.current_method_category() == cloning_methods;
}

bool use_pixel_well()
{
    return variant().resat != 1 && (clones() || (variant().behavior_flags & BehaviorFlags::TwoDimensionalWell));
}

bool use_multi_color_loading()
{
    return clones() || (variant().behavior_flags & BehaviorFlags::MultiColorBrush);
}

bool use_deformable_brush()
{
    return (variant().behavior_flags & BehaviorFlags::DeformableBrush) && !host.is_brush_line_mode();
}

bool use_pixel_well_depth()
{
    const picture_record* layer = context.stroke_layer();
    return variant().plow != 0 && layer && database_ref_is_valid(layer->depth_plane);
}

Rect* GetWellBuffRect()
{
    return context.well_buff_rect;
}
