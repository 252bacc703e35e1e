#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/document/wet_area.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/effects/esoterica/auto_veldrin.h"
#include "tavolin/effects/esoterica/sphere_points.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/transforms/alignment.h"
#include "tavolin/undo/undo_commands.h"

namespace
{

struct LayerEffects : DocumentTest {
    LayerEffects() { session_init(); }

    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }
    static uint32_t PixelAt(const layer& in, int v, int h)
    {
        return in.pixels->GetPixel(v - in.origin_v, h - in.origin_h);
    }
    const layer& OnlyLayer() const { return static_cast<const layer&>(*static_cast<cruiser*>(document->members.next)); }

    ShownPixels view{*document};
};

const std::string perspective = "distort top 100 left 100 bottom 200 right 200\n"
                                "quad1 p0X  100.000 p0Y  100.000 p1X  300.000 p1Y  100.000 p2X  250.000 p2Y  200.000 "
                                "p3X  150.000 p3Y  200.000\n"
                                "quad2 p01X    0.000 p01Y    0.000 p12X    0.000 p12Y    0.000 p23X    0.000 p23Y    "
                                "0.000 p30X    0.000 p30Y    0.000\n";

} // namespace

TEST_F(LayerEffects, ReadWhatTheyPrint)
{
    const std::string tabs = " \t\t\t\t\t\t\t\t\t\t ";
    for (const std::string& text :
         {std::string("align h_just 1 v_just 3\n"), perspective, std::string("auto_veldrin\n"),
          std::string("shift_pattern dx -3 dy 7 layers 1\n"),
          std::string("pop_art using 1 scale  1.0 red1 1 green1 2 blue1 3 red2 4 green2 5 blue2 6 inverted 1 contrast  "
                      "3.00000\n"),
          std::string("blobs n 40 min_size   50.00000 max_size   70.00000 subsample 4 method 2 seed 77\n"),
          "place_elements niterations 100 npoints 53 nlevels 2" + tabs +
              "radius_fraction  1.00000 win_oversizing  2.50000 ambient_amt  0.70000 dot_power 3" + tabs +
              "display_iterations 1 delay_time 2 cull_interiors 1 size 20\n"
              "  hex_data  000A00143F8000003F8000000000000000000000\n"})
        EXPECT_EQ(text_of(*script_of(text)), text);
}

TEST_F(LayerEffects, AlignLayersWithinTheirCommonBounds)
{
    struct Case {
        AlignTo horizontal, vertical;
        int first_left, second_left, first_top, second_top;
    };
    layer* const first = add_layer({10, 20, 40, 60});
    layer* const second = add_layer({100, 90, 110, 200});
    for (const Case& expected :
         {Case{AlignTo::Start, AlignTo::Nothing, 20, 20, 10, 100}, Case{AlignTo::End, AlignTo::Start, 160, 90, 10, 10},
          Case{AlignTo::Middle, AlignTo::End, 90, 55, 80, 100}}) {
        first->selected = second->selected = true;
        align_selected_layers(expected.horizontal, expected.vertical);
        EXPECT_EQ(first->bounds.left, expected.first_left);
        EXPECT_EQ(second->bounds.left, expected.second_left);
        EXPECT_EQ(first->bounds.top, expected.first_top);
        EXPECT_EQ(second->bounds.top, expected.second_top);
        undo_last(false);
        EXPECT_EQ(first->bounds.left, 20);
        EXPECT_EQ(second->bounds.top, 100);
    }
    first->selected = second->selected = true;
    second->flags |= cruiser_flag::locked;
    align_selected_layers(AlignTo::End, AlignTo::Nothing);
    EXPECT_EQ(first->bounds.right, 200);
    first->flags |= cruiser_flag::locked;
    align_selected_layers(AlignTo::Start, AlignTo::Start);
    EXPECT_EQ(second->bounds.top, 100);
}

TEST(QuadMapping, SeesProjectedQuadsAsACameraDoes)
{
    transform_quad quad = quad_init_from_rect({0, 0, 100, 100});
    quad.corners = {{{0, 0}, {200, 0}, {150, 100}, {50, 100}}};
    quad.projected = true;
    const QuadMapping mapping(quad);
    const quad_point middle = mapping.Map({50, 50}); // where the diagonals cross
    EXPECT_NEAR(middle.x, 100, 0.001);
    EXPECT_NEAR(middle.y, 200 / 3.0, 0.001);
    const QuadMapping::Source source = mapping.Find(middle, 1);
    EXPECT_NEAR(source.place.x, 50, 0.001);
    EXPECT_NEAR(source.place.y, 50, 0.001);
    EXPECT_EQ(source.coverage, 1);
    const QuadMapping::Source beside = mapping.Find(middle + quad_point{0.01, 0}, 1);
    EXPECT_NEAR(beside.place.x - source.place.x, 0.01 * source.across.x, 0.0001);
    EXPECT_EQ(mapping.Find({10, 90}, 1).coverage, 0);
}

TEST_F(LayerEffects, DistortTheCurrentLayer)
{
    layer* const source = add_layer({100, 100, 200, 200});
    set_current_layer(document.get(), source);
    play_text(perspective);
    EXPECT_EQ(OnlyLayer().bounds.right, 300);
    EXPECT_EQ(PixelAt(OnlyLayer(), 105, 290), 0x00FF0000u);
    EXPECT_EQ(PixelAt(OnlyLayer(), 190, 110) >> 24, 0xFFu);
    undo_last(false);
    EXPECT_EQ(OnlyLayer().bounds.right, 200);
    std::string flat = perspective;
    flat.replace(flat.find("p2Y  200"), 8, "p2Y  100");
    flat.replace(flat.find("p3Y  200"), 8, "p3Y  100");
    play_text(flat);
    EXPECT_EQ(OnlyLayer().bounds.bottom, 200) << "corners in a line";
}

TEST_F(LayerEffects, PrintTwoColoursInDots)
{
    const std::string colours = " red1 0 green1 0 blue1 0 red2 255 green2 255 blue2 255 inverted 0 contrast ";
    for (const auto& [grey, share] : {std::pair(0x000000u, 0.0), {0x404040u, 0.25}, {0x808080u, 0.5}, {white, 1.0}}) {
        fill(*document, {0, 0, 400, 600}, grey);
        play_text("pop_art using 1 scale 1" + colours + "4\n");
        int light = 0;
        for (int v = 0; v < 100; ++v)
            for (int h = 0; h < 100; ++h)
                light += ColourAt(v, h) > 0x808080;
        EXPECT_NEAR(light / 10000.0, share, 0.06) << grey;
    }
    play_text("pop_art using 1 scale 0.5" + colours + "0\n");
    EXPECT_EQ(ColourAt(5, 5), 0x808080u) << "no contrast";
}

TEST_F(LayerEffects, LayDotsAndTilesThatMeetFromOneLayerToTheNext)
{
    constexpr uint32_t grey = 0x808080;
    constexpr Rect figure = {100, 100, 200, 300};
    const auto tiles = [](int pattern) {
        return "custom_tile using " + std::to_string(pattern) +
               " red1 0 green1 0 blue1 0 use_grout 1 blur_radius 2 blur_passes 0 thickness 1 brick_width 13 "
               "brick_height 7 angle 20 scale 10 threshold 128\n";
    };
    for (const std::string& text :
         {std::string("pop_art using 1 scale 1 red1 0 green1 0 blue1 0 red2 255 green2 255 blue2 255 inverted 0 "
                      "contrast 3\n"),
          tiles(1), tiles(2)}) {
        layer* const moved = add_layer(document->Whole(), clear);
        offset_layer(document.get(), moved, 45, -63);
        fill(*moved, figure, grey);
        fill(*document, document->Whole(), grey);
        for (cruiser* const target : {static_cast<cruiser*>(nullptr), static_cast<cruiser*>(moved)}) {
            set_current_layer(document.get(), target);
            play_text(text);
        }
        int changed = 0;
        for (int v = figure.top; v < figure.bottom; ++v)
            for (int h = figure.left; h < figure.right; ++h) {
                ASSERT_EQ(PixelAt(*moved, v, h), ColourAt(v, h)) << text << v << " " << h;
                changed += ColourAt(v, h) != grey;
            }
        EXPECT_GT(changed, 1000) << text;
    }
}

TEST_F(LayerEffects, DropTheSameBlobsFromTheSameSeed)
{
    current_colors().main.rgb = 0x0000FF;
    const auto drop = [&] {
        fill(*document, {0, 0, 400, 600}, 0xFF0000);
        play_text("blobs n 20 min_size 40 max_size 60 subsample 2 method 2 seed 5\n");
        std::vector<uint32_t> pixels;
        int blue = 0;
        for (int v = 0; v < 400; v += 3)
            for (int h = 0; h < 600; h += 3) {
                pixels.push_back(ColourAt(v, h));
                blue += pixels.back() == 0x0000FF;
            }
        EXPECT_GT(blue, 500);
        EXPECT_LT(blue, 7000);
        return pixels;
    };
    EXPECT_EQ(drop(), drop());
}

TEST_F(LayerEffects, ShowWholePicturesInBlobsWhicheverSizeIsTheGreater)
{
    const Owned<canvas> drawing(new_document(1000, 1000, L"", 0xFFFFFF, false));
    fill(*drawing, {0, 0, 1000, 500}, 0);
    clone_points().clone_source = drawing.get();
    fill(*document, {0, 0, 400, 600}, 0xFF0000);
    play_text("blobs n 9 min_size 100 max_size 1 subsample 1 method 3 seed 5\n");
    clone_points().clone_source = nullptr;
    int black = 0, white = 0;
    for (int v = 0; v < 400; ++v)
        for (int h = 0; h < 600; ++h) {
            black += ColourAt(v, h) == 0;
            white += ColourAt(v, h) == 0xFFFFFF;
        }
    EXPECT_GT(black, 1000);
    EXPECT_GT(white, 1000);
}

TEST_F(LayerEffects, ShowPicturesInBlobsWithTheirThinLines)
{
    const Owned<canvas> drawing(new_document(1000, 1000, L"", 0xFFFFFF, false));
    for (int16_t h = 0; h < 1000; h += 10)
        fill(*drawing, {0, h, 1000, int16_t(h + 5)}, 0);
    clone_points().clone_source = drawing.get();
    fill(*document, {0, 0, 400, 600}, 0xFF0000);
    play_text("blobs n 1 min_size 100 max_size 100 subsample 1 method 3 seed 5\n");
    clone_points().clone_source = nullptr;
    int grey = 0, black_or_white = 0;
    for (int v = 0; v < 400; ++v)
        for (int h = 0; h < 600; ++h) {
            const uint32_t colour = ColourAt(v, h);
            const int level = int(colour & 0xFF);
            if (colour != 0xFF0000)
                ++(level > 0x60 && level < 0xA0 ? grey : black_or_white);
        }
    EXPECT_GT(grey, 1000);
    EXPECT_EQ(black_or_white, 0);
}

TEST_F(LayerEffects, ShiftPatternsRound)
{
    fill(*document, {395, 100, 400, 101}, 0x00FF00);
    fill(*document, {50, 597, 51, 598}, 0xFF0000);
    wet_area(*document, {200, 300, 201, 301});
    play_text("shift_pattern dx 3 dy 0\n");
    EXPECT_EQ(ColourAt(50, 0), 0xFF0000u);
    EXPECT_NE(ColourAt(200, 303), white);
    play_text("shift_pattern dx -3 dy 0\n");
    document->wrap_on = true;
    document->wrap_kind = WrapKind::ShiftedRows;
    document->wrap_shift = 10;
    play_text("shift_pattern dx 0 dy 5\n");
    EXPECT_EQ(ColourAt(0, 90), 0x00FF00u) << "the next row of tiles stands aside";
    EXPECT_EQ(ColourAt(55, 597), 0xFF0000u);
    play_text("shift_pattern dx 0 dy -5\n");
    EXPECT_EQ(ColourAt(395, 100), 0x00FF00u);
}

TEST(SpherePoints, SpreadAndLeaveOutWhatLiesInside)
{
    const RepeatableRandomNumbers repeatable;
    std::vector<SpacePoint> points = random_directions(12);
    const auto nearest = [&] {
        float most = -1;
        for (size_t i = 0; i < points.size(); ++i)
            for (size_t j = 0; j < i; ++j)
                most = std::max(most, dot(points[i], points[j]));
        return most;
    };
    const float before = nearest();
    for (int i = 0; i < 100; ++i)
        push_apart(points, 3);
    EXPECT_LT(nearest(), before);
    EXPECT_LT(nearest(), 0.75f);
    const auto count = [&](const SphereSettings& settings) {
        int found = 0;
        for_each_sphere_point(points, settings, [&](SpacePoint, SpacePoint) { return ++found > 0; });
        return found;
    };
    EXPECT_EQ(count({1, 1, true}), 12);
    EXPECT_EQ(count({2, 1, false}), 144);
    EXPECT_LT(count({2, 1, true}), 144);
    const SphereView view({0, 0, 100, 200}, 2);
    EXPECT_EQ(view.PlaceOf({}).h, 100);
    EXPECT_LT(view.DepthOf({3, 4, 2}), view.DepthOf({}));
}

TEST(SmoothBrightness, TurnsAlongContours)
{
    std::vector<uint8_t> values;
    for (int i = 0; i < 100 * 100; ++i)
        values.push_back(i % 100 < 50 ? 0 : 255); // an upright edge
    const SmoothBrightness upright(100, 100, values);
    EXPECT_EQ(upright.At(0, 50), 0);
    EXPECT_NEAR(upright.At(50, 50), 128, 30);
    const Fixed along = upright.ContourAt(45, 50);
    EXPECT_NE(along, 0);
    EXPECT_EQ(SmoothBrightness(100, 100, std::vector<uint8_t>(10000, 77)).ContourAt(50, 50), 0);
}
