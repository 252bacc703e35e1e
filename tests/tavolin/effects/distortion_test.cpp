#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/esoterica/marbling.h"
#include "tavolin/effects/pixel_sampler.h"
#include "tavolin/effects/surface/quick_warp.h"
#include "tavolin/effects/surface/warp_fields.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"

#include <iomanip>

namespace
{

struct Distortions : DocumentTest {
    Distortions()
    {
        session_init();
        fill(*document, {0, 0, 400, 600}, blue);
        fill(*document, {100, 200, 200, 300}, red);
    }

    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    static constexpr uint32_t red = 0xFF0000, blue = 0x0000FF;
    ShownPixels view{*document};
};

} // namespace

TEST_F(Distortions, ReadWhatTheyPrint)
{
    for (const std::string& text :
         {std::string("image_warp fields 1\n  vector_field type 1 x 0.50000 y 0.50000 dx -0.25000 dy 0.12500 radius "
                      "0.75000\nend_image_warp\n"),
          std::string("quick_warp type 3 power    0.00000 angle_factor    2.50000\n"),
          std::string("glass_distortion scale    2.00000 using 3 normalize    4.00000 nsamples 2 inv 1 direc  1.5000 "
                      "quality 2 soften     2.50000 map 3 behind 0\n"),
          std::string(
              "apply_marbling spacing    0.25000 offset    0.00000 pull    0.50000 waviness    0.50000 wavelength    "
              "0.25000 phase    0.00000 quality 2 vertical\n"),
          std::string(
              "maze patterned 1 patnum 2 show_solution 1 seed 9 thickness 3 red1 1 green1 2 blue1 3 red2 4 green2 "
              "5 blue2 6\n"),
          std::string("posterize levels 4\n"), std::string("enforce_video_legal system 2\n")}) {
        std::string printed = text_of(*script_of(text));
        EXPECT_EQ(printed.substr(0, 30), text.substr(0, 30));
        EXPECT_EQ(text_of(*script_of(printed)), printed);
    }
}

TEST_F(Distortions, MoveWhatLiesInAField)
{
    // The middle of the red square goes to the middle of the picture, which has a height of 400 / 600.
    constexpr double height = 400 / 600.0, bottom = (1 + height) / 2;
    char text[300];
    std::snprintf(text, sizeof text,
                  "image_warp fields 1\n  vector_field type 0 x 0.5 y %f dx %f dy %f radius 0.2\nend_image_warp\n",
                  bottom + height / 2, -50 / 600.0, 50 / 600.0);
    EXPECT_EQ(ColourAt(200, 300), blue);
    play_text(text);
    EXPECT_EQ(ColourAt(200, 300), red);
    EXPECT_EQ(ColourAt(105, 205), red) << "outside of the field";
    undo_last(false);
    EXPECT_EQ(ColourAt(200, 300), blue);
}

TEST_F(Distortions, MarbleByTheRecipeThatWasRecorded)
{
    MarblingRecipe recipe;
    recipe.rakes = {Rake(), Rake()};
    recipe.rakes[1].horizontal = false;
    const std::vector<uint8_t> bytes = marbling_record(recipe);
    const std::string marbles = "apply_marbling spacing 0.25 offset 0 pull 0.5 waviness 0.5 wavelength 0.25 phase 0 "
                                "quality 1 vertical\n";
    std::ostringstream told;
    told << "marbling_recipe size " << bytes.size() << "\n  hex_data " << std::hex << std::setfill('0');
    for (const uint8_t byte : bytes)
        told << std::setw(2) << int(byte);
    told << '\n';
    const auto picture = [&] {
        std::vector<uint32_t> colours;
        for (int v = 0; v < 400; v += 10)
            for (int h = 0; h < 600; h += 10)
                colours.push_back(ColourAt(v, h));
        return colours;
    };

    const std::vector<uint32_t> before = picture();
    const std::unique_ptr<ScriptSession> recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    play_text(told.str() + marbles);
    recorded->live = false;
    session_finish(*recorded);
    const std::vector<uint32_t> marbled = picture();
    EXPECT_NE(marbled, before);

    undo_last(false);
    play_text("marbling_recipe size 0\n" + marbles);
    EXPECT_EQ(picture(), before) << "no rake";
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_EQ(picture(), marbled);
}

TEST_F(Distortions, LeaveLayersClearWhereNothingComesFrom)
{
    layer* const above = add_layer({0, 0, 100, 100}, red);
    set_current_layer(document.get(), above);
    play_text("image_warp fields 1\n  vector_field type 2 x 0.5 y 0.5 dx 1.9 dy 0 radius 0.4\nend_image_warp\n");
    const auto at = [&](int v, int h) { return above->pixels->GetPixel(v - above->origin_v, h - above->origin_h); };
    EXPECT_EQ(at(50, 50), clear);
    EXPECT_EQ(at(2, 2), red);
}

TEST_F(Distortions, WarpTheWholePictureWhateverIsSelected)
{
    make_rectangle_selection(document.get(), {0, 0, 10, 10}, SelectionMode::Replace);
    play_text("quick_warp type 0 power 2 angle_factor 2\n"); // the corners show the middle
    fill(*document, {190, 290, 210, 310}, red);
    play_text("quick_warp type 0 power 2 angle_factor 2\n");
    EXPECT_EQ(ColourAt(399, 599), red);
    EXPECT_EQ(ColourAt(0, 0), red);

    layer* const beside = add_layer({200, 300, 300, 500}, blue);
    fill(*beside, {240, 390, 260, 410}, red);
    layer_content_bounds(beside, false);
    set_current_layer(document.get(), beside);
    play_text("quick_warp type 0 power 2 angle_factor 2\n");
    EXPECT_EQ(beside->pixels->GetPixel(200 - beside->origin_v, 300 - beside->origin_h), red);
    EXPECT_TRUE(point_in_selection(document.get(), {5, 5}));
    EXPECT_FALSE(point_in_selection(document.get(), {100, 100}));
}

TEST_F(Distortions, QuickWarpBringsNoColourFromWhereALayerIsClear)
{
    layer* const object = add_layer({100, 200, 300, 400}, clear);
    fill(*object, {100, 200, 200, 400}, red);
    set_current_layer(document.get(), object);
    set_preserve_transparency(true);
    play_text("quick_warp type 3 power 0 angle_factor 5\n"); // turns the middle upside down
    set_preserve_transparency(false);
    for (int h = 200; h < 400; ++h)
        ASSERT_EQ(object->pixels->GetPixel(190 - object->origin_v, h - object->origin_h), red) << h;
}

TEST_F(Distortions, QuickWarpTakesTheChannelThatIsEditedNotThePictureBelow)
{
    channel_item* const item = add_alpha_channel(*document, {}, 269);
    ASSERT_TRUE(item);
    select_channel_item(document.get(), item);
    mask_channel& channel = *item->channel; // its item goes when the list of channels is made again
    const uint8_t value = 77;
    for (int v = 180; v < 220; ++v)
        for (int h = 280; h < 320; ++h)
            channel.database->pb_put_mask_packed(v, h, 1, &value);
    play_text("quick_warp type 0 power 2 angle_factor 2\n"); // the corners show the middle
    uint8_t corner = 0;
    channel_get_mask_packed(&channel, 0, 0, 1, &corner);
    EXPECT_EQ(corner, value);
    EXPECT_EQ(ColourAt(150, 250), red);
    EXPECT_EQ(ColourAt(0, 0), blue);
}

TEST(QuickWarp, KeepsPlacesOutsideOfTheCircle)
{
    for (int16_t kind = 1; kind <= 3; ++kind) {
        const QuickWarp warp = {kind, 0, 0x10000};
        const PlanePoint corner = quick_warp_map(warp, {0.05, 0.1}), inside = quick_warp_map(warp, {0.3, 0.5});
        EXPECT_DOUBLE_EQ(corner.x, 0.05);
        EXPECT_DOUBLE_EQ(corner.y, 0.1);
        EXPECT_GT(std::hypot(inside.x - 0.3, inside.y - 0.5), 0.01) << kind;
    }
    const PlanePoint middle = quick_warp_map({int16_t(QuickWarpKind::Twist), 0, 0x10000}, {0.5, 0.5});
    EXPECT_DOUBLE_EQ(middle.x, 0.5);
}

TEST(WarpFields, FadeTowardsTheirEdge)
{
    struct Case {
        WarpShape shape;
        double half_way;
    };
    for (const auto& [shape, half_way] :
         {Case{WarpShape::Linear, 0.5}, Case{WarpShape::Smooth, 0.5}, Case{WarpShape::Spherical, 0.8660254}}) {
        const std::vector<WarpField> fields = {{shape, {0, 0}, {0, 1}, 2}};
        PlanePoint middle = {0, 0}, half = {1, 0}, outside = {2, 0};
        EXPECT_TRUE(warp_point(fields, middle));
        EXPECT_TRUE(warp_point(fields, half));
        EXPECT_FALSE(warp_point(fields, outside));
        EXPECT_NEAR(middle.y, 1, 1e-6);
        EXPECT_NEAR(half.y, half_way, 1e-6);
    }
}

TEST_F(Distortions, ShowThePictureThroughAGlass)
{
    // The height of the glass is the brightness: plain parts stay, as far as refraction goes.
    play_text(
        "glass_distortion scale 4 using 3 normalize 0 nsamples 1 inv 0 direc 0 quality 1 soften 3 map 1 behind 0\n");
    EXPECT_EQ(ColourAt(150, 250), red);
    EXPECT_EQ(ColourAt(20, 20), blue);
    int changed = 0;
    for (int h = 190; h < 210; ++h)
        changed += ColourAt(150, h) != (h < 200 ? blue : red);
    EXPECT_GT(changed, 0);
    undo_last(false);
    // Red has a brightness of 76: as far to the left as it is high.
    play_text(
        "glass_distortion scale 1 using 3 normalize 7.6 nsamples 1 inv 0 direc 0 quality 1 soften 0 map 2 behind 0\n");
    EXPECT_EQ(ColourAt(150, 289), red);
    EXPECT_EQ(ColourAt(150, 291), blue);
    undo_last(false);
    // Red and black differ by a third of 255.
    const Owned<canvas> black(new_document(400, 600, "", 0, false));
    clone_points().clone_source = black.get();
    play_text(
        "glass_distortion scale 1 using 2 normalize 8.5 nsamples 1 inv 0 direc 0 quality 1 soften 0 map 2 behind 0\n");
    EXPECT_EQ(ColourAt(150, 289), red);
    EXPECT_EQ(ColourAt(150, 291), blue);
    clone_points().clone_source = nullptr;
    undo_last(false);
    play_text("glass_distortion scale 1 using 5 normalize 0 nsamples 20\n"); // no such source
}

TEST(PixelMean, TakesNoColourFromClearPixels)
{
    PixelMean mean;
    mean.Add(0x00204060);
    mean.Add(0xFFFFFFFF);
    EXPECT_EQ(mean.Colour(), 0x7F204060u);
    EXPECT_EQ(PixelMean().Colour(), 0xFFFFFFFF);
}

TEST_F(Distortions, LeaveColoursThatVideoCanCarry)
{
    fill(*document, {0, 0, 50, 50}, 0x806040);
    play_text("enforce_video_legal system 1\n");
    EXPECT_EQ(ColourAt(10, 10), 0x806040u);
    EXPECT_NE(ColourAt(150, 250), red);
    play_text("posterize levels 4\n");
    EXPECT_EQ(ColourAt(10, 10), 0xAA5555u);
    play_text("posterize levels 1\n");
    EXPECT_EQ(ColourAt(10, 10), 0xFF0000u);
}

TEST_F(Distortions, DrawAMazeWithTheWayThrough)
{
    play_text(
        "maze patterned 0 patnum 0 show_solution 1 seed 1 thickness 8 red1 0 green1 0 blue1 0 red2 255 green2 255 "
        "blue2 255\n");
    EXPECT_EQ(ColourAt(0, 0), 0u);
    EXPECT_EQ(ColourAt(0, 12), red);
    EXPECT_EQ(ColourAt(12, 12), red);
    undo_last(false);
    EXPECT_EQ(ColourAt(0, 0), blue);
    play_text(
        "maze patterned 0 patnum 0 show_solution 0 seed 0 thickness 0 red1 0 green1 0 blue1 0 red2 255 green2 255 "
        "blue2 255\n");
    EXPECT_EQ(ColourAt(0, 0), 0u);
}

TEST_F(Distortions, SketchOutlinesOnWhite)
{
    play_text("sketch sensitivity 1 smoothing 1.2 grain 0 threshold_high 0.4 threshold_low 0.1\n");
    EXPECT_EQ(ColourAt(20, 20), 0xFFFFFFu);
    EXPECT_EQ(ColourAt(150, 250), 0xFFFFFFu);
    EXPECT_LT(ColourAt(150, 199) & 0xFF, 0xA0u);
}

TEST_F(Distortions, GoOnAtTheOtherSideOfPatterns)
{
    document->wrap_on = true;
    document->wrap_kind = WrapKind::Plain;
    fill(*document, {0, 0, 400, 100}, red);
    // The blue is moved by its brightness, 50 pixels to the left.
    play_text(
        "glass_distortion scale 1 using 3 normalize 0.55 nsamples 1 inv 0 direc 0 quality 1 soften 0 map 2 behind 0\n");
    EXPECT_EQ(ColourAt(300, 590), red);
}
