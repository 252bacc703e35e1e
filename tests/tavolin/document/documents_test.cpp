#include "tavolin/document/documents.h"

#include "tests/tavolin/document/document_fixture.h"

#include "riplib/picture_database.h"
#include "tavolin/document/channels.h"

namespace
{

struct Documents : DocumentTest {
};

TEST_F(Documents, HaveOneToManyPixelsASide)
{
    for (const int side : {0, -1, 16383, 65537}) {
        EXPECT_EQ(new_document(side, 10, "", 0, false), nullptr) << side;
        EXPECT_EQ(new_document(10, side, "", 0, false), nullptr) << side;
    }
    const Owned<canvas> largest(new_document(16382, 16382, "", 0x00FFFFFF, false));
    ASSERT_TRUE(largest);
    EXPECT_EQ(largest->pixels->GetPixel(16381, 16381), 0x00FFFFFFu);
}

TEST_F(Documents, TakeNameAndFolderFromTheirPath)
{
    const Owned<canvas> document(new_document(10, 10, "/home/painter/pears.rif", 0, false));
    EXPECT_EQ(document->name, TNxStringUTF8("pears.rif"));
    EXPECT_EQ(document->GetFolder(), TNxStringUTF8("/home/painter/"));
    EXPECT_EQ(document->GetFilePath(), TNxStringUTF8("/home/painter/pears.rif"));
}

TEST_F(Documents, ShareADatabaseThatTheyAreGiven)
{
    const Owned<canvas> first(new_document(10, 20, "", 0x00112233, false));
    const Owned<canvas> second(new_canvas(10, 20, "", first->pixels, 0, false));
    EXPECT_EQ(database_ref_get(second->pixels), database_ref_get(first->pixels));
}

TEST_F(Documents, AResetToTheSameSizeOnlyForgetsTheHistory)
{
    add_layer({0, 0, 10, 10});
    EXPECT_EQ(reset_current_canvas(document->height, document->width, false), document.get());
    EXPECT_FALSE(list_is_empty(&document->members));
}

TEST_F(Documents, AResetToAnotherSizeEmptiesTheDocument)
{
    add_layer({0, 0, 10, 10});
    new_mask_channel(document.get(), document.get(), "kept?");
    const uint32_t paper = document->pixels->GetConstValue();
    ASSERT_EQ(reset_current_canvas(300, 500, false), document.get());
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_TRUE(list_is_empty(&document->mask_channels));
    EXPECT_EQ(channel_item_count(document.get()), 1);
    EXPECT_EQ(document->bounds, (Rect{0, 0, 300, 500}));
    EXPECT_EQ(document->pixels->GetXTiles(), 3);
    EXPECT_EQ(document->pixels->GetConstValue(), paper);
}

TEST_F(Documents, AResetToAnImpossibleSizeChangesNothing)
{
    add_layer({0, 0, 10, 10});
    EXPECT_EQ(reset_current_canvas(20000, 500, true), nullptr);
    EXPECT_FALSE(list_is_empty(&document->members));
}

TEST_F(Documents, TakeNoLayerThatReachesTooFar)
{
    EXPECT_EQ(new_layer_for_rect(document.get(), {0, -100, 10, 32600}, clear), nullptr);
}

TEST_F(Documents, APictureLivesUntilItsLastOwnerLetsGo)
{
    layer* shared = new_layer(10, 10, 0);
    shared->use_count = 2;
    shared->Release();
    EXPECT_EQ(shared->use_count, 1);
    shared->Release();
}

TEST_F(Documents, TilesDisposedAtOnceAreGoneForEverybodyWhoSharesThem)
{
    const picture_database other = document->pixels;
    EXPECT_TRUE(database_ref_is_valid(other));
    document.reset();
    EXPECT_FALSE(database_ref_is_valid(other));
    EXPECT_EQ(database_ref_get(other), nullptr);
}

} // namespace
