#include "tavolin/brushes/control_features.h"

#include "bristlon/host/brush_kinds.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"

using enum DabType;

namespace
{

using V = BrushVariant;

bool is_between(const V& v, DabType first, DabType last)
{
    return v.dab_type >= first && v.dab_type <= last;
}
bool erases(const V& v)
{
    return find_method(v.pen_type).category == MethodCategory::Eraser;
}

} // namespace

namespace brush_features
{

bool scales_bitmaps(const V& v)
{
    return v.dab_type == Circular || v.dab_type == Captured || v.dab_type == Eraser;
}
bool is_classic(const V& v)
{
    return is_classic_dab(v.dab_type);
}
bool is_oil(const V& v)
{
    return v.dab_type >= BlendCamelHair;
}
bool has_loose_hairs(const V& v)
{
    return ::has_loose_hairs(v.dab_type);
}
bool is_spray(const V& v)
{
    return is_between(v, BristleSpray, Projection) || v.dab_type == LiquidInkAirbrush ||
           v.dab_type == WaterColorAirbrush;
}
bool is_hose(const V& v)
{
    return painted_stroke(v) == StrokeType::DuridAzar;
}
bool turns(const V& v)
{
    return scales_bitmaps(v) || (has_loose_hairs(v) && !is_bristle_spray_dab(v.dab_type)) || is_oil(v);
}
bool has_features(const V& v)
{
    return v.dab_type == Eraser ||
           (!is_classic(v) && !is_between(v, PixelAirbrush, Rendered) && v.dab_type != DigitalOilTool);
}
bool scatters(const V& v)
{
    return v.dab_type != Projection && v.dab_type != Rendered && v.dab_type != DigitalOilTool;
}
bool has_volume(const V& v)
{
    return v.dab_type == Eraser || is_liquid_ink_dab_type(v.dab_type);
}
bool catches_grain(const V& v)
{
    return variant_dab_method_test(v);
}
bool is_refilled(const V& v)
{
    return !is_hose(v) && v.dab_type != LineAirbrush && v.dab_type != DigitalOilTool && !erases(v);
}
bool bleeds(const V& v)
{
    return !is_hose(v) && !erases(v) && !is_oil(v);
}
bool changes_colour(const V& v)
{
    return is_classic(v) && !is_hose(v);
}
bool runs_dry(const V& v)
{
    return changes_colour(v) && !erases(v);
}
bool draws_depth(const V& v)
{
    return (v.z_drawing_mask & ImpastoDrawFlags::DrawDepth) && can_draw_depth(v);
}
bool clones(const V& v)
{
    return is_cloning_method(v) || v.clone_sample;
}
bool is_no_classic(const V& v)
{
    return !is_classic(v);
}
bool is_no_oil(const V& v)
{
    return !is_oil(v);
}
bool has_static_bristles(const V& v)
{
    return v.dab_type == StaticBristle;
}
bool has_tip(const V& v)
{
    return v.dab_type != SinglePixel && (!has_loose_hairs(v) || has_bristle_tip(v));
}
bool is_squeezed_evenly(const V& v)
{
    return scales_bitmaps(v) && std::min({v.min_x_squeeze, v.min_y_squeeze, v.max_x_squeeze, v.max_y_squeeze}) >= 1;
}
bool varies_in_size(const V& v)
{
    return !is_knife_dab(v.dab_type);
}
bool varies_in_steps(const V& v)
{
    return changes_colour(v) && v.dab_type != SinglePixel;
}
bool is_no_hose(const V& v)
{
    return !is_hose(v);
}
bool is_rake(const V& v)
{
    return painted_stroke(v) == StrokeType::Rake;
}
bool paints_several_lines(const V& v)
{
    return painted_stroke(v) == StrokeType::Multi || painted_stroke(v) == StrokeType::Rake;
}
bool lays_spaced_dabs(const V& v)
{
    return is_classic(v) || is_between(v, LiquidInkCamelHair, LiquidInkBristleSpray);
}
bool ranks_by_direction(const V& v)
{
    constexpr ExpressionSource direction = ExpressionSource::Angle;
    return is_hose(v) &&
           (v.rank1_animator == direction || v.rank2_animator == direction || v.rank3_animator == direction);
}
bool chooses_its_method(const V& v)
{
    return changes_colour(v) || (v.dab_type == Rendered && v.brush_source == BrushSource::PatternOpacity);
}
bool chooses_its_source(const V& v)
{
    return is_between(v, LineAirbrush, Rendered);
}
bool varies_in_colour(const V& v)
{
    return !is_hose(v) && v.color_variability_type <= ColorVariabilityType::RGB;
}
bool is_loaded(const V& v)
{
    return runs_dry(v) && (v.behavior_flags & BehaviorFlags::TwoDimensionalWell);
}
bool flows(const V& v)
{
    return v.wet || is_water_color_variant(v);
}
bool is_digital_wet(const V& v)
{
    return is_digital_wet_method(v);
}
bool shapes_depth(const V& v)
{
    return draws_depth(v) && !is_oil(v);
}

} // namespace brush_features
