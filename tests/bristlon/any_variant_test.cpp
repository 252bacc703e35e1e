#include "tests/bristlon/small_host.h"

#include "bristlon/dabs/preview.h"
#include "bristlon/engine/pen_stroke.h"
#include "riplib/rip.h"

#include <limits>
#include <random>

// Brush files come from anywhere: no value in them may harm the program.

namespace
{

class Dice
{
public:
    explicit Dice(unsigned seed) : m_engine(seed) {}

    int Up(int end) { return int(m_engine() % unsigned(end)); }
    bool Sometimes() { return Up(4) == 0; }

    // Mostly sane, now and then absurd.
    float Value(float usual)
    {
        constexpr float absurd[] = {0,
                                    -1,
                                    1e-6f,
                                    1e6f,
                                    -1e30f,
                                    1e30f,
                                    std::numeric_limits<float>::quiet_NaN(),
                                    std::numeric_limits<float>::infinity()};
        return Up(12) == 0 ? absurd[Up(std::size(absurd))] : usual * float(Up(1000)) / 500;
    }

private:
    std::mt19937 m_engine;
};

ExpressionSource any_source(Dice& dice)
{
    return dice.Sometimes() ? ExpressionSource(dice.Up(13)) : ExpressionSource::None;
}

BrushVariant any_brush(Dice& dice)
{
    constexpr StrokeType strokes[] = {StrokeType::Single, StrokeType::Multi, StrokeType::DuridAzar};
    BrushVariant brush = SmallHost::PlainBrush();
    brush.dab_type = DabType(dice.Up(5));
    brush.stroke_type = strokes[dice.Up(3)];
    brush.pen_type = PaintMethod(dice.Up(41));
    brush.profile = DabProfile(dice.Up(15));
    brush.behavior_flags = uint32_t(dice.Up(0x7FFFFFFF)) & ~BehaviorFlags::DeformableBrush;
    for (float* value : {&brush.radius, &brush.speckle_scale, &brush.factor, &brush.rand_rad, &brush.scale_size})
        *value = dice.Value(8);
    for (float* value : {&brush.min_radius_fraction,
                         &brush.radius_log,
                         &brush.thinness,
                         &brush.min_x_squeeze,
                         &brush.min_y_squeeze,
                         &brush.max_x_squeeze,
                         &brush.max_y_squeeze,
                         &brush.squeeze_log,
                         &brush.opacity,
                         &brush.grain,
                         &brush.min_grain,
                         &brush.max_grain,
                         &brush.depth,
                         &brush.smoothing,
                         &brush.plow,
                         &brush.advance,
                         &brush.min_advance,
                         &brush.jitter,
                         &brush.h_jitter,
                         &brush.s_jitter,
                         &brush.v_jitter,
                         &brush.resat,
                         &brush.bleed,
                         &brush.resat_taper_dist,
                         &brush.velocity_bias,
                         &brush.base_angle,
                         &brush.delta_angle,
                         &brush.min_angle})
        *value = dice.Value(1);
    // Fine steps are allowed, but make thousands of dabs.
    brush.radius_log = 1 + dice.Value(0.5f);
    brush.squeeze_log = 1 + dice.Value(0.5f);
    if (!dice.Sometimes())
        brush.delta_angle = 0;
    for (ExpressionSource* source :
         {&brush.radius_animator, &brush.angle_animator, &brush.jitter_animator, &brush.opacity_animator,
          &brush.grain_animator, &brush.graduation_animator, &brush.bleed_animator, &brush.resat_animator,
          &brush.depth_animator, &brush.rank1_animator})
        *source = any_source(dice);
    brush.color_variability_type = ColorVariabilityType(dice.Up(6));
    brush.z_drawing_type = ImpastoDepthMethod(dice.Up(7));
    brush.z_drawing_mask = uint16_t(dice.Up(16));
    brush.clone_sample = dice.Sometimes();
    brush.clone_type = CloneType(dice.Up(10));
    brush.clone_flags = uint8_t(dice.Up(8));
    brush.tapering_resat = dice.Sometimes();
    brush.continuous_time_deposition = dice.Sometimes();
    return brush;
}

BrushVariant any_dynamic_brush(Dice& dice)
{
    BrushVariant brush = any_brush(dice);
    brush.dab_type = DabType(5 + dice.Up(22));
    brush.stroke_type = StrokeType(dice.Up(4)); // palettes offer only the first
    brush.njitter = int16_t(dice.Up(3));
    brush.brush_source = BrushSource(dice.Up(7));
    brush.liquid_ink_type = LiquidInkType(dice.Up(11));
    brush.oil_profile = DabProfile(dice.Up(15));
    brush.oil_dirty_mode = dice.Sometimes();
    brush.use_feature_map = dice.Sometimes();
    if (dice.Sometimes())
        brush.behavior_flags |= BehaviorFlags::DeformableBrush;
    brush.feature_size = dice.Value(4);
    brush.flow = dice.Value(50);
    for (float* value : {&brush.min_feature_size,
                         &brush.min_feature_map,
                         &brush.max_feature_map,
                         &brush.min_feature_rad,
                         &brush.max_feature_rad,
                         &brush.min_flow,
                         &brush.spread,
                         &brush.damping,
                         &brush.boost,
                         &brush.smoothness,
                         &brush.volume,
                         &brush.min_volume,
                         &brush.random_volume,
                         &brush.random_size,
                         &brush.bristle_fraction,
                         &brush.bristle_random_size,
                         &brush.bristle_random_volume,
                         &brush.wetness,
                         &brush.oil_load,
                         &brush.oil_viscosity,
                         &brush.oil_blend,
                         &brush.oil_bristling,
                         &brush.oil_clumpiness,
                         &brush.oil_wetness,
                         &brush.oil_trailoff,
                         &brush.dm_fanness,
                         &brush.dm_roundness,
                         &brush.dm_profile,
                         &brush.dm_length,
                         &brush.dm_rigidity,
                         &brush.dm_friction,
                         &brush.dm_height_min})
        *value = dice.Value(1);
    return brush;
}

} // namespace

TEST(AnyVariant, PaintsWithEveryDynamicBrush)
{
    for (unsigned seed = 0; seed < 100; ++seed) {
        SCOPED_TRACE(seed);
        Dice dice(seed);
        SmallHost host(260, 250);
        if (dice.Sometimes())
            host.SetCloneSource(dice.Up(300) + 1, dice.Up(300) + 1, 0x204060);
        host.Document().wrap_on = dice.Sometimes();
        host.Document().path_mode = dice.Sometimes();
        const BrushVariant brush = any_dynamic_brush(dice);
        if (is_liquid_ink_dab_type(brush.dab_type)) {
            host.AddLayer(CruiserType::LiquidInk);
        } else if (is_water_color_dab(brush.dab_type)) {
            host.AddLayer(CruiserType::WaterColor);
        } else {
            if (dice.Sometimes())
                host.AddLayer();
            if (dice.Sometimes())
                host.AddDepth();
        }
        host.Use(brush);
        for (int stroke = 0; stroke < 2; ++stroke) {
            std::vector<BrushSavePnt> points = {SmallHost::At(-20, 30, 0.2), SmallHost::At(100, 60, 0.9),
                                                SmallHost::At(100, 60, 0.3), SmallHost::At(300, 200, 0.5),
                                                SmallHost::At(60, 200, 1),   SmallHost::At(20, 10, 0)};
            for (BrushSavePnt& point : points) {
                point.tilt = dice.Up(0x10001);
                point.bearing = dice.Up(0x10000);
                point.rotation = dice.Up(0x10000);
            }
            host.Stroke(points);
        }
    }
}

TEST(AnyVariant, PaintsOrRefusesInReasonableTime)
{
    for (unsigned seed = 0; seed < 60; ++seed) {
        SCOPED_TRACE(seed);
        Dice dice(seed);
        SmallHost host(260, 250);
        host.SetPaper(30, 20, std::vector<uint8_t>(600, 90));
        host.SetCloneSource(dice.Up(300) + 1, dice.Up(300) + 1, 0x204060);
        host.AddDepth();
        if (dice.Sometimes())
            host.AddLayer();
        BrushVariant brush = any_brush(dice);
        if (dice.Sometimes()) {
            brush.behavior_flags |= BehaviorFlags::DeformableBrush;
            for (float* value : {&brush.dm_fanness, &brush.dm_roundness, &brush.dm_profile, &brush.dm_length,
                                 &brush.dm_rigidity, &brush.dm_friction, &brush.dm_height_min, &brush.boost})
                *value = dice.Value(1);
        }
        host.Use(brush);
        host.Stroke({SmallHost::At(-20, 30, 0.2), SmallHost::At(100, 60, 0.9), SmallHost::At(100, 60, 0.3),
                     SmallHost::At(300, 200, 0.5)});
        Rect rect;
        const Fixed position[] = {120 << 16, 120 << 16};
        dab_of_paint(position, &rect, {}, host.hose);
        std::vector<uint32_t> preview(50 * 40);
        display_brush_dab(nullptr, 12 << 16, 0, reinterpret_cast<uint8_t*>(preview.data()), 40, 50, 200);
        display_brush_squeeze(preview.data(), 40, 50, 200, 0x8000);
        brush_fpu(preview.data(), 40, 50, 200, 0x8000);
    }
}
