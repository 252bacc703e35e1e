#include "bristlon/host/brush_variant.h"

bool float_differs(float a, float b)
{
    return std::fabs(a - b) > 0.00001f;
}

namespace
{

bool same(float a, float b)
{
    return !float_differs(a, b);
}

template <class T>
bool same(const T& a, const T& b)
{
    return a == b;
}

template <class... Field>
bool all_same(const BrushVariant& a, const BrushVariant& b, Field BrushVariant::*... fields)
{
    return (same(a.*fields, b.*fields) && ...);
}

using V = BrushVariant;

bool same_type(const V& a, const V& b)
{
    return all_same(a, b, &V::version_number, &V::variant_name, &V::dab_type, &V::dab_flags, &V::brush_source,
                    &V::stroke_type, &V::pen_type, &V::liquid_ink_type, &V::behavior_flags, &V::pen_control_flags);
}

bool same_dab_shape(const V& a, const V& b)
{
    return all_same(a, b, &V::radius, &V::min_radius_fraction, &V::radius_log, &V::base_angle, &V::delta_angle,
                    &V::min_angle, &V::thinness, &V::min_x_squeeze, &V::min_y_squeeze, &V::max_x_squeeze,
                    &V::max_y_squeeze, &V::squeeze_log, &V::transition_start, &V::transition_finish, &V::spread,
                    &V::feature_size, &V::min_feature_size, &V::use_feature_map, &V::min_feature_map,
                    &V::max_feature_map, &V::min_feature_rad, &V::max_feature_rad, &V::profile, &V::oil_profile,
                    &V::wet_fringe, &V::factor, &V::rand_rad, &V::speckle_scale, &V::scale_size, &V::bristle_fraction,
                    &V::random_size, &V::bristle_random_size);
}

bool same_dab_application(const V& a, const V& b)
{
    return all_same(a, b, &V::opacity, &V::fixed_opacity, &V::grain, &V::min_grain, &V::max_grain, &V::z_drawing_type,
                    &V::z_drawing_mask, &V::depth, &V::smoothing, &V::plow, &V::wet, &V::diffuse_accurate,
                    &V::post_diffuse, &V::smoothness, &V::volume, &V::min_volume, &V::random_volume,
                    &V::bristle_random_volume) &&
           all_same(a, b, &V::wetness, &V::pickup, &V::dry_rate, &V::evaporation_threshold, &V::diffusion_amount,
                    &V::capillary_factor, &V::grain_soak_in, &V::diffuse_direction, &V::diffuse_direction_amount,
                    &V::delayed_diffuse) &&
           all_same(a, b, &V::oil_load, &V::oil_viscosity, &V::oil_blend, &V::oil_bristling, &V::oil_clumpiness,
                    &V::oil_wetness, &V::oil_trailoff, &V::oil_subtractive, &V::oil_dirty_mode, &V::boost);
}

bool same_stroke_path(const V& a, const V& b)
{
    return all_same(a, b, &V::advance, &V::min_advance, &V::direction, &V::continuous_time_deposition, &V::flow,
                    &V::min_flow, &V::jitter, &V::damping, &V::ncubicintermediates, &V::njitter, &V::jitter_strokes,
                    &V::pressure_radius, &V::contact_angle, &V::bristle_scale, &V::turn);
}

bool same_colour_and_cloning(const V& a, const V& b)
{
    return all_same(a, b, &V::color_variability_type, &V::h_jitter, &V::s_jitter, &V::v_jitter, &V::foreground_color,
                    &V::background_color, &V::clone_sample, &V::clone_jitter_amount, &V::clone_jitter_time_threshold,
                    &V::clone_type, &V::clone_flags, &V::resat, &V::bleed, &V::resat_taper_dist, &V::tapering_resat);
}

bool same_expressions(const V& a, const V& b)
{
    return all_same(a, b, &V::radius_animator, &V::angle_animator, &V::feature_size_animator, &V::flow_animator,
                    &V::jitter_animator, &V::opacity_animator, &V::grain_animator, &V::graduation_animator,
                    &V::bleed_animator, &V::resat_animator, &V::depth_animator, &V::rank1_animator, &V::rank2_animator,
                    &V::rank3_animator, &V::volume_animator, &V::mouse_pressure, &V::mouse_tilt, &V::mouse_bearing,
                    &V::mouse_wheel, &V::velocity_bias) &&
           all_same(a, b, &V::direction_angle, &V::direction_bleed, &V::direction_color, &V::direction_depth,
                    &V::direction_feature, &V::direction_flow, &V::direction_grain, &V::direction_jitter,
                    &V::direction_opacity, &V::direction_rank, &V::direction_resaturation, &V::direction_size,
                    &V::direction_volume);
}

bool same_interface_and_tip(const V& a, const V& b)
{
    return all_same(a, b, &V::brush_control_flags, &V::brush_control_flags2, &V::dm_fanness, &V::dm_roundness,
                    &V::dm_profile, &V::dm_length, &V::dm_rigidity, &V::dm_friction, &V::dm_height_min,
                    &V::substitution_table, &V::substitution_index, &V::use_brush_tracking, &V::brush_tracking_vscale,
                    &V::brush_tracking_vpower, &V::brush_tracking_pscale, &V::brush_tracking_ppower);
}

} // namespace

bool BrushVariant::Differs(const BrushVariant& other) const
{
    return !(same_type(*this, other) && same_dab_shape(*this, other) && same_dab_application(*this, other) &&
             same_stroke_path(*this, other) && same_colour_and_cloning(*this, other) &&
             same_expressions(*this, other) && same_interface_and_tip(*this, other));
}
