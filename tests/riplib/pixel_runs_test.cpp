#include "tests/riplib/pictures.h"

using testing::Each;
using testing::ElementsAre;

namespace
{

std::vector<uint32_t> numbered(int count, uint32_t first = 1)
{
    std::vector<uint32_t> pixels;
    for (int i = 0; i < count; i++)
        pixels.push_back(first + uint32_t(i));
    return pixels;
}

} // namespace

TEST(PictureDatabase, HasWholeTilesAndRefusesImpossibleSizes)
{
    const Picture picture = make_picture(241, 240);
    EXPECT_EQ(picture->GetXTiles(), 2);
    EXPECT_EQ(picture->GetYTiles(), 1);
    for (const auto& [width, height] :
         {std::pair(0, 5), std::pair(5, 0), std::pair(136 * 240 + 1, 1), std::pair(-3, 1)}) {
        const Picture invalid = make_picture(width, height);
        EXPECT_FALSE(invalid->IsValid()) << width << " x " << height;
        EXPECT_EQ(invalid->lock_tile(0, 0, true), nullptr);
    }
    EXPECT_TRUE(make_picture(136 * 240, 136 * 240)->IsValid());
}

TEST(PixelRuns, CrossTilesAndKeepUntouchedCellsConstant)
{
    const Picture picture = make_picture(960, 240, 7);
    const auto pixels = numbered(10);
    picture->pb_put(3, 235, 10, pixels.data());
    EXPECT_EQ(row_of(*picture, 3, 235, 10), pixels);
    EXPECT_TRUE(picture->GetTileControl(2)->IsConstant());
    EXPECT_EQ(row_of(*picture, 3, 244, 2), (std::vector<uint32_t>{10, 7}));
}

TEST(PixelRuns, ReadTheConstantOutsideAndWriteNothingThere)
{
    const Picture picture = make_picture(240, 240, 7);
    const auto pixels = numbered(20);
    picture->pb_put(0, 0, 20, pixels.data());
    EXPECT_THAT(row_of(*picture, 0, -2, 4), ElementsAre(7, 7, 1, 2));
    EXPECT_THAT(row_of(*picture, 0, 300, 3), Each(7));
    EXPECT_THAT(row_of(*picture, -1, 0, 3), Each(7));
    EXPECT_THAT(row_of(*picture, 240, 0, 3), Each(7));
    EXPECT_TRUE(row_of(*picture, 0, 0, -5 + 5).empty());

    picture->pb_put(5, 230, 11, pixels.data());
    EXPECT_THAT(row_of(*picture, 5, 230, 10), Each(7)) << "a run that leaves the grid is refused whole";
    picture->pb_put_column(235, 5, 20, pixels.data());
    EXPECT_EQ(picture->GetPixel(239, 5), 5u);
}

TEST(PixelRuns, WriteColoursAndTransparencyApart)
{
    const Picture picture = make_picture(240, 240, 0x00ABCDEF);
    const uint32_t pixel = 0xFF123456;
    picture->pb_put_alpha(0, 0, 1, &pixel);
    picture->pb_put_nomask(0, 1, 1, &pixel);
    EXPECT_THAT(row_of(*picture, 0, 0, 2), ElementsAre(0xFFABCDEF, 0x00123456));
}

TEST(PixelRuns, ReadAndWriteClippedRectangles)
{
    const Picture picture = make_picture(480, 480, 0);
    const Rect area = {238, 478, 242, 482};
    const auto pixels = numbered(16);
    EXPECT_TRUE(picture->pb_put_rect(&area, pixels.data()));
    std::vector<uint32_t> read(16, 99);
    EXPECT_TRUE(picture->pb_get_rect(&area, read.data()));
    EXPECT_THAT(read, ElementsAre(1, 2, 99, 99, 5, 6, 99, 99, 9, 10, 99, 99, 13, 14, 99, 99));
}

TEST(MaskRuns, LieFourToAWordInMemoryOrder)
{
    // 2000 values wide; a constant with four different bytes reads byte by byte, too.
    const Picture mask = make_picture(500, 240, 0x04030201);
    EXPECT_EQ(mask->GetMaskPixel(0, 6), 0x03000000u);
    uint8_t values[4];
    mask->pb_get_mask_packed(0, 1, 4, values, true);
    EXPECT_THAT(values, ElementsAre(0xFD, 0xFC, 0xFB, 0xFE));

    const uint32_t words[] = {0x11000000, 0x22000000, 0x33000000};
    mask->pb_put_mask(9, 959, 3, words, 3, false);
    uint32_t read[3] = {0xABCDEF, 0xABCDEF, 0xABCDEF};
    mask->pb_get_mask(9, 959, 3, read, 3, true);
    EXPECT_THAT(read, ElementsAre(0xEEABCDEF, 0xDDABCDEF, 0xCCABCDEF));
    EXPECT_EQ(mask->GetPixel(9, 239) >> 24, 0x11u);

    mask->invert_mask_database(10, 961);
    EXPECT_EQ(mask->GetMaskPixel(9, 960), 0xDD000000u);
    EXPECT_EQ(mask->GetMaskPixel(9, 961), 0x33000000u);
}

TEST(ScanLines, PointIntoTilesAndIntoTheBufferOutside)
{
    const Picture picture = make_picture(480, 240, 7);
    std::vector<uint32_t> buffer(500);
    ScanLineIter line;
    picture->pb_get_scanline(10, -2, 484, buffer.data(), line);
    ASSERT_EQ(line.segments().size(), 4u);
    EXPECT_EQ(*line.Current(), 7u);
    line.Advance(2 + 239);
    *line.Current() = 1;
    *line.PixelAt(1) = 2;
    EXPECT_THAT(row_of(*picture, 10, 238, 4), ElementsAre(7, 1, 2, 7));
    line.Advance(1000);
    *line.Current() = 3; // one more pixel than the row has

    picture->pb_get_scanline(240, 0, 480, buffer.data(), line);
    ASSERT_EQ(line.segments().size(), 1u);
    EXPECT_EQ(line.Current(), buffer.data());
    EXPECT_EQ(RIP_instance().GetRIPInfo().locked_tiles, 0);
}

TEST(UnalignedTiles, AreTheRealTileWhereTheyCanBe)
{
    const Picture picture = make_picture(960, 480, 7);
    for (int v = 0; v < 480; v++)
        for (int h = 0; h < 960; h += 240)
            picture->pb_put(v, h, 240, numbered(240, uint32_t(v * 1000 + h)).data());
    const Rect aligned = {240, 480, 0, 0};
    EXPECT_EQ(picture->load_unaligned_tile(&aligned, false), picture->GetTileControl(6)->GetTile());
    EXPECT_TRUE(picture->GetTileControl(6)->GetTile()->IsLocked());
    const Rect unaligned = {100, 100, 0, 0};
    const ITile* tile = picture->load_unaligned_tile(&unaligned, false);
    EXPECT_EQ(tile->GetRow(0)[0], 100100u);
    EXPECT_EQ(tile->GetRow(239)[239], 339339u);
    const Rect outside = {-10, -10, 0, 0};
    tile = picture->load_unaligned_tile(&outside, false);
    EXPECT_EQ(tile->GetRow(9)[9], 7u);
    EXPECT_EQ(tile->GetRow(10)[10], 0u);
    EXPECT_EQ(make_picture(0, 0)->load_unaligned_tile(&outside, false), nullptr) << "and gives the last one back";
}

TEST(PictureDatabase, FindsTheTilesThatDifferFromItsConstant)
{
    const Picture picture = make_picture(1200, 1200, 0xFF000000);
    int top, left = -1, bottom, right;
    EXPECT_FALSE(picture->FindDatabaseTileBounds(top, left, bottom, right, 0xFFFFFFFF));
    EXPECT_EQ(top, 5);
    const uint32_t pixel = 1;
    picture->pb_put(250, 500, 1, &pixel);
    picture->pb_put(500, 250, 1, &pixel);
    EXPECT_TRUE(picture->FindDatabaseTileBounds(top, left, bottom, right, 0xFF000000));
    EXPECT_THAT((std::vector{top, left, bottom, right}), ElementsAre(1, 1, 2, 2));
}

TEST(PictureDatabase, MovesItsTilesWhenItIsResized)
{
    const Picture picture = make_picture(480, 240, 7);
    const uint32_t pixel = 1;
    picture->pb_put(0, 245, 1, &pixel);
    EXPECT_TRUE(picture->resize_database(1, -1, 0, 1));
    EXPECT_EQ(picture->GetPixel(240, 5), 1u);
    EXPECT_EQ(picture->GetTileControl(2)->GetTile()->GetBounds(), (Rect{240, 0, 480, 240}));
    EXPECT_EQ(picture->GetPixel(0, 5), 7u);
    EXPECT_FALSE(picture->resize_database(0, -2, 0, 0));
}

TEST(PictureDatabase, FillsWhatItsTilesHoldBeyondThePicture)
{
    const Picture picture = make_picture(250, 245, 7);
    picture->FillExtraData(250, 245, 9);
    EXPECT_THAT(row_of(*picture, 244, 248, 4), ElementsAre(7, 7, 9, 9));
    EXPECT_THAT(row_of(*picture, 245, 0, 480), Each(9));
    EXPECT_TRUE(picture->GetTileControl(0)->IsConstant());
}

TEST(PictureDatabase, DescribesItsTilesAsText)
{
    const Picture picture = make_picture(240, 240, 0xFF);
    EXPECT_EQ(picture->GetDataAsText(2, 1, false), "Tile: 0,0\nConst tile, const value = ff\n");
    const uint32_t pixel = 0x1A;
    picture->pb_put(0, 1, 1, &pixel);
    EXPECT_EQ(picture->GetDataAsText(2, 1, false), "Tile: 0,0\nff 1a \n");
    EXPECT_EQ(picture->GetDataAsText(2, 1, true), "Tile: 0,0\n11a\n");
}

TEST(PictureDatabase, NeedsNoMemoryForWhatItHasAlready)
{
    ITileManager& tiles = RIP_instance().GetTileManager();
    const Picture picture = make_picture(960, 480, 0xFF000000);
    const int before = tiles.get_n_tiles() - tiles.free_tiles();
    const auto in_use = [&] { return tiles.get_n_tiles() - tiles.free_tiles() - before; };
    std::vector<uint32_t> row(960, 0xFF000000);
    for (int v = 0; v < 480; v++)
        picture->pb_put(v, 0, 960, row.data());
    EXPECT_EQ(in_use(), 0);
    row[500] = 1;
    picture->pb_put(7, 0, 960, row.data());
    EXPECT_EQ(in_use(), 1);
    EXPECT_EQ(row_of(*picture, 7, 0, 960), row);
    row[500] = 0xFF000000;
    picture->pb_put(7, 0, 960, row.data());
    EXPECT_EQ(row_of(*picture, 7, 0, 960), row);
}
