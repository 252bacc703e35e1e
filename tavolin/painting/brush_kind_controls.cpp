#include "tavolin/painting/brush_kind_controls.h"

#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/interface/objects.h"
#include "tavolin/painting/brush_kind.h"

#include <vector>

namespace
{

using V = BrushVariant;
using enum DabType;

bool is_between(const V& v, DabType first, DabType last)
{
    return v.dab_type >= first && v.dab_type <= last;
}

// --- What a variant has

bool scales_bitmaps(const V& v)
{
    return v.dab_type == Circular || v.dab_type == Captured || v.dab_type == Eraser;
}
bool is_simple(const V& v)
{
    return is_classic_dab(v.dab_type);
}
bool is_oil(const V& v)
{
    return v.dab_type >= BlendCamelHair;
}
bool has_loose_hairs(const V& v)
{
    return is_between(v, CamelHair, BristleSpray) || is_between(v, LiquidInkCamelHair, LiquidInkBristleSpray) ||
           is_between(v, WaterColorCamelHair, WaterColorBristleSpray) || is_between(v, BlendCamelHair, BlendFlat);
}
bool is_spray(const V& v)
{
    return is_between(v, BristleSpray, Projection) || v.dab_type == LiquidInkAirbrush ||
           v.dab_type == WaterColorAirbrush;
}
bool is_hose(const V& v)
{
    return v.stroke_type == StrokeType::DuridAzar;
}
bool erases(const V& v)
{
    return find_method(v.pen_type).category == MethodCategory::Eraser;
}
bool turns(const V& v)
{
    return scales_bitmaps(v) || is_between(v, CamelHair, PaletteKnife) ||
           is_between(v, LiquidInkCamelHair, LiquidInkPaletteKnife) ||
           is_between(v, WaterColorCamelHair, WaterColorPaletteKnife) || is_oil(v);
}
bool has_features(const V& v)
{
    return v.dab_type == Eraser ||
           (!is_simple(v) && !is_between(v, PixelAirbrush, Rendered) && v.dab_type != DigitalOilTool);
}
bool scatters(const V& v)
{
    return v.dab_type != Projection && v.dab_type != Rendered && v.dab_type != DigitalOilTool;
}
bool has_volume(const V& v)
{
    return v.dab_type == Eraser || is_liquid_ink_dab(v.dab_type);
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
    return is_simple(v) && !is_hose(v);
}
bool runs_dry(const V& v)
{
    return changes_colour(v) && !erases(v);
}
bool draws_depth(const V& v)
{
    return (v.z_drawing_mask & ImpastoDrawFlags::DrawDepth) && can_draw_depth(v);
}
bool is_squeezed_by_tilt(const V& v)
{
    return std::min({v.min_x_squeeze, v.min_y_squeeze, v.max_x_squeeze, v.max_y_squeeze}) < 1;
}
bool clones(const V& v)
{
    return is_cloning_method(v) || v.clone_sample;
}

// --- Which objects show it

struct ControlsOfFeature {
    std::vector<int16_t> objects;
    bool (*has)(const V& v);
};
const ControlsOfFeature controls_of_features[] = {
    {{81},
     [](const V& v) {
         return v.dab_type != PaletteKnife && v.dab_type != LiquidInkPaletteKnife &&
                v.dab_type != WaterColorPaletteKnife;
     }},
    {{82}, [](const V& v) { return changes_colour(v) && v.dab_type != SinglePixel; }},
    {{5, 6, 8, 9}, [](const V& v) { return v.dab_type == StaticBristle; }},
    {{7}, [](const V& v) { return v.stroke_type == StrokeType::Multi || v.stroke_type == StrokeType::Rake; }},
    {{47, 164, 165}, has_features},
    {{84}, [](const V& v) { return is_between(v, LineAirbrush, Rendered); }},
    {{10, 11, 13, 481, 482, 483, 484, 485, 486, 487}, scales_bitmaps},
    {{12}, [](const V& v) { return scales_bitmaps(v) && !is_squeezed_by_tilt(v); }},
    {{156, 157}, turns},
    {{85, 58, 48, 57, 166, 167}, is_spray},
    {{154, 153}, [](const V& v) { return is_simple(v) || is_between(v, LiquidInkCamelHair, LiquidInkBristleSpray); }},
    {{160, 161}, changes_colour},
    {{44, 325}, runs_dry},
    {{394}, [](const V& v) { return runs_dry(v) && (v.behavior_flags & BehaviorFlags::TwoDimensionalWell); }},
    {{152, 170, 171}, scatters},
    {{280, 281, 282, 283, 284}, [](const V& v) { return v.stroke_type == StrokeType::Rake && is_simple(v); }},
    {{87}, [](const V& v) { return v.dab_type != SinglePixel && (!has_loose_hairs(v) || has_bristle_tip(v)); }},
    {{397}, has_bristle_tip},
    {{168, 169, 50, 49}, catches_grain},
    {{174, 175, 79}, is_refilled},
    {{14, 158, 159}, bleeds},
    {{178, 179, 83, 89, 59, 52, 56, 78, 77, 16, 18, 17}, has_volume},
    {{90, 76, 45, 46, 28, 20, 51, 346, 347, 27, 25, 26}, [](const V& v) { return v.wet || is_water_color_variant(v); }},
    {{24, 113, 230}, [](const V& v) { return !is_oil(v); }},
    {{344, 345}, [](const V& v) { return is_digital_wet_method(v); }},
    {{162, 163, 218, 214}, draws_depth},
    {{215, 217, 219, 220}, [](const V& v) { return draws_depth(v) && !is_oil(v); }},
    {{66, 67, 68, 69, 70, 71, 72, 73, 74}, is_oil},
    {{15}, [](const V& v) { return !is_simple(v); }},
    {{432, 433, 434, 435, 436, 437, 438, 439}, has_loose_hairs},
    {{111}, [](const V& v) { return !is_hose(v); }},
    {{149, 150, 151}, [](const V& v) { return !is_hose(v) && v.color_variability_type <= ColorVariabilityType::RGB; }},
    {{236, 237, 238, 239, 240, 241}, is_hose},
    {{55, 86},
     [](const V& v) {
         return (is_simple(v) && !is_hose(v)) ||
                (v.dab_type == Rendered && v.brush_source == BrushSource::PatternOpacity);
     }},
    {{99, 98, 101, 100, 102, 242, 114}, clones},
};

// How much the stroke's direction changes a value shows only where it does.
struct DirectionControl {
    int16_t object;
    ExpressionSource V::*source;
    bool (*has)(const V& v);
};
bool always(const V&)
{
    return true;
}
constexpr DirectionControl direction_controls[] = {
    {29, &V::angle_animator, turns},
    {30, &V::bleed_animator, bleeds},
    {31, &V::graduation_animator, changes_colour},
    {32, &V::depth_animator, draws_depth},
    {33, &V::feature_size_animator, has_features},
    {34, &V::flow_animator, is_spray},
    {35, &V::grain_animator, catches_grain},
    {36, &V::jitter_animator, scatters},
    {37, &V::opacity_animator, always},
    {39, &V::resat_animator, is_refilled},
    {40, &V::radius_animator, always},
    {41, &V::volume_animator, has_volume},
};

bool ranks_by_direction(const V& v)
{
    constexpr ExpressionSource direction = ExpressionSource::Angle;
    return is_hose(v) &&
           (v.rank1_animator == direction || v.rank2_animator == direction || v.rank3_animator == direction);
}

} // namespace

bool has_bristle_tip(const BrushVariant& variant)
{
    const bool deforms = variant.behavior_flags & BehaviorFlags::DeformableBrush;
    return is_oil(variant) || (deforms && has_loose_hairs(variant));
}

bool can_draw_depth(const BrushVariant& variant)
{
    const bool is_wet = is_simple(variant) && variant.wet;
    return !is_wet && !is_liquid_ink_dab(variant.dab_type) && !is_water_color_dab(variant.dab_type);
}

bool withdraw_depth(BrushVariant& variant)
{
    if (can_draw_depth(variant) || !(variant.z_drawing_mask & ImpastoDrawFlags::DrawDepth))
        return false;
    variant.z_drawing_mask &= uint16_t(~ImpastoDrawFlags::DrawDepth);
    variant.z_drawing_mask |= ImpastoDrawFlags::DrawColor;
    return true;
}

void enable_brush_controls(const BrushVariant& variant)
{
    for (const ControlsOfFeature& row : controls_of_features) {
        const bool on = row.has(variant);
        for (const int16_t object : row.objects)
            EnableObjects(on, object, false);
    }
    for (const DirectionControl& row : direction_controls)
        EnableObjects(variant.*row.source == ExpressionSource::Angle && row.has(variant), row.object, false);
    EnableObjects(ranks_by_direction(variant), 38, false);
}
