#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/document/wet_area.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/effects/mosaic/mosaic_rendering.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/effects/mosaic/tile_selection.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"

#include "platform/drawing/graphics.h"

namespace
{

constexpr int32_t one = 65536;

struct MosaicTest : DocumentTest {
    MosaicTest()
    {
        session_init();
        current_colors().main.rgb = red;
        mosaic_tool() = {};
        TileSettings& even = mosaic_tool().settings;
        even.cut_variation = even.length_variation = even.width_variation = even.grout_variation = 0;
        mosaic_start_canvas(*document, grout);
    }
    ~MosaicTest() override { mosaic_tool() = {}; }

    void LayRow(int left, int right, int v)
    {
        MosaicStep step(*document);
        TileStroke stroke(step, {left * one, v * one});
        stroke.To({right * one, v * one}, one);
    }
    const MosaicTile& Tile(size_t i) const { return *mosaic.Tiles()[i]; }
    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    static constexpr uint32_t grout = 0x808080, red = 0xFF0000;
    Mosaic& mosaic = mosaic_of(*document);
    ShownPixels view{*document};
};

} // namespace

TEST_F(MosaicTest, LaysEvenTilesWithGroutBetweenThem)
{
    LayRow(10, 112, 50);
    ASSERT_EQ(mosaic.TileCount(), 10);
    const TNxRect& first = Tile(0).shape.Bounds();
    EXPECT_NEAR(first.left, 12 * one, one / 100);
    EXPECT_NEAR(first.right, 20 * one, one / 100);
    EXPECT_EQ(first.top, 45 * one);
    EXPECT_EQ(first.bottom, 55 * one);
    EXPECT_NEAR(Tile(9).shape.Bounds().left, 102 * one, one / 100);
    EXPECT_EQ(ColourAt(50, 15), red);
    EXPECT_EQ(ColourAt(50, 21), grout);
    EXPECT_EQ(mosaic.settings.size(), 1u);
    mosaic_tool().settings.width = 0;
    LayRow(10, 112, 150);
    EXPECT_EQ(mosaic.TileCount(), 10);
}

TEST_F(MosaicTest, LiesOnWetPaint)
{
    wet_area(*document, {10, 10, 100, 100});
    mosaic_start_canvas(*document, grout);
    LayRow(10, 112, 50);
    std::vector<uint32_t> row(112);
    composite_row(document.get(), 50, 0, 112, row.data());
    EXPECT_EQ(row[15] & 0xFFFFFF, red);
    EXPECT_EQ(row[21] & 0xFFFFFF, grout);
    undo_last(false);
    undo_last(false);
    EXPECT_TRUE(has_wet_paint(*document));
}

TEST_F(MosaicTest, CutsTilesWhereOthersLie)
{
    LayRow(10, 112, 50);
    LayRow(10, 112, 58);
    EXPECT_EQ(mosaic.TileCount(), 20);
    for (size_t i = 10; i < 20; ++i)
        EXPECT_NEAR(Tile(i).shape.Bounds().top, 57 * one, one / 100);
    LayRow(10, 112, 50);
    EXPECT_EQ(mosaic.TileCount(), 20) << "nothing is free there";
}

TEST_F(MosaicTest, TakesEachChangeBackInOneStep)
{
    LayRow(10, 112, 50);
    const OwnedTile third = mosaic.TileAt({36 * one, 50 * one});
    ASSERT_TRUE(third);
    {
        MosaicStep step(*document);
        step.Colour(third, 0x00FF00);
        step.Colour(third, 0x0000FF);
    }
    {
        MosaicStep step(*document);
        step.Erase(third);
    }
    EXPECT_EQ(ColourAt(50, 36), grout);
    undo_last(false);
    EXPECT_EQ(mosaic.Tiles()[2], third) << "in its old place";
    EXPECT_EQ(ColourAt(50, 36), 0x0000FFu);
    undo_last(false);
    EXPECT_EQ(third->colour, red);
    EXPECT_EQ(ColourAt(50, 36), red);
    undo_last(false);
    EXPECT_EQ(mosaic.TileCount(), 0);
    EXPECT_EQ(ColourAt(50, 15), grout);
    undo_last(false);
    EXPECT_EQ(ColourAt(50, 15), 0xFFFFFFu) << "the picture before the mosaic";
    for (int i = 0; i < 4; ++i)
        redo_last();
    EXPECT_EQ(mosaic.TileCount(), 9);
    EXPECT_EQ(third->colour, 0x0000FFu);
    EXPECT_EQ(ColourAt(50, 36), grout);
}

TEST_F(MosaicTest, KeepsTilesAwayFromTheEdgeWhenAsked)
{
    EXPECT_TRUE(respect_edge(*document, true));
    EXPECT_EQ(mosaic.TileCount(), 0);
    LayRow(10, 112, 4);
    EXPECT_NEAR(Tile(4).shape.Bounds().top, 2 * one, one / 100);
    EXPECT_FALSE(respect_edge(*document, true)) << "there are tiles already";
    EXPECT_TRUE(respect_edge(*document, false));
}

TEST_F(MosaicTest, FillsSelectionsRingByRing)
{
    make_oval_selection(document.get(), {100, 100, 300, 300}, SelectionMode::Replace);
    mosaic_tiles_along_selection(*document);
    const int along = mosaic.TileCount();
    EXPECT_NEAR(along, 63, 3); // of 10 pixels each
    undo_last(false);
    EXPECT_EQ(mosaic.TileCount(), 0) << "one step";
    mosaic_fill_selection_rows(*document);
    EXPECT_GT(mosaic.TileCount(), 3 * along);
    for (const OwnedTile& tile : mosaic.Tiles()) {
        EXPECT_GT(tile->shape.Bounds().left, 98 * one);
        EXPECT_LT(tile->shape.Bounds().bottom, 302 * one);
    }
    undo_last(false);
    select_shape(document.get(), Path().Ellipse({100, 100, 200, 200}), SelectionMode::Replace);
    mosaic_tiles_along_selection(*document);
    EXPECT_NEAR(mosaic.TileCount(), along, 10) << "without paths";
}

TEST_F(MosaicTest, FillsEveryPartOfASelectionWithRows)
{
    make_rectangle_selection(document.get(), {50, 50, 150, 350}, SelectionMode::Replace);
    make_rectangle_selection(document.get(), {50, 190, 90, 210}, SelectionMode::Subtract);
    make_rectangle_selection(document.get(), {100, 190, 150, 210}, SelectionMode::Subtract); // a bridge stays
    mosaic_fill_selection_rows(*document);
    const auto tiles_between = [&](int left, int right) {
        return std::ranges::count_if(mosaic.Tiles(), [&](const OwnedTile& tile) {
            return tile->shape.Middle().x > left * one && tile->shape.Middle().x < right * one;
        });
    };
    EXPECT_GT(tiles_between(80, 160), 30);
    EXPECT_GT(tiles_between(240, 320), 30);
    EXPECT_LE(tiles_between(195, 205), 1) << "cut out";
}

TEST_F(MosaicTest, ReadsAndPlaysItsScripts)
{
    const std::string tile =
        "  mosaic_tile color red 0 green 0 blue 255 width 10.00 length  8.00 pressure  0.50 grout  2.00 "
        "random_cut  0.00 random_width  0.00 random_length  0.00 random_grout  0.00 n_pts 3 "
        "n_out_pts 3\n";
    std::string laying = "lay_tiles tiles 1 length 100\n" + tile;
    for (const char* const place : {"x 100.00 y 100.00", "x 140.00 y 100.00", "x 100.00 y 140.00", "x 98.00 y 98.00",
                                    "x 146.00 y 98.00", "x 98.00 y 146.00"})
        laying += std::string("    mosaic_tile_boundary_point ") + place + '\n';
    laying += "end_lay_tiles\n";
    const std::string colouring = "color_tiles tiles 2\n"
                                  "  tile_location x 110.00 y 110.00 color red 1 green 2 blue 3\n"
                                  "  tile_location x 300.00 y 110.00 color red 1 green 2 blue 3\n"
                                  "end_color_tiles\n";
    const std::string erasing = "erase_tiles tiles 1\n  tile_location x 110.00 y 110.00\nend_erase_tiles\n";
    for (const std::string& text :
         {laying, colouring, erasing, std::string("lay_tiles tiles 0 length 12\nend_lay_tiles\n"),
          std::string("init_mosaic grout_color red 1 green 2 blue 3\n"),
          std::string("grout_color_change red 1 green 2 blue 3\n"), std::string("respect_edge is 1\n"),
          std::string("reset_mosaic\n"), std::string("rerender_mosaic\n"), std::string("render_tiles_into_mask\n"),
          std::string("alloc_fd\n")})
        EXPECT_EQ(text_of(*script_of(text)), text);

    play_text(laying);
    EXPECT_EQ(ColourAt(110, 110), 0x0000FFu);
    play_text(colouring);
    EXPECT_EQ(ColourAt(110, 110), 0x010203u);
    play_text("grout_color_change red 9 green 9 blue 9\n");
    EXPECT_EQ(ColourAt(139, 139), 0x090909u);
    EXPECT_EQ(ColourAt(110, 110), 0x010203u);
    play_text(erasing);
    EXPECT_EQ(mosaic.TileCount(), 0);
    undo_last(false);
    play_text("reset_mosaic\n");
    EXPECT_EQ(ColourAt(110, 110), 0x090909u);
    undo_last(false);
    EXPECT_EQ(mosaic.TileCount(), 1);
}

TEST_F(MosaicTest, ComesBackFromItsBlock)
{
    LayRow(10, 112, 50);
    std::vector<uint8_t> block = mosaic_write_block(*document);
    const Owned<canvas> read(new_document(400, 600, "", 0x123456, false));
    mosaic_read_block(*read, block);
    const Mosaic& copy = mosaic_of(*read);
    ASSERT_EQ(copy.TileCount(), 10);
    EXPECT_EQ(copy.Tiles()[4]->shape.Points(), Tile(4).shape.Points());
    EXPECT_EQ(copy.Tiles()[4]->outline.Points(), Tile(4).outline.Points());
    EXPECT_EQ(*copy.SettingsOf(*copy.Tiles()[4]), mosaic_tool().settings);
    EXPECT_EQ(grout_colour_of(*read), 0x123456u) << "what stands between the tiles";

    block.resize(block.size() - 5);
    const Owned<canvas> cut(new_document(400, 600, "", 0, false));
    mosaic_read_block(*cut, block);
    EXPECT_EQ(mosaic_of(*cut).TileCount(), 9) << "those before the end";
}

// Which files do not tell.
TEST_F(MosaicTest, FindsTheColourOfItsGroutWhenItIsOpenedAgain)
{
    constexpr uint32_t brown = 0x5A321E;
    const auto open_again = [this] { mosaic.grout_colour.reset(); };
    for (const int joint : {1, 2, 3}) {
        SCOPED_TRACE(joint);
        mosaic_tool().settings.grout = joint * one;
        mosaic_start_canvas(*document, brown);
        make_rectangle_selection(document.get(), document->Whole(), SelectionMode::Replace);
        mosaic_fill_selection_rows(*document);
        open_again();
        EXPECT_EQ(grout_colour_of(*document), brown);

        ASSERT_TRUE(set_canvas_area(document.get(), {200, 200, 300, 300})); // many tiles lie outside now
        open_again();
        EXPECT_EQ(grout_colour_of(*document), brown);
        open_again();
        reset_mosaic(*document);
        EXPECT_EQ(ColourAt(50, 50), brown) << "as it was between the tiles";
        undo_last(false);
        undo_last(false);
        reset_mosaic(*document);
    }
}

TEST_F(MosaicTest, FollowsTheCanvas)
{
    LayRow(10, 112, 50);
    const auto expect_at_first_tile = [&](int v, int h) {
        EXPECT_EQ(ColourAt(v, h), red);
        EXPECT_EQ(mosaic.TileAt({h * one, v * one}), mosaic.Tiles()[0]);
        undo_last(false);
        EXPECT_EQ(mosaic.TileAt({15 * one, 50 * one}), mosaic.Tiles()[0]);
    };
    ASSERT_TRUE(resize_document(*document, 2));
    EXPECT_EQ(mosaic.settings[0].settings.width, 20 * one);
    expect_at_first_tile(100, 30);
    ASSERT_TRUE(set_canvas_area(document.get(), {-7, -9, 400, 600}));
    expect_at_first_tile(57, 24);
    rotate_canvas(180);
    expect_at_first_tile(349, 584);
}

TEST_F(MosaicTest, SelectsNeighboursOfAColourFamily)
{
    LayRow(10, 112, 50);
    for (const size_t other : {3, 6})
        mosaic.Tiles()[other]->colour = 0x00FF00;
    ColourFamily family;
    family.Add(0xFF0000);
    family.Add(0xE00008);
    select_family(mosaic, mosaic.Tiles()[4], family);
    std::string selected;
    for (const OwnedTile& tile : mosaic.Tiles())
        selected += tile->selected ? 'x' : '.';
    EXPECT_EQ(selected, "....xx....");
    EXPECT_FALSE(family.Has(0x0000FF));
}

TEST_F(MosaicTest, FindsTheTilesAroundAPlaceAmongMany)
{
    for (int v = -20; v < document->height + 20; v += 20)
        LayRow(-40, document->width + 40, v);
    TileGrid grid(*document);
    for (const TNxRect& place : {TNxRect{-30 * one, -30 * one, 5 * one, 5 * one},
                                 {60 * one, 60 * one, 70 * one, 70 * one},
                                 {0, 0, document->width * one, document->height * one}}) {
        std::vector<const MosaicTile*> expected;
        for (const OwnedTile& tile : mosaic.Tiles())
            if (bounds_meet(tile->outline.Bounds(), place))
                expected.push_back(tile.get());
        EXPECT_FALSE(expected.empty());
        EXPECT_EQ(grid.Around(place), expected);
    }
}
