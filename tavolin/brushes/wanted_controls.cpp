#include "tavolin/brushes/wanted_controls.h"

#include "tavolin/interface/object_ids.h"

#include <algorithm>
#include <iterator>

namespace
{

using namespace objects;

constexpr int16_t no_control = -1;

// From the highest bit down.
constexpr int16_t first_word[32] = {dab_spacing_size,
                                    dab_min_spacing,
                                    bristle_number,
                                    dab_location_randomness,
                                    clone_location_randomness,
                                    clone_how_often_randomness,
                                    brush_grain_random,
                                    clone_source_random,
                                    bristle_thickness,
                                    bristle_clumpiness,
                                    bristle_hair_scale,
                                    bristle_scale_size,
                                    rake_contact_angle,
                                    rake_brush_scale,
                                    rake_turn_amount,
                                    rake_spread_bristles,
                                    rake_soften_bristle_edge,
                                    brush_resaturation,
                                    brush_bleed,
                                    brush_dryout,
                                    wet_brush_diffusion,
                                    wet_brush_fringe,
                                    color_variability_hue,
                                    color_variability_saturation,
                                    color_variability_value,
                                    use_clone_color,
                                    no_control,
                                    nozzle_on_grid,
                                    no_control,
                                    clone_type,
                                    no_control,
                                    no_control};
constexpr int16_t second_word[] = {brush_size,
                                   brush_size_plus_minus,
                                   brush_size_step,
                                   brush_angle_squeeze,
                                   brush_angle,
                                   brush_angle_range,
                                   brush_angle_step,
                                   four_point_tiling,
                                   two_dimensional_well,
                                   damping,
                                   continuous_time_deposition,
                                   brush_source,
                                   no_control,
                                   feature_size,
                                   impasto_draw_to,
                                   impasto_depth_method,
                                   impasto_invert,
                                   impasto_negative_depth,
                                   impasto_depth,
                                   impasto_smoothing,
                                   impasto_plow,
                                   spread,
                                   flow,
                                   min_flow};

template <size_t count>
uint32_t bit_of(const int16_t (&word)[count], int16_t object)
{
    constexpr uint32_t highest = 0x80000000;
    const auto* const found = std::ranges::find(word, object);
    return found == std::end(word) ? 0 : highest >> (found - word);
}

} // namespace

bool brush_wants_control(const BrushVariant& variant, int16_t object)
{
    if (object == no_control)
        return true;
    const uint32_t first = bit_of(first_word, object), second = bit_of(second_word, object);
    return (!first && !second) || variant.brush_control_flags & first || variant.brush_control_flags2 & second;
}
