#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "bristlon/store/clone.h"
#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/fills/fill_selection.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/fill_source.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"

#include <array>
#include <random>

namespace
{

constexpr uint32_t red = 0xFF0000, black = 0;

struct Filling : DocumentTest {
    Filling()
    {
        init_brush_engine(); // colours reach it
        set_main_and_additional_colors(red, white);
        set_fill_source(FillSource::Colour);
        set_fill_opacity(1);
        set_bucket_options({});
        set_preserve_transparency(false);
    }
    ~Filling() override
    {
        set_fill_source(FillSource::Colour);
        set_bucket_options({});
    }

    uint32_t At(int h, int v) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    static void UseGradientOfGreys(GradationType type, Fixed angle = 0)
    {
        Gradation greys;
        greys.type = type;
        greys.angle = angle;
        greys.colours = {black, white};
        set_current_gradation(greys);
        set_fill_source(FillSource::Gradation);
    }

    ShownPixels view{*document};
};

} // namespace

TEST_F(Filling, CoversWhatIsSelectedAsFarAsItIs)
{
    make_rectangle_selection(document.get(), {100, 100, 200, 300}, SelectionMode::Replace);
    set_fill_opacity(0.5);
    fill_selection();
    EXPECT_NEAR(At(150, 150) & 0xFF, 128, 1);
    EXPECT_EQ(At(99, 150), white);
    undo_last(false);
    EXPECT_EQ(At(150, 150), white);

    set_fill_opacity(1);
    select_shape(document.get(), Path().Ellipse({100, 100, 100, 100}), SelectionMode::Replace);
    fill_selection();
    EXPECT_EQ(At(150, 150), red);
    EXPECT_EQ(At(102, 102), white);
    EXPECT_EQ(document->pixels->GetPixel(150, 150) >> 24, 0u) << "the selection stays";
}

TEST_F(Filling, InScriptsLeavesThePaintersOpacity)
{
    session_init();
    play_text("opac_fill_3 with 0 opacity 0.5");
    EXPECT_NEAR(At(150, 150) & 0xFF, 128, 1);
    EXPECT_EQ(fill_opacity(), 1);
}

TEST_F(Filling, RunsAGradientOverTheSelectionAndNotOverTheRectangleAroundThePicture)
{
    UseGradientOfGreys(GradationType::Linear);
    make_rectangle_selection(document.get(), {100, 200, 200, 300}, SelectionMode::Replace);
    fill_selection();
    EXPECT_LT(At(200, 150) & 0xFF, 4u);
    EXPECT_NEAR(At(250, 150) & 0xFF, 127, 3);
    EXPECT_GT(At(299, 150) & 0xFF, 250u);
}

TEST_F(Filling, LeavesNoStepWhereClearPixelsStayClear)
{
    layer* const empty = add_layer({50, 60, 150, 160}, clear);
    set_current_layer(document.get(), empty);
    set_preserve_transparency(true);
    const size_t steps = document->history.undo.size();
    fill_from_point(document.get(), {100, 100});
    fill_selection_command();
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(Filling, CoversTransparentPixelsOfALayer)
{
    layer* const above = add_layer({50, 60, 150, 160}, clear);
    set_current_layer(document.get(), above);
    const auto pixel = [&] { return above->pixels->GetPixel(100 - above->origin_v, 100 - above->origin_h); };
    set_fill_opacity(0.25);
    fill_selection();
    EXPECT_NEAR(int(pixel() >> 24), 191, 1);
    EXPECT_EQ(pixel() & 0xFFFFFF, red) << "no white comes in";
    undo_last(false);
    EXPECT_EQ(pixel() >> 24, 255u);
}

TEST_F(Filling, FillsTheSelectionThatIsClickedOrAllAroundIt)
{
    fill(*document, {0, 0, 200, 600}, 0x808080); // a colour alone would stop there
    make_rectangle_selection(document.get(), {100, 100, 300, 300}, SelectionMode::Replace);
    fill_from_point(document.get(), {150, 150});
    EXPECT_EQ(At(150, 150), red);
    EXPECT_EQ(At(150, 250), red);
    EXPECT_EQ(At(50, 250), white);
    undo_last(false);
    fill_from_point(document.get(), {50, 50});
    EXPECT_EQ(At(150, 150), 0x808080u);
    EXPECT_EQ(At(50, 250), red);
}

TEST_F(Filling, StopsAtLinesInTheSimplifiedEditionWhichEndsNoSelection)
{
    fill(*document, {195, 0, 205, 600}, 0);
    make_rectangle_selection(document.get(), {100, 100, 300, 300}, SelectionMode::Replace);
    Feature::Instance().Add("Drafton-UI");
    fill_from_point(document.get(), {150, 150});
    Feature::Instance().Remove("Drafton-UI");
    EXPECT_EQ(At(150, 150), red);
    EXPECT_EQ(At(150, 200), 0u);
    EXPECT_EQ(At(150, 250), white);
}

TEST_F(Filling, TurnsAGradientAroundTheClickInASelection)
{
    UseGradientOfGreys(GradationType::Radial);
    make_rectangle_selection(document.get(), {100, 100, 300, 300}, SelectionMode::Replace);
    fill_from_point(document.get(), {120, 130});
    EXPECT_LT(At(130, 120) & 0xFF, 4u);
    EXPECT_GT(At(298, 298) & 0xFF, 250u);
}

TEST_F(Filling, CoversFaintPaintWhollyAndKeepsTheSoftEdgesOfOpaquePaint)
{
    layer* const above = add_layer({0, 0, 200, 200}, clear);
    set_current_layer(document.get(), above);
    fill(*above, {20, 20, 60, 60}, 0x800000FF);
    fill(*above, {100, 100, 160, 159}, 0x000000FF);
    fill(*above, {100, 159, 160, 160}, 0x800000FF);
    const auto pixel = [&](int h, int v) { return above->pixels->GetPixel(v - above->origin_v, h - above->origin_h); };
    fill_from_point(document.get(), {40, 40});
    EXPECT_EQ(pixel(40, 40), red);
    EXPECT_EQ(pixel(60, 40) >> 24, 0xFFu);
    fill_from_point(document.get(), {120, 120});
    EXPECT_EQ(pixel(120, 120), red);
    EXPECT_EQ(pixel(159, 120) >> 24, 0x80u);
    EXPECT_EQ(pixel(180, 120) >> 24, 0xFFu);
}

TEST_F(Filling, StopsAtOtherColoursAndPassesThemByTheTolerance)
{
    fill(*document, {0, 300, 400, 310}, 0xE0E0E0); // a pale line, and a dark one
    fill(*document, {0, 500, 400, 510}, 0x404040);
    fill_from_point(document.get(), {200, 100});
    EXPECT_EQ(At(400, 200), red);
    EXPECT_EQ(At(550, 200), white);
    undo_last(false);
    BucketOptions exact;
    exact.tolerance = 0;
    exact.smooth_edges = false;
    set_bucket_options(exact);
    fill_from_point(document.get(), {200, 100});
    EXPECT_EQ(At(299, 200), red);
    EXPECT_EQ(At(300, 200), 0xE0E0E0u);

    exact.kept_colour = red;
    set_bucket_options(exact);
    set_selected_color_rgb(black);
    fill_from_point(document.get(), {200, 100});
    EXPECT_EQ(At(100, 200), red) << "this colour is to be left alone";
}

TEST_F(Filling, LeavesLinesWhenAnAreaIsColouredAgainAndAgain)
{
    constexpr uint32_t brown = 0x402010, pale = 0xC0C0C0;
    fill(*document, {0, 300, 400, 304}, brown);
    fill(*document, {50, 200, 350, 201}, pale);
    for (const uint32_t colour : {0xFF0000u, 0x00C000u, 0xFFFF00u, 0x0000FFu, 0xE0D0A0u}) {
        set_selected_color_rgb(colour);
        fill_from_point(document.get(), {200, 100});
        EXPECT_EQ(At(299, 200), colour);
    }
    for (int h = 300; h < 304; ++h)
        EXPECT_EQ(At(h, 200), brown) << h;
    EXPECT_EQ(At(200, 200), pale);
}

// As in scans and photographs.
TEST_F(Filling, TakesSoftGrainAlong)
{
    constexpr int side = 300, strength = 75;
    constexpr uint32_t grey = 0x808080;
    std::mt19937 random(5);
    const auto grain = [&] { return int(random() % (2 * strength + 1)) - strength; };
    std::vector<std::array<int, side>> rows(side);
    for (auto& row : rows)
        std::ranges::generate(row, grain);
    for (int v = 1; v + 1 < side; ++v)
        for (int h = 1; h + 1 < side; ++h) {
            int sum = 0;
            for (const int y : {v - 1, v, v + 1})
                for (const int x : {h - 1, h, h + 1})
                    sum += rows[size_t(y)][size_t(x)];
            const uint32_t pixel = grey + uint32_t(sum / 9) * 0x010101;
            document->pixels->pb_put(v, h, 1, &pixel);
        }
    fill(*document, {150, 150, 151, 151}, grey);
    fill_from_point(document.get(), {150, 150});
    int specks = 0;
    for (int v = 1; v + 1 < side; ++v)
        for (int h = 1; h + 1 < side; ++h)
            specks += (At(h, v) & 0xFF) > 64;
    EXPECT_LT(specks, 40);
}

// Lines are on a layer; the paint goes below their soft edges.
TEST_F(Filling, ReachesBelowSoftLines)
{
    layer* const lines = add_layer({0, 0, 400, 600}, clear);
    set_current_layer(document.get(), lines);
    fill(*lines, {0, 300, 400, 301}, 0x80000000);
    fill(*lines, {0, 301, 400, 310}, 0x00000000);
    BucketOptions options;
    options.between_lines = true;
    set_bucket_options(options);
    fill_from_point(document.get(), {200, 100});
    const auto pixel = [&](int h) { return lines->pixels->GetPixel(200 - lines->origin_v, h - lines->origin_h); };
    EXPECT_EQ(pixel(299), red);
    EXPECT_NEAR(int(pixel(300) >> 16), 0x80, 1) << "between paint and line, and opaque";
    EXPECT_EQ(pixel(305), black);
    EXPECT_EQ(pixel(400) >> 24, 255u);
}

TEST_F(Filling, TakesADocumentAsItLooks)
{
    Owned<canvas> source(new_document(100, 100, {}, white, true));
    layer* const above = new_layer(100, 50, black);
    above->opacity = 0xFFFF;
    above->bounds = {0, 0, 100, 50};
    put_layer(*above, top_of(*source));
    clone_points().clone_source = source.get();
    reset_clone_points();
    set_fill_source(FillSource::CloneSource);
    fill_selection();
    EXPECT_EQ(At(20, 50), black);
    EXPECT_EQ(At(70, 50), white);

    std::vector<uint32_t> row(100, 0x80000000);
    source->pixels->pb_put_alpha(50, 0, 100, row.data());
    clone_get(50, 0, 100, row.data());
    EXPECT_EQ(row[20], 0x80000000) << "with the selection, for masks";
    forget_clone_source(source.get());
}

TEST_F(Filling, RepeatsTheCloneSource)
{
    Owned<layer> tile(new_layer(10, 10, 0x0000FF00));
    fill(*tile, {0, 0, 10, 5}, 0x000000FF);
    tile->wrap_on = true;
    clone_points().clone_source = tile.get();
    reset_clone_points();
    set_fill_source(FillSource::CloneSource);
    fill_selection();
    for (const int h : {2, 12, 252})
        EXPECT_EQ(At(h, 111), 0x0000FFu) << h;
    EXPECT_EQ(At(257, 333), 0x00FF00u);
    forget_clone_source(tile.get());
}

// What they fill was told by their options, not by the place that is clicked.
TEST_F(Filling, InScriptsOfOlderProgramsKnowsItsPlace)
{
    session_init();
    fill(*document, {0, 0, 50, 50}, black);
    make_rectangle_selection(document.get(), {100, 100, 200, 300}, SelectionMode::Replace);
    const auto played = [this](int what) {
        play_text("paint_bucket_options what " + std::to_string(what) + " with 0 direction 8\n" +
                  "paint_bucket_click x 150 y 150\n");
        const std::array<bool, 3> filled = {At(10, 10) == red, At(150, 150) == red, At(400, 300) == red};
        undo_last(false);
        return filled;
    };
    EXPECT_EQ(played(1), (std::array{false, true, false})) << "the rectangle";
    EXPECT_EQ(played(2), (std::array{false, true, false})) << "the selection";
    EXPECT_EQ(played(3), (std::array{true, true, true})) << "everything";
    deselect();
    EXPECT_EQ(played(1), (std::array{true, true, true})) << "there is no rectangle";
}
