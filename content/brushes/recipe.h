#pragma once

#include "tavolin/engine/engine_state.h"

#include <algorithm>
#include <functional>
#include <numbers>
#include <span>
#include <string_view>

// How the shipped brushes are described: a plain brush, and what makes each of them different.

struct ShippedBrush {
    const char* name;
    float radius;
    std::function<void(BrushVariant&)> tune;
    CapturedDab (*dab)() = nullptr; // for those that paint with an image
};

inline const ShippedBrush& brush_named(std::string_view name, std::span<const ShippedBrush> brushes)
{
    return *std::ranges::find(brushes, name, &ShippedBrush::name);
}

constexpr ExpressionSource by_pressure = ExpressionSource::Pressure;

// A round brush without any character of its own.
inline BrushVariant plain_brush(float radius)
{
    BrushVariant brush;
    brush.dab_flags = DabFlags::NewFormat;
    brush.radius = radius;
    brush.min_radius_fraction = 1;
    brush.radius_log = 1.05f;
    brush.min_angle = float(std::numbers::pi / 36);
    brush.thinness = 1;
    brush.min_x_squeeze = brush.min_y_squeeze = brush.max_x_squeeze = brush.max_y_squeeze = 1;
    brush.squeeze_log = 2;
    brush.transition_finish = 1.571f;
    brush.spread = 0.68f;
    brush.feature_size = brush.min_feature_size = 1;
    brush.max_feature_map = 20;
    brush.min_feature_rad = 1;
    brush.max_feature_rad = 100;
    brush.profile = DabProfile::Rounded;
    brush.oil_profile = DabProfile::SoftRound;
    brush.factor = 0.25f;
    brush.rand_rad = 0.5f;
    brush.speckle_scale = 5;
    brush.random_size = 0.3f;
    brush.bristle_fraction = 0.42f;
    brush.bristle_random_size = 0.7f;
    brush.dm_fanness = 0.1f;
    brush.dm_roundness = brush.dm_profile = 1;
    brush.dm_length = 3;
    brush.dm_rigidity = brush.dm_friction = brush.dm_height_min = 0.5f;

    brush.pen_type = PaintMethod::Opacity;
    brush.opacity = brush.grain = brush.max_grain = 1;
    brush.z_drawing_type = ImpastoDepthMethod::Pen;
    brush.depth = brush.smoothing = brush.plow = 1;
    brush.smoothness = 1.42f;
    brush.volume = 1.2f;
    brush.min_volume = 1;
    brush.random_volume = 0.3f;
    brush.bristle_random_volume = 0.6f;
    brush.wetness = 38;
    brush.dry_rate = 0.03f;
    brush.evaporation_threshold = 0.53f;
    brush.diffusion_amount = 0.87f;
    brush.capillary_factor = 0.005f;
    brush.diffuse_direction = 4.712389f;
    brush.diffuse_accurate = brush.delayed_diffuse = true;
    brush.oil_load = 0.35f;
    brush.oil_viscosity = 0.2f;
    brush.oil_blend = brush.oil_clumpiness = 0.25f;
    brush.oil_bristling = 1;
    brush.oil_wetness = brush.oil_trailoff = 0.5f;

    brush.advance = 0.2f;
    brush.min_advance = 0.5f;
    brush.flow = 400;
    brush.damping = 0.2f; // more, and quick strokes cut their curves short
    brush.njitter = 1;
    brush.bristle_scale = 1;
    brush.resat = 1;
    brush.resat_taper_dist = 1000;
    brush.mouse_pressure = brush.mouse_wheel = brush.velocity_bias = 1;
    brush.brush_tracking_vscale = 4;
    brush.brush_tracking_vpower = 1.38873291015625f;
    brush.brush_tracking_pscale = 0.28f;
    brush.brush_tracking_ppower = 2.23f;
    brush.brush_control_flags = brush.brush_control_flags2 = 0xFFFFFFFF;
    return brush;
}

inline BrushVariant made_from(const ShippedBrush& recipe)
{
    BrushVariant brush = plain_brush(recipe.radius);
    recipe.tune(brush);
    constexpr int16_t enough_for_round_curves = 3;
    // Hair brushes take as long again for each point; an airbrush would spray more where it rests.
    if (is_classic_dab(brush.dab_type) && !brush.continuous_time_deposition)
        brush.ncubicintermediates = enough_for_round_curves;
    return brush;
}

// The size follows the pressure, down to a fraction of it.
inline void swell(BrushVariant& brush, float least)
{
    brush.min_radius_fraction = least;
    brush.radius_animator = by_pressure;
}

inline void catch_grain(BrushVariant& brush, float depth)
{
    brush.behavior_flags |= BehaviorFlags::Grain;
    brush.grain = depth;
}

// A line of less than a pixel is as dark as a broad one.
inline void draw_finely(BrushVariant& brush, float advance)
{
    brush.advance = advance;
    brush.min_advance = 0.1f; // pixels
}

// Paints only where the paper stands out: the more pressure, the deeper.
inline void touch_grain(BrushVariant& brush, float lightly, float firmly)
{
    catch_grain(brush, 1);
    brush.min_grain = lightly;
    brush.max_grain = firmly;
    brush.grain_animator = by_pressure;
}

inline void flatten(BrushVariant& brush, float thinness, float degrees)
{
    brush.thinness = thinness;
    brush.base_angle = degrees * float(std::numbers::pi / 180);
}

inline void bristles(BrushVariant& brush, float thickness, float scale)
{
    brush.dab_type = DabType::StaticBristle;
    brush.factor = thickness;
    brush.speckle_scale = scale;
    brush.rand_rad = 1;
    brush.min_advance = 0.1f; // pixels; more, and a small brush has less paint than a large one
}

// A dry stick: its crumbs leave streaks along the way.
inline void crumble(BrushVariant& brush, float thickness, float scale)
{
    bristles(brush, thickness, scale);
    brush.use_feature_map = true; // so that crumbs stay on their way, but of one size
    brush.max_feature_map = 1;
    brush.min_feature_map = 1;
    brush.profile = DabProfile::Trapezoid;
}

// Hairs grow with the brush, or a large one would need too many.
inline void grow_hairs(BrushVariant& brush)
{
    brush.use_feature_map = true;
    brush.min_feature_map = 1;
    brush.max_feature_map = 9;
    brush.max_feature_rad = 500;
}

// The hairs of a prebuilt dab, which `bristles` scales, too; a large brush would look like felt.
inline void thicken_hairs(BrushVariant& brush)
{
    brush.use_feature_map = true;
    brush.min_feature_map = 1;
    brush.max_feature_map = 14;
    brush.max_feature_rad = 500;
    brush.scale_size = 1; // pressure spreads them, or they would come and go along a stroke
}

// Paint runs out by the way and not by the samples, of which a slow hand gives many.
inline void step_by_way(BrushVariant& brush)
{
    brush.boost = 0.6f;
}

// A flat brush, drawn along its broad side.
inline void lie_across(BrushVariant& brush)
{
    brush.min_radius_fraction = 0.15f;
    brush.angle_animator = ExpressionSource::Angle;
}

// A wash: a clear edge that dries a little darker, and a tone that moves within it. Its water levels out for as long as
// there is much of it, and stays where the brush was; it flows two pixels at a time, so that broad washes even out
// before they dry. All washes flow alike: the whole layer follows the last one.
inline void lie_flat(BrushVariant& brush)
{
    grow_hairs(brush);
    brush.max_feature_map = 16; // so that a large brush is no darker
    brush.wetness = 200;        // less, and the colour dries before it has reached the edge
    brush.dry_rate = 0.01f;     // or puddles would stay for a minute
    brush.evaporation_threshold = 1;
    brush.diffusion_amount = 0.6f; // less, and rows laid side by side stay to be seen
    brush.diffuse_accurate = false;
    brush.capillary_factor = 0;
    brush.pickup = 0;            // more, and the wash is covered with fine dots
    brush.grain_soak_in = 0.55f; // pigment settles in the hollows of the paper
    brush.v_jitter = 0.1f;       // no hair carries as much pigment as the next one
}

// The same for all: what is wet takes the rim of the brush in hand, and would change when another one is chosen.
inline void dry_with_rim(BrushVariant& brush)
{
    brush.wet_fringe = 0.34f; // more, and the wash is pale within an outline
}

// Washes run into each other where they meet wet, pigment gathers here and there, and the rim is never as even as a
// drawn line.
inline void pool(BrushVariant& brush)
{
    brush.use_feature_map = true; // a round dab has no hairs that it could concern
    brush.jitter = 0.03f;
}

// An airbrush goes on spraying while the hand rests.
inline void keep_spraying(BrushVariant& brush)
{
    brush.continuous_time_deposition = true;
}

// A few large drops among many small ones.
inline void drop_all_sizes(BrushVariant& brush, float largest)
{
    brush.use_feature_map = false;
    brush.feature_size = largest;
    brush.min_feature_size = 0.15f;
    brush.feature_size_animator = ExpressionSource::Random;
}

// Paint that lies thick enough to cast a shadow.
inline void stand_out(BrushVariant& brush, float depth)
{
    brush.z_drawing_mask = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth;
    brush.depth = depth;
    brush.smoothing = 0.9f;
}

inline void spray_pictures(BrushVariant& brush)
{
    brush.stroke_type = StrokeType::DuridAzar;
    brush.rank1_animator = ExpressionSource::Random;
}

// Ink that flows together.
inline void pour(BrushVariant& brush)
{
    grow_hairs(brush);
    brush.min_feature_map = 2.2f; // closer than the ink of each reaches
    brush.max_feature_map = 12;
    brush.feature_size = 4;
    brush.bristle_fraction = 0.65f;
    brush.advance = 0.4f;
    brush.smoothness = 0.6f;
    brush.volume = 0.4f;
}

// Hairs show in colours, but not in a black or grey area.
inline void dry_matte(BrushVariant& brush)
{
    brush.h_jitter = 0.012f;
    brush.s_jitter = 0.15f;
    brush.v_jitter = 0.015f;
}

// The quicker the hand, the less ink each hair leaves, and the ground shows between them.
inline void run_dry_by_speed(BrushVariant& brush, float least)
{
    brush.volume_animator = ExpressionSource::Velocity;
    brush.min_volume = least;
    brush.random_volume = 0; // or the streaks would be dotted
}

// Ink of felt pens sinks into the paper, here a little more, there a little less.
inline void soak_in(BrushVariant& brush, float grain)
{
    brush.grain = grain;
    brush.v_jitter = 0.03f;
}
