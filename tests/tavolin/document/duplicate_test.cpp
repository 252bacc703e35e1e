#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/layers/layer_copies.h"

namespace
{

using DuplicateDocument = DocumentTest;

TEST_F(DuplicateDocument, LooksTheSameAndHasNoName)
{
    document->SetFilePath("/pictures/first.riff");
    add_layer({10, 20, 110, 220}, 0x8000FF00);
    const Owned<canvas> copy(document->Duplicate());
    ASSERT_TRUE(copy);
    EXPECT_TRUE(std::string(copy->file_name).empty());
    EXPECT_EQ(list_count(&copy->members), 1);

    std::vector<uint32_t> row(600), copied(600);
    composite_row(document.get(), 50, 0, 600, row.data());
    composite_row(copy.get(), 50, 0, 600, copied.data());
    EXPECT_EQ(copied, row);
}

using DuplicateLayer = DocumentTest;

using DuplicateWetLayer = Painter;

TEST_F(DuplicateWetLayer, KeepsPaintThatIsStillWet)
{
    layer* const source = AddLayer();
    source->digital_wet = new DigitalWet(source, 0, true);
    const int row = 50 - source->origin_v, column = 60 - source->origin_h;
    const uint32_t wet = 0x80203040;
    source->digital_wet_plane->pb_put(row, column, 1, &wet);
    source->digital_wet->SetWetRect(source);

    const Owned<cruiser> made(copy_layer_to_new_layer(source));
    ASSERT_TRUE(made);
    uint32_t dry = 0, painted = 0, copied = 0;
    read_layer_row(source, row, column + 1, 1, &dry);
    read_layer_row(source, row, column, 1, &painted);
    read_layer_row(static_cast<const layer*>(made.get()), row, column, 1, &copied);
    EXPECT_NE(painted, dry);
    EXPECT_EQ(copied, painted);
}

TEST_F(DuplicateLayer, LeavesItsMethodToTheFirstBrushAndKeepsItsLink)
{
    layer* const source = add_layer({10, 20, 110, 220}, clear);
    source->auto_method = true;
    source->link_url = L"https://example.org";
    source->flags |= cruiser_flag::has_link | cruiser_flag::link_circle;
    const Owned<cruiser> copy(copy_layer_to_new_layer(source));
    EXPECT_TRUE(dynamic_cast<layer&>(*copy).auto_method);
    EXPECT_EQ(copy->link_url, source->link_url);
    EXPECT_EQ(copy->flags, source->flags);
}

TEST_F(DuplicateLayer, CountsAsAnotherOwnerOfAPlacedPicture)
{
    layer* const source = add_layer({10, 20, 110, 220});
    source->reference_source = new_layer(10, 10, 0);
    const Owned<cruiser> copy(copy_layer_to_new_layer(source));
    EXPECT_EQ(source->reference_source->use_count, 2);
}

} // namespace
