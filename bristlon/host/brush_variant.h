#pragma once

#include "bristlon/host/variant_enumerations.h"

#include <array>
#include <cstdint>
#include <string>

// The complete description of one brush: dab, stroke and method with every value that tunes them.
//
// A variant is a value: copying it gives a complete, independent brush. The brush engine reads the current
// one through its context record; the application keeps others for tools, comparisons and files.
// Each field bears the name of its attribute in brush files, with "_" for "-". Angles are in radians,
// fractions run from 0 to 1.
struct BrushVariant {
    bool IsEmpty() const { return radius == 0; }

    static constexpr size_t max_name_length = 63;
    static constexpr size_t max_identifier_length = 31;
    static constexpr int16_t written_version = 10;

    int16_t version_number = written_version; // of the definition that the variant was read from
    std::string variant_name;                 // the built-in name, at most max_name_length bytes

    // Brush type
    DabType dab_type = DabType::Circular;
    uint32_t dab_flags = 0; // DabFlags
    BrushSource brush_source = BrushSource::Color;
    StrokeType stroke_type = StrokeType::Single;
    PaintMethod pen_type = PaintMethod::Opacity;
    LiquidInkType liquid_ink_type = LiquidInkType::InkPlusColor;
    uint32_t behavior_flags = 0;    // BehaviorFlags
    uint32_t pen_control_flags = 0; // PenControlFlags

    // Dab shape
    float radius = 0; // pixels; 0 marks an empty variant
    float min_radius_fraction = 0;
    float radius_log = 0; // factor between the sizes of neighbouring dabs
    float base_angle = 0;
    float delta_angle = 0; // range
    float min_angle = 0;   // step
    float thinness = 0;
    float min_x_squeeze = 0;
    float min_y_squeeze = 0;
    float max_x_squeeze = 0;
    float max_y_squeeze = 0;
    float squeeze_log = 0;
    float transition_start = 0;
    float transition_finish = 0;
    float spread = 0; // airbrush cone
    float feature_size = 0;
    float min_feature_size = 0; // fraction
    bool use_feature_map = false;
    float min_feature_map = 0;
    float max_feature_map = 0;
    float min_feature_rad = 0;
    float max_feature_rad = 0;
    DabProfile profile = DabProfile::Cubic;
    DabProfile oil_profile = DabProfile::Cubic;
    float wet_fringe = 0;
    float factor = 0;   // bristle thickness
    float rand_rad = 0; // bristle clumpiness
    float speckle_scale = 0;
    float scale_size = 0;
    float bristle_fraction = 0;
    float random_size = 0;
    float bristle_random_size = 0;

    // Dab application
    float opacity = 0;
    bool fixed_opacity = false;
    float grain = 0;
    float min_grain = 0;
    float max_grain = 0;
    ImpastoDepthMethod z_drawing_type = ImpastoDepthMethod::Default;
    uint16_t z_drawing_mask = ImpastoDrawFlags::DrawColor; // ImpastoDrawFlags
    float depth = 0;
    float smoothing = 0;
    float plow = 0;
    bool wet = false;
    bool diffuse_accurate = false;
    int16_t post_diffuse = 0; // passes after the stroke
    float smoothness = 0;
    float volume = 0;
    float min_volume = 0;
    float random_volume = 0;
    float bristle_random_volume = 0;
    float wetness = 0;
    float pickup = 0;
    float dry_rate = 0;
    float evaporation_threshold = 0;
    float diffusion_amount = 0;
    float capillary_factor = 0;
    float grain_soak_in = 0;
    float diffuse_direction = 0;
    float diffuse_direction_amount = 0;
    bool delayed_diffuse = false;
    float oil_load = 0;
    float oil_viscosity = 0;
    float oil_blend = 0;
    float oil_bristling = 0;
    float oil_clumpiness = 0;
    float oil_wetness = 0;
    float oil_trailoff = 0;
    bool oil_subtractive = false;
    bool oil_dirty_mode = false;
    float boost = 0;

    // Stroke path
    float advance = 0;     // spacing
    float min_advance = 0; // pixels
    float direction = 0;
    bool continuous_time_deposition = false;
    float flow = 0;
    float min_flow = 0;
    float jitter = 0;
    float damping = 0;
    int16_t ncubicintermediates = 0;
    int16_t njitter = 0; // strokes of a multi stroke, bristles of a rake
    bool jitter_strokes = false;
    bool pressure_radius = false; // spread bristles
    float contact_angle = 0;
    float bristle_scale = 0;
    float turn = 0;

    // Colour
    ColorVariabilityType color_variability_type = ColorVariabilityType::HSV;
    float h_jitter = 0;
    float s_jitter = 0;
    float v_jitter = 0;
    uint32_t foreground_color = 0; // 0x00RRGGBB
    uint32_t background_color = 0;

    // Cloning
    bool clone_sample = false; // use clone colour
    int16_t clone_jitter_amount = 0;
    int16_t clone_jitter_time_threshold = 0;
    CloneType clone_type = CloneType::NoOffsetClone0;
    uint8_t clone_flags = 0; // CloneFlags

    // Well
    float resat = 0;
    float bleed = 0;
    float resat_taper_dist = 0;
    bool tapering_resat = false;

    // Expressions
    ExpressionSource radius_animator = ExpressionSource::None;
    ExpressionSource angle_animator = ExpressionSource::None;
    ExpressionSource feature_size_animator = ExpressionSource::None;
    ExpressionSource flow_animator = ExpressionSource::None;
    ExpressionSource jitter_animator = ExpressionSource::None;
    ExpressionSource opacity_animator = ExpressionSource::None;
    ExpressionSource grain_animator = ExpressionSource::None;
    ExpressionSource graduation_animator = ExpressionSource::None;
    ExpressionSource bleed_animator = ExpressionSource::None;
    ExpressionSource resat_animator = ExpressionSource::None;
    ExpressionSource depth_animator = ExpressionSource::None;
    ExpressionSource rank1_animator = ExpressionSource::None;
    ExpressionSource rank2_animator = ExpressionSource::None;
    ExpressionSource rank3_animator = ExpressionSource::None;
    ExpressionSource volume_animator = ExpressionSource::None;

    // What a mouse, which has none of these, is taken to report
    float mouse_pressure = 1;
    float mouse_tilt = 0;
    float mouse_bearing = 0;
    float mouse_wheel = 1;
    float velocity_bias = 0;

    // The plug-in layer and the brush plug-in that the variant uses; identifiers have at most
    // max_identifier_length bytes
    std::string pf_identifier;
    uint32_t pf_res_type = 0;
    std::array<uint8_t, 44> pf_private_data{};
    std::string identifier;
    uint32_t res_type = 0;
    std::array<uint8_t, 44> private_data{};

    // Which controls the brush creator shows
    uint32_t brush_control_flags = 0;
    uint32_t brush_control_flags2 = 0;

    // Deformable tip
    float dm_fanness = 0;
    float dm_roundness = 0;
    float dm_profile = 0;
    float dm_length = 0;
    float dm_rigidity = 0;
    float dm_friction = 0;
    float dm_height_min = 0;

    // How much the stroke's direction drives each value
    float direction_angle = 0;
    float direction_bleed = 0;
    float direction_color = 0;
    float direction_depth = 0;
    float direction_feature = 0;
    float direction_flow = 0;
    float direction_grain = 0;
    float direction_jitter = 0;
    float direction_opacity = 0;
    float direction_rank = 0;
    float direction_resaturation = 0;
    float direction_size = 0;
    float direction_volume = 0;

    // String list and item of the localized name; 0xFFFF = none
    uint16_t substitution_table = 0xFFFF;
    uint16_t substitution_index = 0xFFFF;

    bool use_brush_tracking = false;
    float brush_tracking_vscale = 0;
    float brush_tracking_vpower = 0;
    float brush_tracking_pscale = 0;
    float brush_tracking_ppower = 0;
};
