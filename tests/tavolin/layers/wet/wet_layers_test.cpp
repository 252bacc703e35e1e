#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/effects/fade.h"
#include "tavolin/effects/tonal/negative.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/packed_density.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/layers/wet/water_color_draft.h"
#include "tavolin/layers/wet/water_color_flow.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/painting/digital_wet_commands.h"
#include "tavolin/painting/ink_eraser.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"
#include "tests/tavolin/painting/washes.h"

#include "bristlon/store/methods.h"
#include "platform/renderer/impasto.h"
#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"

#include <bit>
#include <numbers>
#include <sstream>

namespace
{

class WetLayers : public Painter
{
protected:
    static BrushVariant WaterColorBrush()
    {
        BrushVariant brush = PlainBrush();
        brush.pen_type = PaintMethod::GrainWetSubtractive;
        brush.wet = true;
        brush.wetness = 30;
        brush.evaporation_threshold = 0.2f;
        brush.dry_rate = 0.1f;
        brush.diffusion_amount = 0.3f;
        brush.opacity = 0.5f;
        return brush;
    }

    static BrushVariant EvenWash()
    {
        BrushVariant brush = WaterColorBrush();
        brush.dab_type = DabType::WaterColorCamelHair;
        brush.use_feature_map = true;
        brush.min_feature_map = brush.max_feature_map = 2;
        brush.radius = 15;
        brush.wetness = 200;
        brush.opacity = 0.1f;
        brush.dry_rate = 0.01f;
        brush.evaporation_threshold = 1;
        brush.diffusion_amount = 0.6f;
        return brush;
    }

    static BrushVariant InkBrush()
    {
        BrushVariant brush = PlainBrush();
        brush.dab_type = DabType::LiquidInkAirbrush;
        brush.liquid_ink_type = LiquidInkType::InkPlusColor;
        return brush;
    }

    static BrushVariant InkPen()
    {
        BrushVariant pen = InkBrush();
        pen.dab_type = DabType::LiquidInkCamelHair;
        pen.volume = pen.min_volume = pen.min_feature_size = 1;
        pen.feature_size = 4;
        pen.bristle_fraction = 0.5f;
        return pen;
    }

    water_color_layer* WaterColor() const { return as_water_color(document->current_layer); }
    liquid_ink_layer* Ink() const { return dynamic_cast<liquid_ink_layer*>(document->current_layer); }

    void PaintInWater()
    {
        Use(WaterColorBrush());
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
        stroke_begin_at(At(100, 100));
        stroke_state().last_flow_ticks = UINT32_MAX - 1; // on slow computers it would flow meanwhile
        stroke_continue_to(At(140, 110));
        stroke_continue_to(At(200, 120));
        stroke_finish();
    }

    static std::vector<uint32_t> Words(const layer& source, const picture_database& database)
    {
        return Words(source, database, source.bounds);
    }
    static std::vector<uint32_t> Words(const layer& source, const picture_database& database, const Rect& bounds)
    {
        std::vector<uint32_t> words;
        for (int v = bounds.top; v < bounds.bottom; ++v) {
            std::vector<uint32_t> row(size_t(bounds.right - bounds.left));
            database->pb_get_extended(v - source.origin_v, bounds.left - source.origin_h, int(row.size()), row.data());
            words.insert(words.end(), row.begin(), row.end());
        }
        return words;
    }

    static int64_t AllPigment(const water_color_layer& source, uint32_t PackedDensity::*channel)
    {
        int64_t sum = 0;
        for (const picture_database* plane : {&source.Deposit(), &source.Pigment()})
            for (const uint32_t word : Words(source, *plane))
                sum += PackedDensity(word).*channel;
        return sum;
    }
    static int64_t RedPigment(const water_color_layer& source) { return AllPigment(source, &PackedDensity::red); }

    Owned<canvas> SaveAndOpen() const
    {
        std::stringstream stream;
        EXPECT_EQ(write_riff_document(stream, *document, {}), SaveResult::Saved);
        return Owned<canvas>(read_riff_document(stream, L"", {}));
    }
};

} // namespace

TEST_F(WetLayers, WaterColorMakesItsLayerFlowsAndDriesWithoutLosingPigment)
{
    PaintInWater();
    water_color_layer* const painted = WaterColor();
    ASSERT_TRUE(painted);
    EXPECT_FALSE(painted->wet.is_dry);
    EXPECT_EQ(painted->composite_method, 1);
    const int64_t pigment = RedPigment(*painted);
    EXPECT_GT(pigment, 1000);

    painted->bounds = document->bounds;
    Rect changed;
    int steps = 0;
    while (painted->DiffuseStep(changed) && ++steps < 1000) {
    }
    EXPECT_GT(steps, 3);
    EXPECT_LT(steps, 1000);
    EXPECT_TRUE(painted->wet.is_dry);
    EXPECT_EQ(RedPigment(*painted), pigment);
    for (const uint32_t word : Words(*painted, painted->Pigment()))
        ASSERT_EQ(word, 0u);
    EXPECT_FALSE(painted->DiffuseStep(changed));
}

// Their paint brings back what only its pixels lost.
TEST_F(WetLayers, AreClearedAlsoWhileTransparencyIsPreserved)
{
    const ShownPixels view(*document);
    PaintInWater();
    ASSERT_GT(RedPigment(*WaterColor()), 0);
    make_rectangle_selection(document, document->bounds, SelectionMode::Replace);
    set_preserve_transparency(true);
    clear_selection_contents();
    set_preserve_transparency(false);
    EXPECT_EQ(RedPigment(*WaterColor()), 0);
}

TEST_F(WetLayers, KeepTheHueOfPaleWashesWhereverTheyFlow)
{
    set_main_and_additional_colors(0xC0D8F0, 0xFFFFFF); // densities of 42, 25 and 9
    BrushVariant brush = WaterColorBrush();
    brush.dab_type = DabType::WaterColorCamelHair;
    brush.radius = 15;
    brush.feature_size = 2;
    brush.opacity = 0.3f;
    brush.wetness = 500;
    brush.pickup = 0.05f;
    Use(brush);
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    Stroke({At(100, 100), At(140, 110), At(200, 120)});
    water_color_layer* const painted = WaterColor();
    ASSERT_TRUE(painted);
    painted->bounds = document->bounds;
    Rect changed;
    while (painted->DiffuseStep(changed)) {
    }
    const auto hue_in = [&](const Rect& part) {
        painted->bounds = part;
        const double red = double(RedPigment(*painted));
        return std::pair(double(AllPigment(*painted, &PackedDensity::green)) / red,
                         double(AllPigment(*painted, &PackedDensity::blue)) / red);
    };
    for (const Rect& part : {Rect{70, 130, 98, 170}, Rect{98, 130, 122, 170}}) { // its edge, its middle
        const auto [green, blue] = hue_in(part);
        EXPECT_NEAR(green, 25 / 42.0, 0.06);
        EXPECT_NEAR(blue, 9 / 42.0, 0.06);
    }
}

TEST_F(WetLayers, FadeTakesPigmentOutOfTheWaterToo)
{
    PaintInWater();
    water_color_layer* const painted = WaterColor();
    ASSERT_TRUE(painted);
    const int64_t pigment = RedPigment(*painted);
    fade_last_change(50);
    EXPECT_NEAR(double(RedPigment(*painted)), double(pigment) / 2, double(pigment) / 10);
    fade_last_change(100);
    for (const picture_database* plane : {&painted->Water(), &painted->Deposit(), &painted->Pigment()})
        for (const uint32_t word : Words(*painted, *plane))
            ASSERT_EQ(word, 0u);
}

TEST_F(WetLayers, FadedInkKeepsItsColour)
{
    constexpr uint32_t red = 0xE03020;
    Use(InkPen());
    set_main_and_additional_colors(red, 0xFFFFFF);
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    set_pen_type();
    Stroke({At(100, 100), At(140, 110), At(200, 120)});
    const liquid_ink_layer* const painted = Ink();
    ASSERT_TRUE(painted);
    const auto seen = [&] { return std::ranges::count(Pixels(*painted), red); };
    const auto before = seen();
    ASSERT_GT(before, 100);
    fade_last_change(30);
    EXPECT_GT(seen(), before / 2);
    fade_last_change(100);
    EXPECT_EQ(seen(), 0);
}

TEST_F(WetLayers, UndoTakesAStrokeBackWithItsWater)
{
    PaintInWater();
    water_color_layer* const painted = WaterColor();
    ASSERT_TRUE(painted);
    for (int step = 0; step < 5; ++step)
        flow_idle_water_color();
    painted->bounds = document->bounds;
    const std::vector<uint32_t> look = Words(*painted, painted->pixels);
    const std::vector<uint32_t> water = Words(*painted, painted->Water());
    const bool was_dry = painted->wet.is_dry;

    undo_last(false);
    painted->bounds = document->bounds;
    for (const picture_database* plane : {&painted->Water(), &painted->Deposit(), &painted->Pigment()})
        for (const uint32_t word : Words(*painted, *plane))
            ASSERT_EQ(word, 0u);
    for (const uint32_t pixel : Words(*painted, painted->pixels))
        ASSERT_EQ(pixel, 0xFFFFFFFFu);
    EXPECT_TRUE(painted->wet.is_dry);

    redo_last();
    painted->bounds = document->bounds;
    EXPECT_EQ(Words(*painted, painted->pixels), look);
    EXPECT_EQ(Words(*painted, painted->Water()), water);
    EXPECT_EQ(painted->wet.is_dry, was_dry);
}

// Within a tile that the second stroke did not touch, too.
TEST_F(WetLayers, RedoBringsBackWhatTheyWereBeforeTheyFlowedOn)
{
    Use(far_flowing_wash(WaterColorBrush()));
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    Stroke({At(100, 100), At(400, 110)});
    Stroke({At(60, 110), At(90, 110)});
    const water_color_layer& painted = *WaterColor();
    const auto state = [&] {
        std::vector<std::vector<uint32_t>> planes;
        for (const picture_database* plane :
             {&painted.pixels, &painted.Water(), &painted.Deposit(), &painted.Pigment()})
            planes.push_back(Words(painted, *plane, document->bounds));
        return planes;
    };
    const auto before = state();
    undo_last(false);
    for (int step = 0; step < 50; ++step)
        flow_idle_water_color();
    const auto flowed = state();
    redo_last();
    EXPECT_TRUE(state() == before);
    undo_last(false);
    EXPECT_TRUE(state() == flowed);
}

TEST_F(WetLayers, StayAsTheyAreUntilAStepOfTheFlowIsComplete)
{
    PaintInWater();
    water_color_layer& painted = *WaterColor();
    painted.bounds = document->bounds;
    const std::vector<uint32_t> water = Words(painted, painted.Water()), look = Words(painted, painted.pixels);
    const int64_t pigment = RedPigment(painted);

    const std::unique_ptr<WaterColorDraft> step = WaterColorDraft::Of(painted);
    ASSERT_TRUE(step);
    while (step->DoPart()) {
    }
    EXPECT_EQ(Words(painted, painted.Water()), water);
    EXPECT_EQ(Words(painted, painted.pixels), look);
    ASSERT_TRUE(step->IsFor(painted));
    Rect changed;
    EXPECT_TRUE(step->Lay(changed));
    EXPECT_NE(Words(painted, painted.Water()), water);
    EXPECT_EQ(RedPigment(painted), pigment);

    const std::unique_ptr<WaterColorDraft> late = WaterColorDraft::Of(painted);
    ASSERT_TRUE(late);
    EXPECT_TRUE(late->DoPart());
    Stroke({At(100, 300), At(140, 310)});
    EXPECT_FALSE(late->IsFor(painted));

    const std::unique_ptr<WaterColorDraft> on_other_grain = WaterColorDraft::Of(painted);
    ASSERT_TRUE(on_other_grain);
    set_paper_contrast(0x20000);
    EXPECT_FALSE(on_other_grain->IsFor(painted));
    set_paper_contrast(0x10000);
    EXPECT_TRUE(on_other_grain->IsFor(painted));

    undo_last(false);
    undo_last(false);
    EXPECT_EQ(RedPigment(painted), 0);
    EXPECT_TRUE(painted.wet.is_dry);
}

TEST_F(WetLayers, ReachAsFarAsTheirPaintFlows)
{
    BrushVariant runny = WaterColorBrush();
    runny.wetness = 500;
    runny.evaporation_threshold = 0.01f;
    runny.diffusion_amount = 1;
    Use(runny);
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    Stroke({At(300, 150), At(310, 150)});
    water_color_layer& painted = *WaterColor();
    dry_water_color_layer();
    layer_content_bounds(&painted, false);
    wet_entire_water_color_layer();
    for (int step = 0; step < 60 && flow_idle_water_color() != IdleFlow::Ended; ++step)
        continue;
    const Rect reached = painted.bounds;
    layer_content_bounds(&painted, false);
    ASSERT_FALSE(is_empty_rect(painted.bounds));
    EXPECT_EQ(united_rects(reached, painted.bounds), reached);
}

TEST_F(WetLayers, StayWhereTheBrushWasIfItLaysEvenWashesAndThePaperDrawsNone)
{
    const auto spread = [this](bool even, float capillary) {
        BrushVariant brush = WaterColorBrush();
        brush.use_feature_map = even;
        brush.capillary_factor = capillary;
        document->current_layer = nullptr;
        Use(brush);
        EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
        Stroke({At(100, 100), At(140, 100), At(200, 100)});
        water_color_layer& painted = *WaterColor();
        layer_content_bounds(&painted, false);
        const int painted_to = painted.bounds.bottom;
        painted.bounds = document->bounds;
        for (Rect changed; painted.DiffuseStep(changed);)
            painted.RenderStep(false);
        layer_content_bounds(&painted, false);
        return painted.bounds.bottom - painted_to;
    };
    EXPECT_EQ(spread(true, 0), 0);
    EXPECT_GT(spread(true, 0.001f), 1);
    EXPECT_GT(spread(false, 0), 1);
}

TEST_F(WetLayers, DryWithASoftEdgeThatIsALittleDarkerAndWithoutSpecks)
{
    Use(EvenWash());
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    Stroke({At(60, 100), At(150, 107), At(260, 115)});
    water_color_layer& painted = *WaterColor();
    for (Rect changed; painted.DiffuseStep(changed);)
        continue;
    uint32_t edge = 0, rim = 0, inside = 0, darkest = 0, columns = 0;
    for (int16_t h = 100; h < 220; ++h, ++columns) {
        painted.bounds = {60, h, 160, int16_t(h + 1)};
        const std::vector<uint32_t> column = Words(painted, painted.Deposit());
        const auto first = std::ranges::find_if(column, [](uint32_t word) { return word != 0; });
        ASSERT_GT(column.end() - first, 15);
        edge += PackedDensity(*first).red;
        rim += PackedDensity(first[2]).red;
        inside += PackedDensity(first[12]).red;
        darkest = std::max(darkest, PackedDensity(first[12]).red);
    }
    EXPECT_LT(edge, inside * 0.7);
    EXPECT_GT(rim, inside * 1.04);
    EXPECT_LT(rim, inside * 2);
    EXPECT_LT(darkest * columns, inside * 1.5);
}

TEST_F(WetLayers, StayEvenHoweverFastTheirWaterFlows)
{
    // Their water stays in the stroke, or may leave it.
    for (const auto& [capillary, unevenness] : {std::pair(0.0f, 0.035), {0.001f, 0.1}}) {
        document->current_layer = nullptr;
        BrushVariant wash = EvenWash();
        wash.diffusion_amount = 1;
        wash.diffuse_accurate = true;
        wash.capillary_factor = capillary;
        Use(wash);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
        Stroke({At(60, 100), At(150, 100), At(260, 100)});
        water_color_layer& painted = *WaterColor();
        for (Rect changed; painted.DiffuseStep(changed);)
            continue;
        painted.bounds = {95, 80, 105, 240};
        const std::vector<uint32_t> words = Words(painted, painted.Deposit());
        double sum = 0, differences = 0; // of neighbors
        for (size_t i = 1; i < words.size(); ++i) {
            const uint32_t red = PackedDensity(words[i]).red, before = PackedDensity(words[i - 1]).red;
            sum += red;
            differences += std::abs(int(red) - int(before));
        }
        EXPECT_LT(differences, unevenness * sum) << capillary;
    }
}

TEST_F(WetLayers, TakeThinPaintAlsoWhereItsStrokeBeganOutsideTheSelection)
{
    BrushVariant wash = EvenWash();
    wash.resat = 0.1f;
    Use(wash);
    int64_t pigment[2];
    for (int64_t& found : pigment) {
        document->current_layer = nullptr;
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
        Stroke({At(60, 100), At(150, 100), At(260, 100)});
        found = 0;
        for (const uint32_t word : Words(*WaterColor(), WaterColor()->Pigment(), {80, 120, 120, 240}))
            found += PackedDensity(word).red;
        make_rectangle_selection(document, {0, 100, 300, 300}, SelectionMode::Replace);
    }
    EXPECT_NEAR(double(pigment[1]), double(pigment[0]), 0.1 * double(pigment[0]));
}

TEST_F(WetLayers, TakeLittleMoreWhereAWashIsStillWet)
{
    Use(EvenWash());
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    const auto pigment = [this](int16_t left) {
        water_color_layer& painted = *WaterColor();
        painted.bounds = {90, left, 110, int16_t(left + 60)};
        return RedPigment(painted);
    };
    Stroke({At(60, 100), At(150, 100), At(360, 100)});
    const int64_t once = pigment(260);
    Stroke({At(240, 100), At(300, 100), At(360, 100)});
    EXPECT_GT(pigment(260), once * 1.1);
    EXPECT_LT(pigment(260), once * 1.6);
    dry_water_color_layer();
    const int64_t dried = pigment(260);
    Stroke({At(240, 100), At(300, 100), At(360, 100)});
    EXPECT_GT(pigment(260), dried + once * 0.9);
}

TEST_F(WetLayers, ComeBackFromFilesAsTheyWere)
{
    PaintInWater();
    ASSERT_TRUE(WaterColor());
    ASSERT_TRUE(set_current_layer(document, nullptr));
    Use(InkBrush());
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    Stroke({At(300, 100), At(340, 110)});
    ASSERT_TRUE(Ink());
    Ink()->surface.threshold = 0.25f;
    Ink()->surface.relief = 1.5f;

    const Owned<canvas> opened = SaveAndOpen();
    ASSERT_TRUE(opened);
    const auto& water = *as_water_color(static_cast<cruiser*>(document->members.next));
    const auto* const opened_water = as_water_color(static_cast<cruiser*>(opened->members.next));
    ASSERT_TRUE(opened_water);
    for (const auto plane : {&layer::pixels, &layer::wet_plane, &layer::depth_plane, &layer::digital_wet_plane})
        EXPECT_EQ(Words(*opened_water, opened_water->*plane), Words(water, water.*plane, opened_water->bounds));
    EXPECT_EQ(opened_water->wet.is_dry, water.wet.is_dry);

    const auto* const opened_ink = dynamic_cast<liquid_ink_layer*>(static_cast<cruiser*>(opened->members.prev));
    ASSERT_TRUE(opened_ink);
    EXPECT_EQ(Words(*opened_ink, opened_ink->Ink()), Words(*Ink(), Ink()->Ink(), opened_ink->bounds));
    EXPECT_EQ(Words(*opened_ink, opened_ink->InkColour()), Words(*Ink(), Ink()->InkColour(), opened_ink->bounds));
    EXPECT_EQ(opened_ink->surface.threshold, 0.25f);
    EXPECT_EQ(opened_ink->surface.relief, 1.5f);
    EXPECT_EQ(opened_ink->reserve.twelve_bits[1], 2867);
}

TEST_F(WetLayers, LiftingTheCanvasIsOneStepThatUndoTakesBackWhole)
{
    ASSERT_TRUE(create_water_color_layer(false));
    const size_t steps = document->history.undo.size();
    lift_canvas_to_water_color_layer();
    EXPECT_EQ(document->history.undo.size(), steps) << "a blank canvas";
    const std::vector<uint32_t> red(600, 0x00FF0000);
    document->pixels->pb_put(20, 0, 600, red.data());
    lift_canvas_to_water_color_layer();
    EXPECT_EQ(Pixel(5, 20), 0x00FFFFFFu);
    const water_color_layer& lifted = *WaterColor();
    uint32_t pixel = lifted.pixels->GetPixel(20 - lifted.origin_v, 5 - lifted.origin_h);
    EXPECT_EQ(pixel, 0x00FF0000u);

    undo_last(false);
    EXPECT_EQ(Pixel(5, 20), 0x00FF0000u);
    pixel = lifted.pixels->GetPixel(20 - lifted.origin_v, 5 - lifted.origin_h);
    EXPECT_EQ(pixel, 0xFFFFFFFFu);
}

TEST_F(WetLayers, KeepTheirColoursWhenTheDocumentIsConverted)
{
    const auto exchanged = std::make_shared<CMProfile>();
    ASSERT_TRUE(exchanged->OpenFromMemory(exchanged_profile())); // red and blue
    const auto sum_of = [this](int shift) {
        int64_t sum = 0;
        for (const uint32_t pixel : Pixels(*static_cast<layer*>(document->current_layer)))
            if (pixel >> 24 != 0xFF)
                sum += 255 - (pixel >> shift & 0xFF);
        return sum;
    };
    for (const BrushVariant& brush : {WaterColorBrush(), InkPen()}) {
        Use(brush);
        set_main_and_additional_colors(0xE03020, 0xFFFFFF);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
        set_pen_type();
        Stroke({At(100, 100), At(140, 110), At(200, 120)});
        const int64_t red = sum_of(16), blue = sum_of(0);
        ASSERT_LT(red * 2, blue);
        ASSERT_TRUE(convert_picture_to_profile(*document, exchanged));
        const auto expect_exchanged = [&] {
            EXPECT_NEAR(double(sum_of(0)), double(red), double(blue) / 10);
            EXPECT_NEAR(double(sum_of(16)), double(blue), double(blue) / 10);
        };
        expect_exchanged();
        if (water_color_layer* const water = WaterColor())
            water->RenderDensity(nullptr, false);
        else
            Ink()->RenderRect(nullptr);
        expect_exchanged();
        undo_last(false);
        EXPECT_EQ(sum_of(16), red);
        EXPECT_EQ(sum_of(0), blue);
        set_current_layer(document, nullptr);
    }
}

TEST_F(WetLayers, LiftingTheCanvasTakesDigitalPaintAlong)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    Use(wash);
    const ShownPixels view(*document); // commands need one
    Stroke({At(-20, 150), At(620, 150)});
    ASSERT_TRUE(has_wet_paint(*document));
    lift_canvas_to_water_color_layer();
    const water_color_layer* const lifted = WaterColor();
    ASSERT_TRUE(lifted);
    EXPECT_FALSE(has_wet_paint(*document));
    EXPECT_NE(lifted->pixels->GetPixel(150 - lifted->origin_v, 300 - lifted->origin_h) & 0xFFFFFF, 0xFFFFFFu);
    undo_last(false);
    EXPECT_TRUE(has_wet_paint(*document));
}

TEST_F(WetLayers, WettingAndDryingAMovedLayerReachesAllOfIt)
{
    PaintInWater();
    water_color_layer& moved = *WaterColor();
    const int64_t pigment = RedPigment(moved);
    wet_entire_water_color_layer();
    EXPECT_EQ(RedPigment(moved), pigment) << "of a stroke that was still wet";
    dry_water_color_layer();
    moved.origin_h = int16_t(moved.origin_h + 70);
    moved.bounds.left = int16_t(moved.bounds.left + 70);
    moved.bounds.right = int16_t(moved.bounds.right + 70);

    wet_entire_water_color_layer();
    EXPECT_FALSE(moved.wet.is_dry);
    for (const uint32_t word : Words(moved, moved.Deposit()))
        ASSERT_EQ(word, 0u);
    dry_water_color_layer();
    EXPECT_TRUE(moved.wet.is_dry);
    EXPECT_EQ(RedPigment(moved), pigment);
    const size_t steps = document->history.undo.size();
    dry_water_color_layer();
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(WetLayers, InkIsSeenWhereItRisesAboveTheThreshold)
{
    ASSERT_TRUE(new_liquid_ink_layer(false));
    liquid_ink_layer& ink = *Ink();
    const Rect area = {0, 0, 10, 10};
    ink.RenderRect(&area);
    EXPECT_EQ(ink.pixels->GetPixel(5, 5) >> 24, 0xFFu);

    // The level runs through the middle of the cells between columns 4 and 5.
    for (int v = 0; v < 12; ++v) {
        std::vector<uint32_t> heights(12, std::bit_cast<uint32_t>(-0.25f)), colour(12, 0x00336699);
        std::fill(heights.begin() + 5, heights.end(), std::bit_cast<uint32_t>(0.25f));
        ink.Ink()->pb_put(v, 0, 12, heights.data());
        ink.InkColour()->pb_put(v, 0, 12, colour.data());
    }
    ink.RenderRect(&area);
    EXPECT_EQ(ink.pixels->GetPixel(5, 3) >> 24, 0xFFu);
    EXPECT_EQ(ink.pixels->GetPixel(5, 4), 0x80336699u);
    EXPECT_EQ(ink.pixels->GetPixel(5, 5), 0x00336699u);

    // Its edge lies where nothing has a colour yet, as that of a selection does.
    const std::vector<uint32_t> none(5, 0xFF000000);
    for (int v = 0; v < 12; ++v)
        ink.InkColour()->pb_put(v, 0, 5, none.data());
    ink.RenderRect(&area);
    EXPECT_EQ(ink.pixels->GetPixel(5, 4), 0x80336699u);
}

TEST_F(WetLayers, InkThatUndoBringsBackLiesInThePresentLight)
{
    ASSERT_TRUE(new_liquid_ink_layer(false));
    set_ink_surface(*document, *Ink(), {0, 5});
    Use(InkPen());
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    Stroke({At(50, 50), At(300, 100)});
    Stroke({At(50, 100), At(300, 50)});
    CEmap& map = impasto_map_of(*document);
    map.lights[0].red = 0;
    map.compute_map();
    render_document_liquid_ink_layers();
    undo_last(false);
    const std::vector<uint32_t> shown = Pixels(*Ink());
    Ink()->RenderRect(nullptr);
    EXPECT_EQ(shown, Pixels(*Ink()));
}

TEST_F(WetLayers, InkLiesInTheLightOfItsOwnDocument)
{
    ASSERT_TRUE(new_liquid_ink_layer(false));
    set_ink_surface(*document, *Ink(), {0, 5});
    Use(InkPen());
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Script));
    Stroke({At(50, 50), At(300, 100)});
    Ink()->RenderRect(nullptr);
    const std::vector<uint32_t> shown = Pixels(*Ink());

    const Owned<canvas> in_front(new_document(100, 100, L"", 0xFFFFFF, false));
    set_current_document(in_front.get());
    CEmap& map = impasto_map_of(*in_front);
    map.lights[0].red = 0;
    map.compute_map();
    Ink()->RenderRect(nullptr);
    set_current_document(document);
    EXPECT_EQ(shown, Pixels(*Ink()));
}

TEST_F(WetLayers, LookTheSameAfterAnEraserMadeOfAWashIsUndone)
{
    PaintInWater();
    const int64_t pigment = RedPigment(*WaterColor());
    const auto row_as_seen = [&] {
        std::vector<uint32_t> row(size_t(document->width));
        composite_row(document, 105, 0, document->width, row.data());
        return row;
    };
    const std::vector<uint32_t> before = row_as_seen();
    BrushVariant eraser = PlainBrush();
    eraser.dab_type = DabType::Eraser;
    eraser.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    eraser.post_diffuse = 12;
    Use(eraser);
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    set_pen_type();
    Stroke({At(100, 100), At(140, 110)});
    EXPECT_LT(RedPigment(*WaterColor()), pigment);
    undo_last(false);
    EXPECT_EQ(RedPigment(*WaterColor()), pigment);
    EXPECT_EQ(row_as_seen(), before);
}

TEST_F(WetLayers, AreErasedAlikeWhateverWashWasUsedBefore)
{
    const auto paint = [](DabType dab, PaintMethod method, float opacity, int post_diffuse, double y) {
        BrushVariant brush = PlainBrush();
        brush.dab_type = dab;
        brush.pen_type = method;
        brush.opacity = opacity;
        brush.post_diffuse = decltype(brush.post_diffuse)(post_diffuse);
        Use(brush);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        Stroke({At(60, y), At(140, y)});
    };
    paint(DabType::Circular, PaintMethod::GrainDigitalWetSubtractive, 0.5f, 0, 50);
    std::vector<uint32_t> erased[2];
    for (const int creeps : {0, 1}) {
        paint(DabType::Circular, PaintMethod::GrainDigitalWetSubtractive, 0.5f, creeps, 150);
        paint(DabType::Eraser, PaintMethod::Eraser, 0.3f, 0, 50);
        erased[creeps].resize(size_t(document->width));
        document->digital_wet_plane->pb_get(50, 0, document->width, erased[creeps].data());
        undo_last(false);
        undo_last(false);
    }
    EXPECT_GT(std::ranges::count_if(erased[0], [](uint32_t cell) { return cell != 0; }), 50);
    EXPECT_EQ(erased[0], erased[1]);
}

TEST_F(WetLayers, AreErasedByTheEraser)
{
    BrushVariant eraser = PlainEraser();
    eraser.radius = 30;
    eraser.volume = eraser.min_volume = eraser.min_feature_size = 1;
    eraser.feature_size = 4;
    eraser.bristle_fraction = 0.5f;
    const auto erase = [&] {
        VariantSwap& tool = get_variant_swap();
        tool.Bind(&eraser);
        begin_ink_eraser();
        tool.SwapIn();
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        Stroke({At(100, 100), At(140, 110), At(200, 120)});
        tool.SwapOut();
        end_ink_eraser();
        tool.Unbind();
        EXPECT_EQ(eraser.dab_type, DabType::Eraser);
    };

    PaintInWater();
    const int64_t pigment = RedPigment(*WaterColor());
    erase();
    EXPECT_LT(RedPigment(*WaterColor()), pigment / 100);
    undo_last(false);
    EXPECT_EQ(RedPigment(*WaterColor()), pigment);

    ASSERT_TRUE(set_current_layer(document, nullptr));
    Use(InkPen());
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    set_pen_type();
    Stroke({At(100, 100), At(140, 110), At(200, 120)});
    const auto seen = [&] {
        return std::ranges::count_if(Pixels(*Ink()), [](uint32_t pixel) { return pixel >> 24 == 0; });
    };
    const std::vector<uint32_t> ink = Pixels(*Ink());
    EXPECT_GT(seen(), 1000);
    erase();
    EXPECT_LT(seen(), 100);
    undo_last(false);
    EXPECT_EQ(Pixels(*Ink()), ink);
}

TEST_F(WetLayers, AreErasedAsWideAsThePaintersEraserIs)
{
    const std::vector<BrushSavePnt> way = {At(80, 100), At(140, 100), At(220, 100)};
    BrushVariant pen = InkPen();
    pen.radius = 60;
    Use(pen);
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    set_pen_type();
    Stroke(way);
    const auto seen = [&] {
        return std::ranges::count_if(Pixels(*Ink()), [](uint32_t pixel) { return pixel >> 24 == 0; });
    };
    const auto before = seen();
    ASSERT_GT(before, 5000);

    BrushVariant eraser = PlainEraser();
    eraser.radius = 10;
    eraser.volume = eraser.min_volume = eraser.min_feature_size = 1;
    Use(eraser);
    begin_ink_eraser();
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    set_pen_type();
    Stroke(way);
    end_ink_eraser();
    EXPECT_LT(seen(), before * 0.95);
    EXPECT_GT(seen(), before * 0.5);
}

TEST(WaterColorFlow, SharesTheWindBetweenTwoNeighbours)
{
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    BrushVariant brush;
    const struct {
        float angle;
        int first;
        float weight;
    } cases[] = {{0, 0, 1},          {turn / 8, 2, 1}, {turn / 4, 4, 1},
                 {-turn / 4, 12, 1}, {turn, 0, 1},     {turn * 31 / 32, 15, 0.42f}};
    for (const auto& expected : cases) {
        brush.diffuse_direction = expected.angle;
        const WindWeights weights = wind_weights(WaterFlow(brush));
        EXPECT_NEAR(weights[size_t(expected.first)], expected.weight, 0.01f) << expected.angle;
        float sum = 0;
        for (const float weight : weights) {
            EXPECT_GE(weight, 0);
            sum += weight;
        }
        EXPECT_NEAR(sum, 1, 1e-5f);
    }
}

TEST_F(WetLayers, FlowTheSameWayWhateverFlowedBefore)
{
    std::vector<uint32_t> flowed[2];
    for (std::vector<uint32_t>& pixels : flowed) {
        document->current_layer = nullptr;
        PaintInWater();
        Rect changed;
        for (int step = 0; step < 7; ++step)
            WaterColor()->DiffuseStep(changed);
        pixels = Words(*WaterColor(), WaterColor()->Deposit());
    }
    EXPECT_EQ(flowed[0], flowed[1]);
}

// The step of a mask keeps no water: it would stay after Undo.
TEST_F(WetLayers, RestFromTheMomentWhenTheirMaskIsPainted)
{
    const auto flow = [] {
        while (flow_idle_water_color() == IdleFlow::InStep) // on a busy machine
            continue;
    };
    PaintInWater();
    create_layer_mask(*document);
    refresh_channels_palette();
    for (int row = 0; row < channel_item_count(document); ++row)
        if (channel_item* const item = channel_item_at_row(document, row); item->kind == ChannelKind::LayerMask)
            select_channel_item(document, item);
    Use(PlainBrush());
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    const std::vector<uint32_t> before = Words(*WaterColor(), WaterColor()->Water());
    stroke_begin_at(At(100, 100));
    for (int i = 0; i < 9; ++i) {
        stroke_state().last_flow_ticks = 0; // time passes
        stroke_continue_to(At(110 + 10 * i, 110));
    }
    stroke_finish();
    flow();
    EXPECT_EQ(Words(*WaterColor(), WaterColor()->Water()), before);
    undo_last(false);
    undo_last(false); // the mask goes, too
    WaterColor()->last_paint_ticks = 0;
    flow();
    EXPECT_NE(Words(*WaterColor(), WaterColor()->Water()), before);
}

TEST_F(WetLayers, RestWithoutRoomUntilTheyArePaintedOn)
{
    const auto flow = [] {
        IdleFlow flowed = IdleFlow::InStep;
        while (flowed == IdleFlow::InStep) // on a busy machine
            flowed = flow_idle_water_color();
        return flowed;
    };
    PaintInWater();
    WaterColor()->delay_step = false;
    ITileManager::instance().SetPixelsLost(true);
    flow();
    ITileManager::instance().SetPixelsLost(false); // it was told
    EXPECT_EQ(flow(), IdleFlow::Ended);
    ++WaterColor()->last_paint_ticks;
    EXPECT_EQ(flow(), IdleFlow::Flows);
}

TEST_F(WetLayers, FlowOnInTheWayOfTheirBrushWhateverIsChosenNext)
{
    PaintInWater();
    BrushVariant pencil = PlainBrush();
    pencil.evaporation_threshold = 1000; // would dry it at once
    Use(pencil);
    Rect changed;
    EXPECT_TRUE(WaterColor()->DiffuseStep(changed));
    EXPECT_FALSE(WaterColor()->wet.is_dry);
}

TEST_F(WetLayers, KeepTheFringeOfTheLastWash)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    wash.wet_fringe = 0.5f;
    Use(wash);
    Stroke({At(50, 150), At(550, 150)});
    const auto look = [&] {
        std::vector<uint32_t> column;
        for (int row = 138; row < 150; ++row) {
            column.push_back(0xFFFFFF);
            apply_wet_paint(*document, row, 300, 1, &column.back());
        }
        return column;
    };
    const std::vector<uint32_t> before = look();
    ASSERT_NE(before.back(), 0xFFFFFFu);
    Use(PlainBrush());
    EXPECT_EQ(look(), before);
    wash.wet_fringe = 0;
    Use(wash);
    EXPECT_NE(look(), before);
}

TEST_F(WetLayers, WetPaintThatCreepsAgainIsOneStep)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    wash.wet_fringe = 0.5f;
    wash.post_diffuse = 3;
    Use(wash);
    Stroke({At(50, 150), At(550, 150)});
    const auto look = [this] {
        std::vector<uint32_t> rows(size_t(document->width) * 40);
        for (int row = 0; row < 40; ++row)
            composite_row(document, 130 + row, 0, document->width, &rows[size_t(row) * size_t(document->width)]);
        return rows;
    };
    const std::vector<uint32_t> before = look();
    const size_t steps = document->history.undo.size();
    diffuse_digital_wet();
    EXPECT_NE(look(), before);
    ASSERT_EQ(document->history.undo.size(), steps + 1);
    undo_last(false);
    EXPECT_EQ(look(), before);
    wash.post_diffuse = 0;
    Use(wash);
    diffuse_digital_wet();
    EXPECT_EQ(look(), before);
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(WetLayers, ReachAsFarAsWetPaintCreepsAgain)
{
    layer* const painted = AddLayer();
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    wash.post_diffuse = 3;
    Use(wash);
    Stroke({At(200, 150), At(400, 150)});
    layer_content_bounds(painted, false); // as in older files
    const Rect before = painted->bounds;
    diffuse_digital_wet();
    const Rect reached = painted->bounds;
    EXPECT_NE(reached, before);
    layer_content_bounds(painted, false);
    EXPECT_EQ(painted->bounds, reached);
}

TEST_F(WetLayers, CommandsTakeDigitalPaintAsItIsSeen)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    Use(wash);
    const ShownPixels view(*document); // commands need one
    Stroke({At(-20, 150), At(620, 150)});
    constexpr Rect area = {100, 100, 200, 200};
    const auto look = [&] {
        std::vector<uint32_t> pixels(size_t(rect_width(area)) * size_t(rect_height(area)));
        composite_rect(document, pixels.data(), rect_height(area), rect_width(area), area);
        return pixels;
    };
    const std::vector<uint32_t> wet = look();
    std::vector<uint32_t> previewed(wet.size()), negative = wet;
    std::ranges::transform(wet, negative.begin(), [](uint32_t pixel) { return pixel ^ 0xFFFFFF; });
    composite_preview_rect(document, previewed.data(), rect_height(area), rect_width(area), area,
                           {.target = document, .pixels = negative.data()});
    EXPECT_EQ(previewed, negative);
    run_negative();
    EXPECT_EQ(look(), negative);
    EXPECT_FALSE(has_wet_paint(*document));
    undo_last(false);
    EXPECT_EQ(look(), wet);
    EXPECT_TRUE(has_wet_paint(*document));

    fill_from_point(document, {110, 150});
    EXPECT_NE(Pixel(300, 50), 0xFFFFFFu);
    EXPECT_EQ(Pixel(300, 250), 0xFFFFFFu) << "beyond the stroke";
}

TEST_F(WetLayers, FadeTakesDigitalPaintAsItIsSeen)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    Use(wash);
    const ShownPixels view(*document); // commands need one
    int16_t row = 50;
    const auto blue = [&] {
        uint32_t pixel = 0;
        composite_row(document, row, 300, 1, &pixel);
        return int(pixel & 0xFF);
    };
    for (layer* const target : {static_cast<layer*>(nullptr), new_layer_command(false)}) {
        row += 100;
        set_current_layer(document, target);
        ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        set_pen_type();
        const int paper = blue();
        Stroke({At(-20, row), At(620, row)});
        const int wash_alone = blue();
        ASSERT_LT(wash_alone, paper - 40);
        ASSERT_TRUE(can_fade());
        fade_last_change(30);
        EXPECT_NEAR(blue(), wash_alone + (paper - wash_alone) * 0.3, 3);
        EXPECT_TRUE(has_wet_paint(target ? static_cast<picture&>(*target) : *document));
        undo_last(false);
        EXPECT_EQ(blue(), paper);
        redo_last();

        const int seen = blue();
        run_negative();
        const int changed = blue();
        ASSERT_GT(std::abs(changed - seen), 20);
        fade_last_change(50);
        EXPECT_NEAR(blue(), (changed + seen) / 2, 3);
        fade_last_change(100);
        EXPECT_NEAR(blue(), seen, 3);
    }
}

TEST_F(WetLayers, DigitalPaintIsResizedAndTurnedAsIfItWereDry)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    Use(wash);
    const auto look_after = [this](const std::function<void()>& first, const std::function<void()>& second) {
        layer* const painted = new_layer_command(false);
        set_pen_type();
        Stroke({At(100, 100), At(140, 110), At(200, 120)});
        first();
        second();
        std::vector<uint32_t> look(size_t(document->width) * size_t(document->height));
        for (int v = 0; v < document->height; ++v)
            composite_row(document, v, 0, document->width, &look[size_t(v) * size_t(document->width)]);
        while (document->history.undo.size() > 0)
            undo_last(false);
        EXPECT_TRUE(painted);
        return look;
    };
    const auto dry = [this] { dry_wet_paint(*document, static_cast<picture&>(*document->members.next)); };
    const std::function<void()> changes[] = {[this] { resize_document(*document, 2); }, [] { rotate_canvas(30); }};
    for (const std::function<void()>& change : changes) {
        const std::vector<uint32_t> wet = look_after(change, dry), before = look_after(dry, change);
        ASSERT_EQ(wet.size(), before.size());
        int others = 0;
        for (size_t i = 0; i < wet.size(); ++i)
            others += std::abs(int(wet[i] & 0xFF) - int(before[i] & 0xFF)) > 64;
        EXPECT_LE(others, 5);
    }
}
