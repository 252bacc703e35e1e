#include "tests/riplib/pictures.h"

namespace
{

constexpr Rect no_rect = {32767, 32767, -32767, -32767};

// One row of tiles, each with its own number in its first pixel.
class UndoTwins : public testing::Test
{
protected:
    UndoTwins()
    {
        for (uint32_t i = 0; i < 3; i++)
            put(i, 10 + i);
    }

    void put(uint32_t column, uint32_t pixel) { picture->pb_put(0, int(column) * 240, 1, &pixel); }
    uint32_t get(int column) const { return picture->GetPixel(0, column * 240); }
    uint32_t get_old(int column) const
    {
        uint32_t pixel = 0;
        twin->pb_get_combined(picture.get(), 0, column * 240, 1, &pixel);
        return pixel;
    }

    Picture picture = make_picture(960, 240);
    Picture twin = make_picture(960, 240);
};

// Pushes every tile out of memory.
void page_out()
{
    RIP_instance().GetTileManager().free_mem(int64_t(1) << 40);
}

} // namespace

TEST_F(UndoTwins, RecordACellOnceAndExchangeIt)
{
    EXPECT_EQ(twin->GetUndoneRect(), no_rect);
    EXPECT_TRUE(picture->TouchTile(twin.get(), 1, 0));
    put(1, 21);
    EXPECT_TRUE(picture->TouchTile(twin.get(), 1, 0));
    put(1, 31);
    EXPECT_EQ(get_old(1), 11u);
    EXPECT_EQ(get_old(2), 12u);
    EXPECT_EQ(twin->GetUndoneRect(), (Rect{0, 240, 240, 480}));

    Rect changed = no_rect;
    picture->SwapTileArrays(twin.get(), false, changed);
    EXPECT_EQ(changed, (Rect{0, 240, 240, 480}));
    EXPECT_EQ(get(1), 11u);
    picture->SwapTileArrays(twin.get(), false, changed);
    EXPECT_EQ(get(1), 31u);
    EXPECT_FALSE(picture->TouchTile(twin.get(), 4, 0));
}

TEST_F(UndoTwins, KeepOldPixelsThatOnlyTheDiskHas)
{
    page_out();
    EXPECT_TRUE(picture->TouchTile(twin.get(), 0, 0));
    put(0, 20);
    page_out();
    EXPECT_EQ(get(0), 20u);
    EXPECT_EQ(get_old(0), 10u);
    Rect changed = no_rect;
    picture->SwapTileArrays(twin.get(), false, changed);
    page_out();
    EXPECT_EQ(get(0), 10u);
    EXPECT_EQ(get_old(0), 20u);
}

TEST_F(UndoTwins, KeepOnlyWhatAStepReallyChanged)
{
    page_out();
    EXPECT_TRUE(picture->alias_db(true, twin.get(), 0, 0, 0, 3));
    EXPECT_EQ(twin->GetUndoneRect(), (Rect{0, 0, 240, 960}));
    put(2, 22);
    page_out();
    EXPECT_EQ(twin->cleanup_aliased_pdb(), 0);
    EXPECT_EQ(twin->GetUndoneRect(), (Rect{0, 480, 240, 720}));
    EXPECT_EQ(get(0), 10u);
    EXPECT_EQ(get(2), 22u);
    EXPECT_EQ(get_old(2), 12u);
}

TEST_F(UndoTwins, KeepTheFirstPixelsWhenAStepSavesTwice)
{
    page_out();
    EXPECT_TRUE(picture->alias_db(true, twin.get(), 0, 0, 0, 1));
    put(1, 21);
    EXPECT_TRUE(picture->alias_db(true, twin.get(), 0, 1, 0, 2));
    EXPECT_EQ(get_old(1), 11u);
    twin->cleanup_aliased_pdb();
    EXPECT_EQ(twin->GetUndoneRect(), (Rect{0, 240, 240, 480}));
}

TEST_F(UndoTwins, LeaveOtherTwinsAlone)
{
    EXPECT_TRUE(picture->alias_db(true, twin.get(), 0, 0, 0, 3));
    Picture copy = make_picture(960, 240);
    EXPECT_TRUE(picture->alias_db(false, copy.get(), 0, 0, 0, 3));
    copy.reset();
    twin->cleanup_aliased_pdb();
    EXPECT_EQ(twin->GetUndoneRect(), no_rect) << "nothing was changed";

    copy = make_picture(960, 240);
    EXPECT_TRUE(picture->alias_db(false, copy.get(), 0, 0, 0, 3));
    picture.reset();
    EXPECT_EQ(copy->GetPixel(0, 240), 11u);
}

TEST_F(UndoTwins, SurviveEachOther)
{
    page_out();
    EXPECT_TRUE(picture->alias_db(true, twin.get(), 0, 0, 0, 3));
    twin.reset();
    page_out();
    EXPECT_EQ(get(0), 10u);

    twin = make_picture(960, 240);
    EXPECT_TRUE(picture->alias_db(true, twin.get(), 0, 0, 0, 3));
    picture.reset();
    EXPECT_EQ(twin->GetPixel(0, 0), 10u);
    EXPECT_EQ(twin->cleanup_aliased_pdb(), 0);
}
