#include "tavolin/document/layer_mask.h"
#include "tavolin/layers/wet/impasto.h"

#include "bristlon/store/methods.h"
#include "platform/renderer/impasto.h"
#include "riplib/picture_database.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/modified.h"
#include "tavolin/effects/fade.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

struct Impasto : Painter {
    // A stroke with colour and depth on a new layer.
    layer* PaintRelief()
    {
        BrushVariant brush = PlainBrush();
        brush.z_drawing_mask = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth;
        brush.z_drawing_type = ImpastoDepthMethod::Pen;
        brush.depth = 1;
        Use(brush);
        layer* const target = AddLayer();
        EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        Stroke({At(50, 150), At(550, 150)});
        return target;
    }
};

} // namespace

TEST_F(Impasto, IsClearedAndComesBackWithUndo)
{
    const layer* const target = PaintRelief();
    const auto depth = [&] { return target->depth_plane->GetPixel(150, 300); };
    const uint32_t painted = depth();
    EXPECT_NE(painted, 0x8000u);
    clear_impasto();
    EXPECT_EQ(depth(), 0x8000u);
    undo_last(false);
    EXPECT_EQ(depth(), painted);
    redo_last();
    EXPECT_EQ(depth(), 0x8000u);
    const size_t steps = document->history.undo.size();
    clear_impasto();
    EXPECT_EQ(document->history.undo.size(), steps) << "nothing is left to clear";
}

TEST_F(Impasto, KeepsItsHeightHoweverLongTheStrokeIs)
{
    for (const uint16_t way : {ImpastoDrawFlags::DrawDepth, ImpastoDrawFlags::Subtract})
        for (const float smoothing : {0.5f, 1.0f}) {
            BrushVariant brush = PlainBrush();
            brush.z_drawing_mask = uint16_t(ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth | way);
            brush.z_drawing_type = ImpastoDepthMethod::Pen;
            brush.depth = 1;
            brush.radius = 20;
            brush.advance = 0.02f;
            brush.smoothing = smoothing;
            Use(brush);
            const layer* const target = AddLayer();
            ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
            set_pen_type();
            Stroke({At(50, 150), At(550, 150)});
            const auto height = [&](int h) { return std::abs(int(target->depth_plane->GetPixel(150, h)) - 0x8000); };
            EXPECT_GT(height(150), 0x400);
            EXPECT_LT(height(500), 0x4000);
            EXPECT_NEAR(height(500), height(150), height(150) / 4) << smoothing;
        }
}

TEST_F(Impasto, IsSavedAsHiddenWhereThereIsAny)
{
    session_init();
    PaintRelief();
    for (const auto& turn : {toggle_impasto_display, +[] { play_text("impasto_toggle visible 1"); }}) {
        mark_document_modified(document, false);
        turn();
        EXPECT_EQ(unsaved_work(*document), UnsavedWork::Picture);
    }
    clear_impasto();
    mark_document_modified(document, false);
    toggle_impasto_display();
    EXPECT_FALSE(document->modified) << "a flat picture looks the same";
}

TEST_F(Impasto, FadesWithItsColour)
{
    const layer* const target = PaintRelief();
    const auto height = [&] { return int(target->depth_plane->GetPixel(150, 300)) - 0x8000; };
    const int painted = height();
    ASSERT_NE(painted, 0);
    fade_last_change(50);
    EXPECT_NEAR(height(), painted / 2, 1);
    fade_last_change(100);
    EXPECT_EQ(height(), 0);
}

TEST_F(Impasto, TakesItsLightsFromScriptsAndTexts)
{
    session_init();
    ASSERT_TRUE(ensure_impasto_map(document));
    CEmap& map = *document->impasto_map;
    const float aside[] = {1, 0, 0}, red[] = {1, 0, 0};
    map.add_light(0.5f, aside, red, 3);
    map.amount = 150;
    map.shine = 2048;
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    record_impasto_lighting(map);
    session->live = false;

    std::vector<std::string> lines;
    set_script_text_sink([&](std::string_view text) { lines.emplace_back(text); });
    const auto recorded = session_reopen(*session);
    ScriptRecordHeader header;
    ASSERT_EQ(session_get_header(*recorded, header), ScriptRead::Done);
    ASSERT_TRUE(print_script_record(*recorded, header));
    set_script_text_sink(nullptr);
    ASSERT_EQ(lines.size(), size_t(map.light_count) + 2);

    const auto parsed = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    size_t next = 1;
    ScriptTextCursor text(lines.front(), [&](std::string& line) {
        if (next == lines.size())
            return false;
        line = lines[next++];
        return true;
    });
    std::string keyword;
    ASSERT_TRUE(text.ScanKeyword(keyword));
    const ScriptCommandProc proc = find_script_keyword(keyword)->proc;
    ASSERT_TRUE(proc({.mode = ScriptMode::ParseText, .session = parsed.get(), .text = &text}));

    const int16_t lights = map.light_count;
    map.light_count = 1;
    map.amount = map.shine = 0;
    play_script_now(session_reopen(*parsed), PlaybackMode::Script);
    EXPECT_EQ(map.light_count, lights);
    EXPECT_EQ(map.amount, 150);
    EXPECT_EQ(map.shine, 2048);
    EXPECT_FLOAT_EQ(map.lights[lights - 1].brightness, 0.5f);
    EXPECT_EQ(map.lights[lights - 1].concentration, 3);
    EXPECT_FLOAT_EQ(map.lights[lights - 1].x, 1);
}

// Such records come from elsewhere.
TEST_F(Impasto, KeepsTheLightsThatAMapHasRoomFor)
{
    session_init();
    ASSERT_TRUE(ensure_impasto_map(document));
    CEmap& map = *document->impasto_map;
    const auto play = [&](int16_t lights) {
        const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        session_put_header(*session, {297, 0, 22 + 30 * lights});
        for (int i = 0; i < 4; ++i)
            session_put_short(*session, 100);
        session_put_long(*session, 0x3F800000); // 1.0
        session_put_short(*session, lights);
        for (int i = 0; i < lights; ++i) {
            session_put_long(*session, 0x3F800000);
            session_put_short(*session, int16_t(i));
            for (int k = 0; k < 6; ++k)
                session_put_long(*session, 0);
        }
        session_put_header(*session, {298, 0, 10}); // what follows is played, too
        session_put_short(*session, lights > 0);
        play_script_now(session_reopen(*session), PlaybackMode::Script);
        EXPECT_EQ(document->impasto_display, lights > 0);
    };
    play(23);
    EXPECT_EQ(map.light_count, 20);
    EXPECT_EQ(map.lights[19].concentration, 19);
    play(0);
    EXPECT_EQ(map.light_count, 20);
}

// Under paint of the paper's color, the old strokes would still show.
TEST_F(Impasto, GoesWithPaintThatIsClearedWhileTransparencyStays)
{
    const ShownPixels view(*document);
    const layer* const target = PaintRelief();
    const uint32_t painted = target->pixels->GetPixel(150, 300);
    const uint32_t height = target->depth_plane->GetPixel(150, 100);
    set_preserve_transparency(true);
    make_rectangle_selection(document, {100, 200, 200, 400}, SelectionMode::Replace);
    clear_selection_contents();
    set_preserve_transparency(false);
    EXPECT_EQ(target->pixels->GetPixel(150, 300), (painted & 0xFF000000) | 0xFFFFFF);
    EXPECT_EQ(target->depth_plane->GetPixel(150, 300), 0x8000u);
    EXPECT_EQ(target->depth_plane->GetPixel(150, 100), height) << "not selected";
}

TEST_F(Impasto, KeepsItsLookWhenAMaskIsApplied)
{
    layer* const target = PaintRelief();
    const auto height = [&](int h) { return int(target->depth_plane->GetPixel(150, h)) - 0x8000; };
    const int painted = height(300), beside = height(100);
    create_layer_mask(*document);
    const uint8_t half = 128;
    target->layer_mask->database->pb_put_mask_packed(150, 300, 1, &half);
    apply_layer_mask(*document);
    EXPECT_NEAR(height(300), painted / 2, 20);
    EXPECT_EQ(height(100), beside);
    undo_last(false);
    EXPECT_EQ(height(300), painted);
}

TEST_F(Impasto, MovesWithPaintThatIsDistorted)
{
    const ShownPixels view(*document);
    session_init();
    const layer* const target = PaintRelief();
    const auto places = [&] {
        int both = 0, alone = 0;
        for (int v = 0; v < target->height; ++v)
            for (int h = 0; h < target->width; ++h) {
                const bool paint = target->pixels->GetPixel(v, h) >> 24 < 128;
                const bool relief = std::abs(int(target->depth_plane->GetPixel(v, h)) - 0x8000) > 0x100;
                both += paint && relief;
                alone += paint != relief;
            }
        return std::pair(both, alone);
    };
    const auto [before, bare] = places();
    ASSERT_GT(before, 10 * bare);
    for (const char* const effect :
         {"quick_warp type 3 power 0 angle_factor 1\n",
          "image_warp fields 1\n  vector_field type 2 x 0.5 y 0.5 dx 0.5 dy 0.9 radius 0.4\nend_image_warp\n",
          "glass_distortion scale 4 using 3 normalize 0 nsamples 1 inv 0 direc 0 quality 1 soften 3 map 1 behind "
          "0\n"}) {
        const std::vector<uint32_t> still = Pixels(*target);
        play_text(effect);
        const auto [both, alone] = places();
        EXPECT_NE(Pixels(*target), still) << effect;
        EXPECT_GT(both, 6 * alone) << effect;
        undo_last(false);
        EXPECT_EQ(places(), std::pair(before, bare)) << effect;
    }
}
