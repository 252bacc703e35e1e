#include "tavolin/brushes/methods.h"

#include "tavolin/brushes/plugin_brushes.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/plugins/plugin_registry.h"

#include <algorithm>

namespace
{

using enum PaintMethod;

const std::vector<PaintMethod> category_methods[] = {
    {Subtractive, GrainPenSubtractive, GrainThresholdSubtractive, GrainBandpassSubtractive, BandpassSubtractive},
    {FlatOverwrite, Opacity, GrainFlatOpacity, GrainPenOpacity, GrainThresholdOverwrite, GrainBandpassOpacity},
    {Eraser, RemoveDensity, IncreaseDensity, MaskColorize, GrainColorize},
    {Drop, HardDrop, GrainDrop, HardGrainDrop},
    {},
    {CloneFlatOverwrite, CloneOpacity, GrainCloneBandpassOpacity, GrainCloneOpacity, CloneDrop},
    {GrainWetSubtractive, WetDiffuseSubtractive, WetRemoveDensity},
    {GrainDigitalWetSubtractive, DigitalWetDiffuseSubtractive, DigitalWetRemoveDensity},
    {GrainMarkerSubtractive, GrainMarkerOpacity},
};

// Methods for masks stand for the covering method that works alike.
struct MaskMethod {
    PaintMethod method;
    int16_t index;
};
constexpr MaskMethod mask_methods[] = {
    {FlatFrisket, 0},         {Frisket, 1},  {GrainBandpassOpacityMask, 5}, {GrainThresholdOverwriteMask, 4},
    {GrainPenOpacityMask, 3}, {Linoleum, 0},
};

} // namespace

MethodPlace find_method(PaintMethod method)
{
    if (int16_t(method) >= first_plugin_method) {
        const std::vector<const Plugin*> plugins = plugin_methods();
        const auto found = std::ranges::find(plugins, int16_t(int16_t(method) - first_plugin_method), &Plugin::number);
        return {MethodCategory::PlugIn, int16_t(found - plugins.begin())};
    }
    for (size_t category = 0; category < std::size(category_methods); ++category) {
        const std::vector<PaintMethod>& methods = category_methods[category];
        const auto found = std::find(methods.begin(), methods.end(), method);
        if (found != methods.end())
            return {MethodCategory(category), int16_t(found - methods.begin())};
    }
    for (const MaskMethod& mask : mask_methods) {
        if (mask.method == method)
            return {MethodCategory::Cover, mask.index};
    }
    return {};
}

std::optional<PaintMethod> method_at(MethodPlace place)
{
    if (place.category == MethodCategory::PlugIn) {
        const std::vector<const Plugin*> plugins = plugin_methods();
        if (place.index < 0 || size_t(place.index) >= plugins.size())
            return std::nullopt;
        return PaintMethod(first_plugin_method + plugins[size_t(place.index)]->number);
    }
    if (place.category == MethodCategory::Mask)
        place.category = MethodCategory::Cover;
    if (place.category > MethodCategory::Marker)
        return std::nullopt;
    const std::vector<PaintMethod>& methods = category_methods[size_t(place.category)];
    if (place.index < 0 || size_t(place.index) >= methods.size())
        return std::nullopt;
    return methods[size_t(place.index)];
}

int16_t current_method_category()
{
    return int16_t(find_method(current_variant().pen_type).category);
}
