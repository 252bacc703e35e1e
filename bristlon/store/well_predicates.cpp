#include "bristlon/engine/state.h"
#include "bristlon/host/channel.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/well.h"

using namespace bristlon;

namespace
{

// Methods that move pixels toward the brush's colour.
bool covers(PaintMethod method)
{
    switch (method) {
    case PaintMethod::FlatOverwrite:
    case PaintMethod::Opacity:
    case PaintMethod::GrainFlatOpacity:
    case PaintMethod::GrainPenOpacity:
    case PaintMethod::GrainBandpassOpacity:
        return true;
    default:
        return false;
    }
}

// Rather than a document, a mask or a layer of water or ink.
bool paints_pixels_of_layer()
{
    const channel_item* node = *context.paint_target_node;
    return !paints_document() && context.stroke_layer()->type == CruiserType::Image &&
           (!node || node->kind == ChannelKind::Composite);
}

} // namespace

bool clones()
{
    constexpr int16_t cloning_methods = 5;
    return host.current_method_category() == cloning_methods;
}

bool smears_layer()
{
    const BrushVariant& brush = variant();
    if (brush.resat != 0 || !paints_pixels_of_layer() || brush_state().pick_up_on_layer ||
        (brush.clone_sample && context.clone_source()))
        return false;
    if (is_classic_dab(brush.dab_type))
        return !brush.wet && covers(brush.pen_type);
    return brush.dab_type <= DabType::BristleSpray; // hairs, which carry a colour each
}

bool lays_new_paint_alone(float resat)
{
    return resat == 1 && variant().resat_animator == ExpressionSource::None;
}

bool keeps_clear_pixels()
{
    return paints_pixels_of_layer() && !brush_state().transparency_mode;
}

bool meets_clear_pixels()
{
    const bool has_own_color = variant().resat != 0;
    return paints_pixels_of_layer() && !brush_state().pick_up_on_layer &&
           (has_own_color || !brush_state().transparency_mode);
}

uint32_t taken_up(uint32_t own, uint32_t pixel)
{
    return blend_pixels_f(own, pixel, float(255 - (pixel >> 24)) / 255);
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
    const PictureRecord* layer = context.stroke_layer();
    return variant().plow != 0 && layer && database_ref_is_valid(layer->depth_plane);
}

Rect* GetWellBuffRect()
{
    return context.well_buff_rect;
}
