#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/scripts/script_commands.h"
#include "tests/tavolin/painting/painter.h"

using BrushValues = Painter;

TEST_F(BrushValues, ArePlayedBackAsRecorded)
{
    session_init();
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    set_brush_radius(24);
    commit_brush_radius();
    set_brush_opacity(0.5f);
    commit_brush_opacity();
    session_finish(*session);
    set_brush_radius(3);
    set_brush_opacity(1);

    const auto reader = session_reopen(*session);
    ScriptRecordHeader header;
    while (session_get_header(*reader, header) == ScriptRead::Done) {
        if (header.opcode == control_long_opcode)
            EXPECT_TRUE(script_control(header.word2)
                            .proc({.mode = ScriptMode::PlayBack, .session = reader.get(), .header = header}));
        else
            session_skip_record(*reader, header);
    }
    EXPECT_NEAR(brush_radius(), 24, 0.001); // controls count it in parts of 65536
    EXPECT_FLOAT_EQ(brush_opacity(), 0.5f);
}

TEST_F(BrushValues, ChangeTheToolsOwnBrushWhileItIsBound)
{
    BrushVariant eraser = PlainEraser();
    VariantSwap& swap = get_variant_swap();
    swap.Bind(&eraser);
    set_brush_radius(40);
    EXPECT_FLOAT_EQ(eraser.radius, 40);
    EXPECT_FLOAT_EQ(current_variant().radius, 10);

    Stroke({At(50, 150), At(550, 150)});
    swap.SwapIn();
    Stroke({At(300, 20), At(300, 280)});
    swap.SwapOut();
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu);
    EXPECT_EQ(Pixel(100, 150), 0u);
    EXPECT_FLOAT_EQ(current_variant().radius, 10);
    Stroke({At(50, 250), At(550, 250)}); // with the dabs of before
    EXPECT_EQ(Pixel(300, 250), 0u);
    EXPECT_EQ(Pixel(300, 265), 0xFFFFFFu);
    swap.Unbind();
}

TEST_F(BrushValues, OfAMultiStrokeAreScatteredWithinTheJitter)
{
    BrushVariant brush = PlainBrush();
    brush.stroke_type = StrokeType::Multi;
    brush.njitter = 4;
    brush.jitter = 1;
    brush.radius = 4;
    Use(brush);
    Stroke({At(50, 150), At(550, 150)});
    bool painted = false;
    for (int v = 0; v < 300; ++v) {
        if (Pixel(300, v) == 0u) {
            painted = true;
            EXPECT_NEAR(v, 150, 20);
        }
    }
    EXPECT_TRUE(painted);
}

TEST_F(BrushValues, ARecordedStrokeIsPaintedAroundItsCentre)
{
    start_stroke_recording();
    Stroke({At(100, 100), At(200, 100)});
    ASSERT_TRUE(recorded_stroke().IsReady());
    toggle_stroke_playback();
    EXPECT_TRUE(paint_at_point(At(400, 200), true, {}));
    EXPECT_EQ(Pixel(400, 200), 0u);
    EXPECT_LE(Pixel(355, 200) & 0xFF, 2u) << "a flush by the clock may round it once more";
    EXPECT_EQ(Pixel(330, 200), 0xFFFFFFu);
    recorded_stroke() = {};
    EXPECT_FALSE(paint_at_point(At(400, 200), true, {}));
}
