#include "bristlon/engine/engine.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/methods.h"
#include "riplib/picture_database.h"
#include "tavolin/brushes/brush_steps.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/stroke_display.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <algorithm>

using PaintedStroke = Painter;

TEST_F(PaintedStroke, ComesAndGoesWithUndoAndRedo)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    Stroke({At(50, 150), At(550, 150)});
    const std::vector<uint32_t> first = Pixels(*document);
    EXPECT_EQ(Pixel(300, 150), 0u);
    EXPECT_EQ(Pixel(300, 170), 0xFFFFFFu);
    Stroke({At(300, 20), At(300, 280)});
    const std::vector<uint32_t> both = Pixels(*document);

    undo_last(false);
    EXPECT_EQ(Pixels(*document), first);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
    undo_last(false); // nothing left
    redo_last();
    redo_last();
    EXPECT_EQ(Pixels(*document), both);
}

TEST_F(PaintedStroke, GoesIntoTheCurrentLayer)
{
    layer* const target = AddLayer();
    const std::vector<uint32_t> blank = Pixels(*target);
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu);
    EXPECT_EQ(target->pixels->GetPixel(150, 300), 0u); // opaque black
    undo_last(false);
    EXPECT_EQ(Pixels(*target), blank);
}

// Clear pixels hold some colour, too, which nobody sees.
TEST_F(PaintedStroke, TakesNothingFromClearPixelsWhileTransparencyIsKept)
{
    struct Case {
        DabType dab;
        PaintMethod method;
        float resat, bleed;
    };
    for (const Case& wanted :
         {Case{DabType::Circular, PaintMethod::Opacity, 0.4f, 0.5f},
          Case{DabType::CamelHair, PaintMethod::Opacity, 0.4f, 0.5f}, Case{DabType::Circular, PaintMethod::Drop, 1, 0},
          Case{DabType::Circular, PaintMethod::HardDrop, 1, 0}}) {
        constexpr uint32_t red = 0xE02010;
        layer* const target = AddLayer(); // clear, with black in it
        for (int v = 100; v < 200; ++v) {
            std::vector<uint32_t> shape(200, red);
            std::fill_n(shape.begin(), 8, 0xFD000000); // a soft edge ends in colours that are hardly there
            target->pixels->pb_put(v, 200, 200, shape.data());
        }
        BrushVariant brush = PlainBrush();
        brush.dab_type = wanted.dab;
        brush.pen_type = wanted.method;
        brush.resat = wanted.resat;
        brush.bleed = wanted.bleed;
        brush.opacity = wanted.method == PaintMethod::Opacity ? 1 : 0;
        brush.z_drawing_mask = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth;
        brush.z_drawing_type = ImpastoDepthMethod::Pen;
        brush.depth = 1;
        Use(brush);
        set_main_and_additional_colors(red, 0);
        engine_state().preserve_transparency = true;
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        Stroke({At(60, 150), At(120, 150), At(220, 150), At(320, 150)});
        engine_state().preserve_transparency = false;
        uint32_t least_red = 0xFF;
        for (const uint32_t pixel : Pixels(*target))
            least_red = std::min(least_red, pixel >> 24 == 0 ? pixel >> 16 : 0xFF);
        EXPECT_GT(least_red, 0xD8u) << int(wanted.dab) << ", " << int(wanted.method);
        EXPECT_EQ(target->depth_plane->GetPixel(150, 120), 0x8000u) << "relief of " << int(wanted.dab);
    }
}

// Brushes that take up what they meet, each in its own way.
static std::vector<BrushVariant> brushes_that_mix(BrushVariant plain)
{
    plain.resat = 0.4f;
    plain.bleed = 0.5f;
    plain.flow = 100;
    std::vector<BrushVariant> brushes(8, plain);
    brushes[1].behavior_flags |= BehaviorFlags::TwoDimensionalWell;
    brushes[2].stroke_type = StrokeType::Rake;
    brushes[2].njitter = 5;
    brushes[2].contact_angle = 3;
    brushes[3].radius = 0.7f;
    brushes[4].dab_type = DabType::CamelHair;
    brushes[5].dab_type = DabType::Rendered;
    brushes[6].dab_type = DabType::BlendCamelHair;
    brushes[6].oil_load = 0.6f;
    brushes[6].oil_blend = brushes[6].oil_wetness = 0.5f;
    brushes[7] = brushes[6];
    brushes[7].dab_type = DabType::DigitalOilTool;
    return brushes;
}

TEST_F(PaintedStroke, TakesNothingFromANewLayer)
{
    constexpr uint32_t own = 0x8040C0;
    const std::vector<BrushVariant> brushes = brushes_that_mix(PlainBrush());
    for (size_t i = 0; i < brushes.size(); ++i) {
        const layer* const target = AddLayer();
        Use(brushes[i]);
        set_main_and_additional_colors(own, 0);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        Stroke({At(60, 150), At(120, 150), At(220, 150), At(320, 150)});
        double paint = 0, red = 0, green = 0;
        for (const uint32_t pixel : Pixels(*target)) {
            const double share = 1 - (pixel >> 24) / 255.0;
            paint += share;
            red += share * (pixel >> 16 & 0xFF);
            green += share * (pixel >> 8 & 0xFF);
        }
        EXPECT_NEAR(red / paint, own >> 16, 3) << i;
        EXPECT_NEAR(green / paint, own >> 8 & 0xFF, 3) << i;
    }
}

TEST_F(PaintedStroke, TakesNothingFromOutsideTheSelection)
{
    constexpr int16_t edge = 300;
    constexpr uint32_t dark = 0x203040;
    const std::vector<BrushVariant> brushes = brushes_that_mix(PlainBrush());
    for (size_t i = 0; i < brushes.size(); ++i) {
        fill_picture_rect(document, {0, 0, 300, edge}, dark, true, false);
        const std::vector<uint32_t> selected_row(edge, 0xFF000000);
        for (int v = 0; v < document->height; ++v)
            document->pixels->pb_put_alpha(v, 0, edge, selected_row.data());
        document->selection_active = document->path_mode = true;
        Use(brushes[i]);
        set_main_and_additional_colors(dark, 0);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        const auto lightest = [&] {
            int found = 0;
            for (int v = 0; v < 300; ++v)
                for (int h = 0; h < edge; ++h)
                    found = std::max(found, int(Pixel(h, v) & 0xFF));
            return found;
        };
        Stroke({At(200, 100), At(300, 110), At(400, 120)});
        EXPECT_LE(lightest(), 0x48) << i << " on its way out";
        Stroke({At(400, 150), At(300, 160), At(200, 170)});
        EXPECT_LE(lightest(), 0x48) << i << " on its way in";
    }
}

// With the layers below, each as strong as it is.
TEST_F(PaintedStroke, TakesUpTheColourThatIsSeenOnATransparentLayer)
{
    layer* const ground = AddLayer();
    fill_picture_rect(ground, ground->Whole(), 0xFFFFFF, true, false);
    layer* const target = AddLayer();
    target->opacity = 0x8000;
    for (const uint16_t below : {uint16_t(0xFFFF), uint16_t(0x1999)}) {
        ground->opacity = below;
        fill_picture_rect(target, target->Whole(), 0x000000, true, false);
        BrushVariant brush = PlainBrush();
        brush.behavior_flags |= BehaviorFlags::TwoDimensionalWell;
        brush.resat = 0;
        Use(brush);
        engine_state().pick_up_underlying_color = true;
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        Stroke({At(50, 150), At(300, 150)});
        engine_state().pick_up_underlying_color = false;
        EXPECT_NEAR(int(target->pixels->GetPixel(150, 200) & 0xFF), 0x80, 3) << below;
    }
}

// The copies lie side by side, and show together.
TEST_F(PaintedStroke, OfSeveralCopiesIsAllInItsLayer)
{
    layer* const target = AddLayer();
    target->bounds = {};
    BrushVariant brush = PlainBrush();
    brush.stroke_type = StrokeType::Multi;
    brush.njitter = 10;
    brush.jitter = 3;
    Use(brush);
    Stroke({At(200, 150), At(400, 150)});
    const std::vector<uint32_t> pixels = Pixels(*target);
    for (int v = 0; v < target->height; ++v)
        for (int h = 0; h < target->width; ++h)
            if (pixels[size_t(v) * size_t(target->width) + size_t(h)] >> 24 != 0xFF) {
                ASSERT_TRUE(MacPtInRect({int16_t(v), int16_t(h)}, &target->bounds)) << h << ' ' << v;
            }
}

// A painter who draws across the edge of a pattern goes on on the other side as if there was none.
TEST_F(PaintedStroke, IsTheSameBeyondTheEdgeOfAPattern)
{
    document->wrap_on = true;
    for (const DabType type : {DabType::Circular, DabType::BlendCamelHair, DabType::DigitalOilTool}) {
        BrushVariant brush = PlainBrush();
        brush.dab_type = type;
        brush.feature_size = 2;
        brush.resat = 0.5f;
        brush.bleed = 0.3f;
        brush.oil_load = 0.4f;
        brush.oil_wetness = brush.oil_blend = 0.5f;
        brush.z_drawing_mask = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth;
        brush.z_drawing_type = ImpastoDepthMethod::Pen;
        brush.depth = 0.5f;
        brush.plow = 0.5f;
        Use(brush);
        const auto painted_at = [&](int aside) {
            random_seed(1);
            restart_brushes(1);
            EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
            set_pen_type();
            Stroke({At(aside + 100, 100), At(aside + 200, 150), At(aside + 300, 150)});
            std::vector<uint32_t> result = Pixels(*document);
            result.push_back(document->depth_plane->GetPixel(150, 250));
            undo_last(false);
            return result;
        };
        const std::vector<uint32_t> inside = painted_at(0), beyond = painted_at(document->width);
        int different = 0;
        for (size_t i = 0; i < inside.size(); ++i)
            different += std::abs(int(inside[i] & 0xFF) - int(beyond[i] & 0xFF)) > 3;
        EXPECT_EQ(different, 0) << int(type);
    }
}

TEST_F(PaintedStroke, GivesTheMethodsItChoseBackWithUndo)
{
    layer* const target = AddLayer();
    target->auto_method = true;
    BrushVariant marker = PlainBrush();
    marker.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    marker.z_drawing_mask = ImpastoDrawFlags::DrawDepth;
    Use(marker);
    for (int times = 0; times < 2; ++times) {
        Stroke({At(50, 150), At(550, 150)});
        EXPECT_EQ(target->composite_method, 1);
        EXPECT_EQ(target->depth_method, 1);
        undo_last(false);
        EXPECT_EQ(target->composite_method, 0);
        EXPECT_EQ(target->depth_method, 0);
    }
    redo_last();
    EXPECT_EQ(target->composite_method, 1);
}

TEST_F(PaintedStroke, LeavesAnEmptyLayerTheMethodThatThePainterChose)
{
    constexpr int16_t multiply = 11;
    layer* const target = AddLayer();
    target->auto_method = true;
    target->composite_method = multiply;
    BrushVariant marker = PlainBrush();
    marker.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    Use(marker);
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(target->composite_method, multiply);
}

// The engine makes the place for wet paint with the first dab.
TEST_F(PaintedStroke, ShowsWetPaintAtOnceAtAnyZoom)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    wash.post_diffuse = 1;
    Use(wash);
    ShownPixels view(*document);
    view.Show(0x10000);
    stroke_begin_at(At(50, 150));
    stroke_continue_to(At(550, 150));
    stroke_flush_display();
    EXPECT_LT(view.At(300, 150) & 0xFF, 0x80u);
    stroke_finish();
    EXPECT_LT(view.At(300, 150) & 0xFF, 0x80u);

    view.Show(0xC000);
    const auto last_row = view.pixels.begin() + 224 * ShownPixels::width;
    EXPECT_EQ(std::count(last_row, last_row + 450, 0xFFFFFFu), 450);
    const std::vector<uint32_t> whole = view.pixels;
    const Rect part = {145, 100, 152, 333};
    canvas_render_rect(document, &part);
    EXPECT_EQ(view.pixels, whole);
}

TEST_F(PaintedStroke, OfSeveralCopiesShowsHowItsPaintCreeps)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    wash.post_diffuse = 10;
    wash.stroke_type = StrokeType::Multi;
    wash.njitter = 3;
    Use(wash);
    ShownPixels view(*document);
    view.Show(0x10000);
    Stroke({At(150, 150), At(450, 150)});
    const std::vector<uint32_t> shown = view.pixels;
    view.Show(0x10000);
    EXPECT_EQ(view.pixels, shown);
}

TEST_F(PaintedStroke, OnALayerStaysInTheSelection)
{
    constexpr int edge = 300; // the left half is protected
    const std::vector<uint32_t> protected_row(edge, 0xFF000000);
    for (int v = 0; v < document->height; ++v)
        document->pixels->pb_put_alpha(v, 0, edge, protected_row.data());
    document->selection_active = document->path_mode = document->path_mode_alt = true;
    const layer* const target = AddLayer();
    const uint32_t blank = target->pixels->GetPixel(150, 200);
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(target->pixels->GetPixel(150, 200), blank);
    EXPECT_EQ(target->pixels->GetPixel(150, 400), 0u);
}

TEST_F(PaintedStroke, LeavesNoTraceOnALockedLayer)
{
    layer* const target = AddLayer();
    target->flags |= cruiser_flag::locked;
    const std::vector<uint32_t> blank = Pixels(*target);
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(Pixels(*target), blank);
    EXPECT_EQ(document->history.LastUndoEntry(), nullptr);
}

// A shape has no pixels of its own; a brush paints above it, an eraser on its picture.
TEST_F(PaintedStroke, OnAShapeMakesALayerAboveIt)
{
    auto* const outline = new shape;
    put_layer(*outline, top_of(*document));
    document->current_layer = outline;
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    set_pen_type();
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(document->members.prev, static_cast<ListLink*>(document->current_layer));
    EXPECT_EQ(document->members.prev->prev, static_cast<ListLink*>(outline));
    const auto& painted = dynamic_cast<const layer&>(*document->current_layer);
    EXPECT_EQ(painted.pixels->GetPixel(150 - painted.origin_v, 300 - painted.origin_h), 0u);
}

// There is no list of layers.
TEST_F(DocumentOnScreen, AllBrushesPaintInTurnInTheBrushCreator)
{
    const auto creator = new_brush_creator(Area(), false);
    creator->Activate(true);
    BrushVariant water = PlainBrush(), ink = PlainBrush();
    water.pen_type = PaintMethod::GrainWetSubtractive;
    water.wet = true;
    water.wetness = 30;
    water.dry_rate = 0.1f;
    ink.dab_type = DabType::LiquidInkCamelHair;
    ink.liquid_ink_type = LiquidInkType::InkPlusColor;
    ink.volume = ink.min_volume = ink.min_feature_size = 1;
    ink.feature_size = 4;
    ink.bristle_fraction = 0.5f;
    int16_t v = 20;
    for (const BrushVariant& brush : {water, PlainBrush(), water, PlainBrush(), ink}) {
        Use(brush);
        EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Pen)) << v;
        Stroke({At(50, v), At(550, v)});
        v += 50;
    }
    Use(PlainEraser());
    Drag({10, 300}, {290, 300});
    EXPECT_TRUE(list_is_empty(&document->members));
    for (const int16_t painted : {20, 70, 120, 170, 220}) {
        EXPECT_NE(Pixel(200, painted), 0xFFFFFFu) << painted;
        EXPECT_EQ(Pixel(300, painted), 0xFFFFFFu) << painted;
    }
}

TEST_F(PaintedStroke, HasTheSizeOfAStepThatStillWaited)
{
    step_brush_size(20); // half pixels of the radius
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_NE(Pixel(300, 165), 0xFFFFFFu);
}

TEST_F(PaintedStroke, OfAToolLeavesTheColoursAlone)
{
    BrushVariant brush = PlainBrush();
    brush.pen_control_flags |= PenControlFlags::SaveColors;
    brush.foreground_color = 0xFF0000;
    Use(brush);
    set_main_and_additional_colors(0x0000FF, 0xFFFFFF);
    BrushVariant eraser = PlainBrush();
    get_variant_swap().Bind(&eraser);
    {
        const ToolVariantInUse in_use;
        Stroke({At(50, 150), At(550, 150)});
    }
    get_variant_swap().Unbind();
    EXPECT_EQ(current_colors().main.rgb, 0x0000FFu);
}

TEST_F(PaintedStroke, GivesItsLayerTheBoundsBackThatWereThere)
{
    const layer* const clear = AddLayer();
    const Rect before = clear->bounds;
    Stroke({At(50, 150), At(550, 150)});
    const Rect after = clear->bounds;
    undo_last(false);
    EXPECT_EQ(clear->bounds, before); // commands work within them, also when they are played again
    redo_last();
    EXPECT_EQ(clear->bounds, after);
}

TEST_F(PaintedStroke, ThatLeavesEveryPixelAsItWasHasNoStep)
{
    layer* const clear = AddLayer();
    clear->auto_method = true;
    Stroke({At(50, 150), At(550, 150)});
    const std::vector<uint32_t> painted = Pixels(*clear);
    const size_t steps = document->history.undo.size();
    Use(PlainEraser());
    Stroke({At(50, 40), At(550, 40)});
    EXPECT_EQ(document->history.undo.size(), steps);
    EXPECT_EQ(Pixels(*clear), painted);
    Stroke({At(50, 150), At(300, 150)});
    EXPECT_EQ(document->history.undo.size(), steps + 1);
}

// Where a recording plays, there may be other paint, or none.
TEST_F(PaintedStroke, HasTheStepsWhenPlayedThatItHadWhenRecorded)
{
    session_init();
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    BrushVariant eraser = PlainEraser();
    Use(PlainBrush());
    Stroke({At(50, 150), At(550, 150)});
    Use(eraser);
    Stroke({At(50, 40), At(550, 40)});
    EXPECT_EQ(document->history.undo.size(), 1u) << "nothing to erase there";
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(document->history.undo.size(), 2u);
    undo_last(false);
    recorded->live = false;
    session_finish(*recorded);
    undo_last(false);
    ASSERT_TRUE(document->history.undo.empty());
    for (const bool blank : {false, true}) {
        Use(blank ? eraser : PlainBrush()); // the script tells no brush
        play_script_now(session_reopen(*recorded), PlaybackMode::Script);
        EXPECT_EQ(document->history.undo.size(), blank ? 1u : 2u);
        while (!document->history.undo.empty())
            undo_last(false);
    }
}

// Files of other programs have another number for it.
TEST_F(PaintedStroke, OnANormalLayerNeedsNoOtherMethod)
{
    layer* const painted = AddLayer();
    painted->auto_method = false;
    for (const auto& [method, warns] : {std::pair{0, false}, {8, false}, {1, true}}) {
        painted->composite_method = int16_t(method);
        check_paint_target();
        EXPECT_EQ(composite_warning(), warns) << method;
    }
}
