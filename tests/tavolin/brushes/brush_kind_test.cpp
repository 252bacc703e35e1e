#include "tavolin/brushes/brush_kind.h"

#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_kind_controls.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_differences.h"
#include "tavolin/brushes/variant_fields.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/scripts/script_commands.h"
#include "tests/tavolin/painting/painter.h"

namespace
{

class BrushKind : public Painter
{
protected:
    void SetUp() override { session_init(); }

    // Plays what was recorded, as often as it stands there.
    static void PlayBack(const ScriptSession& recorded)
    {
        const auto session = session_reopen(recorded);
        ScriptRecordHeader header;
        while (session_get_header(*session, header) == ScriptRead::Done) {
            const bool is_control = header.opcode == control_long_opcode || header.opcode == control_short_opcode;
            const ScriptCommandProc proc =
                is_control ? script_control(header.word2).proc : script_opcode(header.opcode).proc;
            ASSERT_TRUE(proc) << header.opcode << " " << header.word2;
            ASSERT_TRUE(proc({.mode = ScriptMode::PlayBack, .session = session.get(), .header = header}));
        }
    }
};

} // namespace

TEST_F(BrushKind, StaysWhenTheNewDabCannotBeMade)
{
    const AlertSilence silence;
    current_variant().opacity = 0.5f;
    EXPECT_FALSE(choose_dab_type(DabType::Captured)); // nothing was captured
    EXPECT_EQ(current_variant().dab_type, DabType::Circular);
    EXPECT_FLOAT_EQ(current_variant().opacity, 0.5f);
}

TEST_F(BrushKind, TellsPalettesWhichShowItsControls)
{
    int told = 0;
    const int listener = listen_to_brush_selection([&told] { ++told; });
    choose_dab_type(DabType::CamelHair);
    EXPECT_EQ(std::exchange(told, 0), 1);
    choose_dab_type(DabType::Circular);
    told = 0;
    choose_stroke_type(StrokeType::Rake);
    EXPECT_EQ(std::exchange(told, 0), 1);
    choose_method(PaintMethod::GrainPenOpacity);
    EXPECT_EQ(told, 1);
    stop_listening_to_brush_selection(listener);
}

TEST_F(BrushKind, TakesTheSourceAlongThatSuitsTheDab)
{
    const std::tuple<DabType, BrushSource, BrushSource> cases[] = {
        {DabType::LineAirbrush, BrushSource::Pattern, BrushSource::Color},
        {DabType::LineAirbrush, BrushSource::Gradient, BrushSource::Gradient},
        {DabType::Projection, BrushSource::PatternOpacity, BrushSource::Pattern},
        {DabType::Rendered, BrushSource::PatternOpacity, BrushSource::PatternOpacity},
    };
    for (const auto& [dab, before, after] : cases) {
        current_variant().brush_source = before;
        ASSERT_TRUE(choose_dab_type(dab));
        EXPECT_EQ(current_variant().brush_source, after) << int(dab);
    }
}

TEST_F(BrushKind, HasNoReliefInWetPaint)
{
    current_variant().z_drawing_mask = ImpastoDrawFlags::DrawDepth;
    choose_dab_type(DabType::WaterColorFlat);
    EXPECT_EQ(current_variant().z_drawing_mask, ImpastoDrawFlags::DrawColor);
}

TEST_F(BrushKind, TakesTheCoveringMethodForOneOfAMask)
{
    choose_method(PaintMethod::GrainPenOpacityMask);
    EXPECT_EQ(current_variant().pen_type, PaintMethod::GrainPenOpacity);
}

TEST_F(BrushKind, BringsItsTipIntoScripts)
{
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    choose_brush_tip(DabProfile::Trapezoid);
    session->live = false;
    Use(PlainBrush());
    ASSERT_NE(current_variant().profile, DabProfile::Trapezoid);
    PlayBack(*session);
    EXPECT_EQ(current_variant().profile, DabProfile::Trapezoid);
    EXPECT_EQ(current_variant().oil_profile, DabProfile::Trapezoid);
}

TEST_F(BrushKind, IsRebuiltFromItsRecordedDifferences)
{
    BrushVariant reference = PlainBrush();
    reference.damping = 0.2f;
    BrushVariant changed = reference;
    changed.damping = 13107 / 65536.0f; // what a slider makes of 0.2
    changed.radius = 17;
    changed.profile = DabProfile::Trapezoid; // and another one for bristles, as before
    changed.pen_type = PaintMethod::GrainPenOpacity;
    changed.dab_type = DabType::Flat;
    changed.liquid_ink_type = LiquidInkType::Resist;
    changed.angle_animator = ExpressionSource::Bearing;
    changed.behavior_flags = BehaviorFlags::SizeInvert;
    changed.mouse_tilt = 0.5f;
    changed.tapering_resat = true;
    changed.resat_taper_dist = 20;
    changed.volume = 0.25f;
    changed.njitter = 3;

    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    record_variant_differences(changed, reference, session.get());
    Use(reference);
    PlayBack(*session);

    const BrushVariant& played = current_variant();
    EXPECT_NEAR(played.resat_taper_dist, changed.resat_taper_dist, 0.001);
    BrushVariant expected = changed;
    expected.resat_taper_dist = played.resat_taper_dist; // kept as a logarithm
    expected.mouse_tilt = played.mouse_tilt;
    EXPECT_NEAR(played.mouse_tilt, 0.5, 0.0001);
    EXPECT_FALSE(variant_differs(played, expected));
    EXPECT_EQ(played.damping, changed.damping);

    const auto nothing = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    record_variant_differences(changed, changed, nothing.get());
    ScriptRecordHeader header;
    EXPECT_EQ(session_get_header(*session_reopen(*nothing), header), ScriptRead::End);
}

TEST_F(BrushKind, IsThatOfTheToolsOwnBrush)
{
    BrushVariant eraser = PlainEraser();
    const PaintMethod painters = current_variant().pen_type;
    get_variant_swap().Bind(&eraser);
    choose_method(PaintMethod::RemoveDensity);
    choose_dab_type(DabType::Circular);
    get_variant_swap().Unbind();
    EXPECT_EQ(eraser.pen_type, PaintMethod::RemoveDensity);
    EXPECT_EQ(eraser.dab_type, DabType::Circular);
    EXPECT_EQ(current_variant().pen_type, painters);
}

TEST_F(BrushKind, BuildsTheDabOfItsMethod)
{
    current_variant().pen_type = PaintMethod::GrainDigitalWetSubtractive;
    apply_current_variant(false);
    choose_method(PaintMethod::Opacity);
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(Pixel(300, 150), 0u);
}

TEST_F(BrushKind, OffersTheSelectionOfACloneSourceToCloningMethodsOnly)
{
    struct Check : palette_obj {
        Check() { register_interface_object(true, objects::obey_source_selection, this); }
        ~Check() override { register_interface_object(false, objects::obey_source_selection, this); }
        void SetEnabled(bool on) override { enabled = on; }

        bool enabled = false;
    } check;
    BrushVariant brush = PlainBrush();
    brush.clone_sample = true;
    enable_brush_controls(brush);
    EXPECT_FALSE(check.enabled);
    brush.pen_type = PaintMethod::CloneOpacity;
    enable_brush_controls(brush);
    EXPECT_TRUE(check.enabled);
}
