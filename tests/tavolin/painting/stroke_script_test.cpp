#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/mixing.h"
#include "riplib/picture_database.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/path_strokes.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/tavolin/painting/painter.h"
#include "tests/tavolin/painting/washes.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr uint32_t half_protected = 0x80000000;

} // namespace

class ScriptedPainter : public Painter
{
protected:
    ScriptedPainter()
    {
        session_init();
        StartRecording();
    }

    void StartRecording()
    {
        recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recording->live = true;
        bristlon::set_stroke_number(0); // as the header of a recording does
    }

    std::unique_ptr<ScriptSession> TakeScript()
    {
        session_finish(*recording);
        bristlon::set_stroke_number(0);
        return session_reopen(*recording);
    }

    // What a pen tells: places between pixels, changing pressure, a rest of ten seconds.
    static std::vector<BrushSavePnt> PenPoints()
    {
        std::vector<BrushSavePnt> points;
        for (int i = 0; i < 70; ++i) {
            points.push_back(At(40.123 + 7.01 * i, 150 + 90 * std::sin(i * 0.31), 0.5 + 0.47 * std::sin(i * 0.7)));
            points.back().time = i < 30 ? i : i + 600;
            points.back().tilt = 1000 * i;
            points.back().bearing = 0xFFFF;
        }
        return points;
    }

    void UndoAll() const
    {
        while (document->history.LastUndoEntry())
            undo_last(false);
    }

    // Plays what was painted on `target` since the start; `blank` is what it held before.
    void ExpectSamePixelsWhenPlayed(const picture& target, const std::vector<uint32_t>& blank)
    {
        const std::vector<uint32_t> painted = Pixels(target);
        std::unique_ptr<ScriptSession> script = TakeScript();
        UndoAll();
        ASSERT_EQ(Pixels(target), blank);
        ASSERT_NE(painted, blank);
        play_script_now(std::move(script), PlaybackMode::Script);
        EXPECT_EQ(Pixels(target), painted);
    }

    // A rectangle of 200 x 100 pixels, without a step of Undo.
    void SelectMiddle() const
    {
        const std::vector<uint32_t> row(600, 0xFF000000), part(200, half_protected - 0x40000000);
        for (int v = 0; v < document->height; ++v) {
            document->pixels->pb_put_alpha(v, 0, 600, row.data());
            if (v >= 100 && v < 200)
                document->pixels->pb_put_alpha(v, 200, 200, part.data());
        }
        document->selection_active = document->selection_is_mask = true;
        document->mask_bounds = {100, 200, 200, 400};
    }

    bool HasPaintNear(Point place, int reach = 4) const
    {
        for (int v = place.v - reach; v <= place.v + reach; ++v)
            for (int h = place.h - reach; h <= place.h + reach; ++h)
                if (Pixel(h, v) != 0xFFFFFF)
                    return true;
        return false;
    }

    std::unique_ptr<ScriptSession> recording;
};

TEST_F(ScriptedPainter, PlaysStrokesToTheSamePixels)
{
    BrushVariant pen = PlainBrush();
    pen.min_radius_fraction = 0.1f;
    pen.radius_animator = pen.opacity_animator = ExpressionSource::Pressure;
    BrushVariant bristles = pen;
    bristles.dab_type = DabType::CamelHair;
    for (const BrushVariant& brush : {pen, bristles}) {
        UndoAll();
        Use(brush);
        StartRecording();
        const std::vector<uint32_t> blank = Pixels(*document);
        Stroke(PenPoints());
        Stroke({At(300, 20, 0.3), At(300.7, 280.2, 0.9)});
        ExpectSamePixelsWhenPlayed(*document, blank);
    }
}

// Nobody has to change the size of an eraser for it to be recorded.
TEST_F(ScriptedPainter, PlaysToolsWithBrushesOfTheirOwnInTheirNewSize)
{
    fill_picture_rect(document, document->Whole(), 0, true, false);
    const auto erased = [this](int h) {
        int rows = 0;
        for (int v = 0; v < document->height; ++v)
            rows += Pixel(h, v) != 0;
        return rows;
    };
    record_script_version();
    record_start_time();
    record_reference_rectangle({0, 0, 100, 200});
    new_tool(ToolKind::Eraser);
    {
        const ToolVariantInUse eraser;
        Stroke({At(40, 50), At(120, 50)});
    }
    const int rows = erased(80);
    ASSERT_GT(rows, 5);
    new_tool(ToolKind::Brush);
    std::unique_ptr<ScriptSession> script = TakeScript();
    UndoAll();
    make_rectangle_selection(document, {0, 0, 200, 400}, SelectionMode::Replace);
    play_script_now(std::move(script), PlaybackMode::Script);
    EXPECT_NEAR(erased(160), 2 * rows, 3);
}

TEST_F(ScriptedPainter, PlaysStrokesOnALayerThatWasMoved)
{
    layer* const target = AddLayer();
    target->origin_h = 37;
    target->origin_v = -12;
    const std::vector<uint32_t> blank = Pixels(*target);
    Stroke(PenPoints());
    ExpectSamePixelsWhenPlayed(*target, blank);
}

// A mask takes the stroke in place of the picture that it belongs to.
TEST_F(ScriptedPainter, PaintsIntoMasksAndChannels)
{
    layer* const target = AddLayer();
    create_layer_mask(*document);
    TNxStringUTF8 name;
    mask_channel* const alpha = new_mask_channel(document, document, name);
    refresh_channels_palette();
    const std::vector<uint32_t> colours = Pixels(*target);
    for (const mask_channel* mask : std::initializer_list<const mask_channel*>{target->layer_mask, alpha}) {
        const auto values = [&] {
            std::vector<uint8_t> all(size_t(document->height) * size_t(document->width));
            for (int v = 0; v < document->height; ++v)
                channel_get_mask_packed(mask, v, 0, document->width, &all[size_t(v) * size_t(document->width)]);
            return all;
        };
        for (int row = 0; row < channel_item_count(document); ++row) {
            if (channel_item* const item = channel_item_at_row(document, row); item->channel == mask) {
                select_channel_item(document, item);
                if (mask == alpha) // that of a layer takes paint also while it is hidden
                    set_channel_item_shown(document, item, true);
            }
        }
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        set_main_and_additional_colors(mask == alpha ? 0xFFFFFF : 0, 0);
        const std::vector<uint8_t> blank = values();
        StartRecording();
        Stroke(PenPoints());
        std::unique_ptr<ScriptSession> script = TakeScript();
        const std::vector<uint8_t> painted = values();
        EXPECT_NE(painted, blank);
        undo_last(false);
        EXPECT_EQ(values(), blank);
        redo_last();
        EXPECT_EQ(values(), painted);
        undo_last(false);
        play_script_now(std::move(script), PlaybackMode::Script);
        EXPECT_EQ(values(), painted);
        EXPECT_EQ(Pixels(*target), colours);
    }
}

// The layer's pixels begin elsewhere than those of its mask.
TEST_F(ScriptedPainter, PaintsTheMaskOfAMovedLayerWithinTheSelection)
{
    layer* const target = AddLayer();
    make_rectangle_selection(document, {60, 100, 140, 200}, SelectionMode::Replace);
    create_layer_mask(*document);
    target->origin_h = 50;
    target->origin_v = 50;
    refresh_channels_palette();
    for (int row = 0; row < channel_item_count(document); ++row)
        if (channel_item* const item = channel_item_at_row(document, row); item->channel == target->layer_mask)
            select_channel_item(document, item);
    const StructuredCloneParams one_cell = {.width = 20, .height = 20, .rank_counts = {1, 1, 1}, .rank_dimensions = 1};
    ASSERT_TRUE(use_nozzle(new_layer(20, 20, 0), one_cell));
    BrushVariant hose = PlainBrush();
    hose.stroke_type = StrokeType::DuridAzar;
    const auto value = [&](int h) {
        uint8_t value = 0;
        channel_get_mask_packed(target->layer_mask, 100, h, 1, &value);
        return value;
    };
    const uint8_t blank = value(400);
    for (const BrushVariant& brush : {PlainBrush(), hose}) {
        Use(brush);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        set_main_and_additional_colors(0, 0);
        Stroke({At(40, 100), At(300, 100)});
        for (int h : {60, 95, 205, 245})
            EXPECT_EQ(value(h), blank) << h;
        for (int h : {105, 195})
            EXPECT_NE(value(h), blank) << h;
        undo_last(false);
        EXPECT_EQ(value(105), blank);
    }
    forget_nozzle();
}

TEST_F(ScriptedPainter, SkipsAStrokeWhoseCloneSourceIsGone)
{
    Stroke({At(50, 50), At(550, 50)});
    std::unique_ptr<ScriptSession> script = TakeScript();
    undo_last(false);
    const std::vector<uint32_t> blank = Pixels(*document);
    current_variant().clone_sample = true;
    clone_points().clone_source = nullptr;
    play_script_now(std::move(script), PlaybackMode::Script);
    EXPECT_EQ(Pixels(*document), blank);
    EXPECT_EQ(document->history.LastUndoEntry(), nullptr);
}

TEST_F(ScriptedPainter, StrokesTheOutlineOfTheSelection)
{
    SelectMiddle();
    const std::vector<uint32_t> blank = Pixels(*document);
    current_variant().damping = 0.75f;

    stroke_selection();
    for (const Point on_edge : {Point{100, 300}, Point{199, 300}, Point{150, 200}, Point{150, 399}})
        EXPECT_EQ(Pixel(on_edge.h, on_edge.v), 0u) << on_edge.h << ' ' << on_edge.v;
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu);
    EXPECT_EQ(current_variant().damping, 0.75f);
    ExpectSamePixelsWhenPlayed(*document, blank);
    EXPECT_EQ(current_variant().damping, 0.75f);

    BrushVariant eraser = PlainBrush();
    eraser.pen_type = PaintMethod::Eraser;
    get_variant_swap().Bind(&eraser);
    stroke_selection();
    get_variant_swap().Unbind();
    EXPECT_EQ(Pixel(300, 100), 0xFFFFFFu) << "with the brush in hand";
}

TEST_F(ScriptedPainter, StrokesASelectionWithAllCopiesOfABrush)
{
    SelectMiddle();
    BrushVariant brush = PlainBrush();
    brush.stroke_type = StrokeType::Multi;
    brush.radius = 3;
    brush.njitter = 12;
    brush.jitter = 8;
    Use(brush);
    const auto crossed_pixels = [this] { // of all lines
        int count = 0;
        for (int v = 50; v < 150; ++v)
            count += Pixel(300, v) != 0xFFFFFF;
        return count;
    };
    random_seed(1);
    stroke_selection();
    EXPECT_GT(crossed_pixels(), 20);
    const std::vector<uint32_t> painted = Pixels(*document);
    std::unique_ptr<ScriptSession> script = TakeScript();
    UndoAll();
    random_seed(1);
    play_script_now(std::move(script), PlaybackMode::Script);
    EXPECT_EQ(Pixels(*document), painted);
}

// Such brushes follow the way from step to step, and would take a short cut from corner to corner.
TEST_F(ScriptedPainter, StrokesTheCornersOfASelectionWithAnyBrush)
{
    SelectMiddle();
    for (const DabType type : {DabType::DigitalOilTool, DabType::BlendFlat, DabType::Airbrush}) {
        BrushVariant brush = PlainBrush();
        brush.dab_type = type;
        brush.feature_size = 2;
        brush.flow = 40;
        brush.spread = 0.2f;
        brush.oil_load = 1;
        Use(brush);
        stroke_selection();
        for (const Point on_edge :
             {Point{105, 205}, Point{100, 250}, Point{195, 205}, Point{105, 395}, Point{160, 200}})
            EXPECT_TRUE(HasPaintNear(on_edge)) << int(type) << ": " << on_edge.h << ' ' << on_edge.v;
        EXPECT_FALSE(HasPaintNear({150, 300})) << int(type);
        undo_last(false);
    }
}

TEST_F(ScriptedPainter, PlaysClicksThatPaintTheRecordedStroke)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    start_stroke_recording();
    Stroke({At(100, 100), At(180, 140)});
    play_stroke_at_click(At(400, 200), true);
    play_stroke_at_click(At(500, 50), false);
    EXPECT_EQ(document->history.undo.size(), 3u);
    ExpectSamePixelsWhenPlayed(*document, blank);
    recorded_stroke() = {};
}

// Whatever the painter has at hand by then, and leaves it to him.
TEST_F(ScriptedPainter, BringsTheRecordedStrokeThatThePainterHadBefore)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    const auto have_stroke = [this](const BrushSavePnt& end) {
        start_stroke_recording();
        Stroke({At(100, 100), end});
        UndoAll();
    };
    BrushVariant bristles = PlainBrush();
    bristles.dab_type = DabType::CamelHair;
    for (const BrushVariant& brush : {PlainBrush(), bristles}) {
        Use(brush);
        have_stroke(At(180, 140));
        StartRecording();
        record_start_random();
        Stroke({At(60, 250), At(200, 250)});
        play_stroke_at_click(At(400, 200), true);
        EXPECT_NE(Pixel(400, 200), 0xFFFFFFu);
        auto_playback(3);
        const std::vector<uint32_t> painted = Pixels(*document);
        const std::string text = text_of(*TakeScript());
        UndoAll();

        have_stroke(At(100, 180));
        toggle_stroke_playback();
        play_stroke_at_click(At(300, 150), true);
        UndoAll();
        ASSERT_EQ(Pixels(*document), blank);
        const BrushSavePnt present = recorded_stroke().list.Points().front();
        play_text(text);
        EXPECT_EQ(Pixels(*document), painted);
        EXPECT_TRUE(recorded_stroke().playback_mode);
        EXPECT_EQ(recorded_stroke().list.Points().front().y, present.y);
        recorded_stroke() = {};
        UndoAll();
    }
}

TEST_F(ScriptedPainter, PaintsTheRecordedStrokeManyTimesAsOneStep)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    start_stroke_recording();
    Stroke({At(100, 100), At(180, 140)});
    undo_last(false);
    ASSERT_TRUE(recorded_stroke().IsReady());

    BrushVariant wide = PlainBrush(); // reaches far beyond the points
    wide.radius = 60;
    Use(wide);
    auto_playback(12);
    const std::vector<uint32_t> painted = Pixels(*document);
    EXPECT_NE(painted, blank);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
    EXPECT_EQ(document->history.LastUndoEntry(), nullptr);
    redo_last();
    EXPECT_EQ(Pixels(*document), painted);
    recorded_stroke() = {};
}

TEST_F(ScriptedPainter, PaintsTheRecordedStrokeManyTimesWithTheBrushInHand)
{
    start_stroke_recording();
    Stroke({At(100, 100), At(180, 140)});
    BrushVariant eraser = PlainEraser();
    eraser.radius = 60;
    const auto painted = [this] { return std::ranges::count(Pixels(*document), 0u); };
    const auto before = painted();
    get_variant_swap().Bind(&eraser);
    auto_playback(40);
    get_variant_swap().Unbind();
    EXPECT_LT(painted(), before);
    recorded_stroke() = {};
}

TEST_F(ScriptedPainter, PlaysWhatTheProgramPaintedByItself)
{
    canvas* const source = new_document(300, 600, L"", 0x2060A0, false);
    clone_points().clone_source = source;
    const std::vector<uint32_t> blank = Pixels(*document);
    AutoPaintingSettings settings;
    settings.passes.resize(2);
    set_auto_painting_settings(settings);
    paint_automatically();
    ExpectSamePixelsWhenPlayed(*document, blank);
    clone_points() = {};
    release_cruiser(source);
}

TEST_F(ScriptedPainter, TellsThePlaybackModeFromAClickInIt)
{
    struct Case {
        const char* arguments;
        uint16_t opcode;
    };
    for (const Case& line : {Case{"", 69}, {"x 12.5 y 40", 71}, {"x 12.5 y 40 centered", 71}}) {
        ScriptTextCursor text(line.arguments);
        StartRecording();
        ASSERT_TRUE(find_script_keyword("stroke_playback")
                        ->proc({.mode = ScriptMode::ParseText, .session = recording.get(), .text = &text}));
        ScriptRecordHeader header;
        EXPECT_EQ(session_get_header(*TakeScript(), header), ScriptRead::Done);
        EXPECT_EQ(header.opcode, line.opcode) << line.arguments;
    }
}

// Lists draw them when they need them, and each wash flows until it is dry.
TEST_F(ScriptedPainter, RecordsNothingOfPreviews)
{
    BrushVariant digital = PlainBrush();
    digital.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    for (const BrushVariant& brush : {far_flowing_wash(PlainBrush()), digital}) {
        SamplePainting preview(brush, 60, 40, 0xFFFFFF, 0xFFFFFF, 0);
        preview.Stroke(sample_stroke(5, 5, 50, 30));
        preview.Pixels();
    }
    ScriptRecordHeader header;
    EXPECT_EQ(session_get_header(*TakeScript(), header), ScriptRead::End);
}

// However fast the script plays: a wash whose hairs take up what they find sees the water where it was.
TEST_F(ScriptedPainter, PlaysAWashStepByStepAsItFlowed)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainWetSubtractive;
    wash.wet = true;
    wash.wetness = 30;
    wash.evaporation_threshold = 0.2f;
    wash.dry_rate = 0.1f;
    wash.diffusion_amount = 0.3f;
    wash.opacity = 0.5f;
    BrushVariant hairs = wash;
    hairs.dab_type = DabType::WaterColorCamelHair;
    hairs.radius = 20;
    hairs.bleed = hairs.resat = 0.5f;
    for (const BrushVariant& brush : {wash, hairs}) {
        UndoAll();
        Use(brush);
        StartRecording();
        for (const float dry_rate : {0.1f, 0.5f}) {
            set_brush_control(144, to_fixed(dry_rate));
            commit_brush_control(144);
            ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
            stroke_begin_at(At(60, 100));
            for (int i = 1; i < 30; ++i) {
                if (i % 7 == 0)
                    stroke_state().last_flow_ticks = 0; // time passes
                stroke_continue_to(At(60 + 6 * i, 100 + i));
            }
            stroke_finish();
            for (int i = 0; i < 5; ++i)
                flow_idle_water_color();
        }
        const auto wet_layer = [&] { return Pixels(static_cast<const layer&>(*document->current_layer)); };
        const std::vector<uint32_t> painted = wet_layer();
        std::unique_ptr<ScriptSession> script = TakeScript();
        UndoAll();
        ASSERT_FALSE(document->current_layer);
        play_script_now(std::move(script), PlaybackMode::Script);
        ASSERT_TRUE(document->current_layer);
        EXPECT_EQ(wet_layer(), painted);
    }
}

// Also where it flowed on to other tiles after the stroke.
TEST_F(ScriptedPainter, UndoTakesPlayedWashesBack)
{
    Use(far_flowing_wash(PlainBrush()));
    ASSERT_TRUE(create_water_color_layer(false));
    const picture& target = static_cast<const picture&>(*document->current_layer);
    const std::vector<uint32_t> blank = Pixels(target);
    StartRecording();
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    Stroke({At(227, 60), At(227, 100), At(227, 200)}); // close to the edge of a tile
    for (int i = 0; i < 20; ++i)
        flow_idle_water_color();
    const std::vector<uint32_t> painted = Pixels(target);
    std::unique_ptr<ScriptSession> script = TakeScript();
    undo_last(false);
    ASSERT_EQ(Pixels(target), blank);
    play_script_now(std::move(script), PlaybackMode::Script);
    EXPECT_EQ(Pixels(target), painted);
    undo_last(false);
    EXPECT_EQ(Pixels(target), blank);
    redo_last();
    EXPECT_EQ(Pixels(target), painted);
}

TEST_F(ScriptedPainter, PlaysPaintThatCreptWhileThePenRested)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    wash.post_diffuse = 3;
    Use(wash);
    std::vector<BrushSavePnt> points;
    for (int i = 0; i < 40; ++i) {
        points.push_back(At(60 + 6 * (i < 20 ? i : std::max(i - 10, 20)), 100));
        points.back().time = i;
    }
    stroke_begin_at(points.front());
    for (size_t i = 1; i < points.size(); ++i) {
        stroke_state().last_flush_ticks = 0; // time passes
        stroke_continue_to(points[i]);
    }
    stroke_finish();
    const auto wet_paint = [&] {
        std::vector<uint32_t> cells(size_t(document->width) * size_t(document->height));
        for (int v = 0; v < document->height; ++v)
            document->digital_wet_plane->pb_get(v, 0, document->width, &cells[size_t(v) * size_t(document->width)]);
        return cells;
    };
    const std::vector<uint32_t> painted = wet_paint();
    std::unique_ptr<ScriptSession> script = TakeScript();
    UndoAll();
    play_script_now(std::move(script), PlaybackMode::Script);
    EXPECT_EQ(wet_paint(), painted);
}

// In the middle of a stroke; without that record, wet paint stays above what is played.
TEST_F(ScriptedPainter, DriesTheWashThatAStrokeMet)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    Use(wash);
    Stroke({At(200, 40), At(200, 160)});
    const std::vector<uint32_t> blank = Pixels(*document);

    Use(PlainBrush());
    set_main_and_additional_colors(0xFFFFFF, 0);
    StartRecording();
    std::vector<BrushSavePnt> points;
    for (int i = 0; i < 60; ++i)
        points.push_back(At(60 + 5 * i, 100));
    Stroke(points);
    const std::vector<uint32_t> painted = Pixels(*document);
    ASSERT_FALSE(has_wet_paint(*document));
    const std::string text = text_of(*TakeScript());
    undo_last(false);
    ASSERT_TRUE(has_wet_paint(*document));

    play_text(text);
    EXPECT_EQ(Pixels(*document), painted);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
    EXPECT_TRUE(has_wet_paint(*document));
}

TEST_F(ScriptedPainter, DriesTheWashThatStrokesAtRandomPlacesMeet)
{
    start_stroke_recording();
    Stroke({At(100, 100), At(130, 110)});
    undo_last(false);
    ASSERT_TRUE(recorded_stroke().IsReady());
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    wash.radius = 60;
    Use(wash);
    Stroke({At(100, 100), At(400, 100)});
    const std::vector<uint32_t> blank = Pixels(*document);

    Use(PlainBrush());
    set_main_and_additional_colors(0xFFFFFF, 0);
    clone_points().clone_source = new_document(30, 40, L"", 0xFFFFFF, false); // as many strokes as cover this
    StartRecording();
    record_start_random();
    auto_playback();
    const std::vector<uint32_t> painted = Pixels(*document);
    EXPECT_NE(painted, blank);
    EXPECT_FALSE(has_wet_paint(*document));
    std::unique_ptr<ScriptSession> script = TakeScript();
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
    ASSERT_TRUE(has_wet_paint(*document));

    play_script_now(std::move(script), PlaybackMode::Script);
    EXPECT_EQ(Pixels(*document), painted);
    clone_points() = {};
    recorded_stroke() = {};
}
