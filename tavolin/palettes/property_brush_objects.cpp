#include "tavolin/palettes/property_brush_objects.h"

#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/interface/object_ids.h"

#include <algorithm>
#include <iterator>

namespace
{

using Objects = std::vector<int16_t>;

Objects objects_of_classic_dab(DabType dab, MethodCategory method)
{
    const bool takes_up_paint =
        dab != DabType::SinglePixel &&
        (method == MethodCategory::Buildup || method == MethodCategory::Cover || method == MethodCategory::Mask);
    switch (method) {
    case MethodCategory::DigitalWet:
        return {objects::wet_brush_diffusion, objects::wet_brush_fringe};
    case MethodCategory::Marker:
    case MethodCategory::None:
        return {};
    default:
        return takes_up_paint
                   ? Objects{objects::brush_resaturation, objects::brush_bleed, objects::dab_location_randomness}
                   : Objects{objects::dab_location_randomness};
    }
}

Objects objects_of_kind(const BrushVariant& variant, MethodCategory method)
{
    switch (variant.dab_type) {
    case DabType::Circular:
    case DabType::SinglePixel:
    case DabType::StaticBristle:
    case DabType::Captured:
        return objects_of_classic_dab(variant.dab_type, method);
    case DabType::CamelHair:
    case DabType::Flat:
    case DabType::PaletteKnife:
    case DabType::BristleSpray:
        return {objects::brush_resaturation, objects::brush_bleed, objects::feature_size};
    case DabType::Airbrush:
    case DabType::WaterColorAirbrush:
        return {objects::spread, objects::flow, objects::feature_size};
    case DabType::PixelAirbrush:
    case DabType::LineAirbrush:
    case DabType::Projection:
        return {objects::brush_resaturation, objects::brush_bleed};
    case DabType::Rendered: {
        const bool of_paint =
            variant.brush_source == BrushSource::Color || variant.brush_source == BrushSource::PatternOpacity;
        return of_paint ? Objects{objects::brush_resaturation, objects::brush_bleed} : Objects{};
    }
    case DabType::LiquidInkCamelHair:
    case DabType::LiquidInkFlat:
    case DabType::LiquidInkPaletteKnife:
    case DabType::LiquidInkBristleSpray:
    case DabType::LiquidInkAirbrush:
        return {objects::brush_smoothness, objects::brush_volume, objects::feature_size};
    case DabType::WaterColorCamelHair:
    case DabType::WaterColorFlat:
    case DabType::WaterColorPaletteKnife:
    case DabType::WaterColorBristleSpray:
        return {objects::feature_size};
    case DabType::BlendCamelHair:
    case DabType::BlendFlat:
        return {objects::feature_size, objects::digital_oil_blend};
    case DabType::DigitalOilTool:
        return {objects::digital_oil_dirty_mode, property_divider, objects::digital_oil_viscosity,
                objects::digital_oil_blend, objects::digital_oil_wetness};
    case DabType::Eraser:
        break;
    }
    return {};
}

} // namespace

std::vector<int16_t> property_brush_objects(const BrushVariant& variant)
{
    Objects shown = {objects::brush_size, objects::brush_opacity};
    if (variant_dab_method_test(variant))
        shown.push_back(objects::brush_grain);
    const Objects of_kind = objects_of_kind(variant, find_method(variant.pen_type).category);
    if (!of_kind.empty())
        shown.push_back(property_divider);
    std::ranges::copy(of_kind, std::back_inserter(shown));
    return shown;
}
