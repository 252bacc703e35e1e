#include "tavolin/materials/nozzle.h"

#include "riplib/picture_database.h"
#include "tavolin/document/layer.h"
#include "tests/tavolin/views/document_window_fixture.h"

using Nozzle = DocumentOnScreen;

TEST_F(Nozzle, HasACellForEachLayerAsItLooks)
{
    constexpr uint32_t red = 0xFF0000, blue = 0x0000FF;
    const auto add_square = [this](int16_t side, uint32_t colour) {
        layer* const square = AddLayer();
        const std::vector<uint32_t> row(size_t(side), colour);
        for (int v = 0; v < side; ++v)
            square->pixels->pb_put(100 - square->origin_v + v, 100 - square->origin_h, side, row.data());
        square->opacity = 0xFFFF;
        square->masking_on = true;
    };
    add_square(20, red);
    add_square(10, blue);
    ASSERT_TRUE(make_nozzle_from_layers());

    const StructuredCloneParams& nozzle = current_nozzle();
    EXPECT_EQ(nozzle.width, 20);
    EXPECT_EQ(nozzle.height, 20);
    EXPECT_EQ(nozzle.rank_counts[0], 2);
    const auto pixel = [&](int h, int v) { return nozzle.nozzle->pixels->GetPixel(v, h); };
    EXPECT_EQ(pixel(0, 0), red);
    EXPECT_EQ(pixel(30, 10), blue); // in the middle of its cell
    EXPECT_EQ(pixel(22, 10) >> 24, 0xFFu);
    EXPECT_EQ(current_document(), document);
    EXPECT_EQ(open_documents().size(), 2u); // the nozzle waits to be saved
}
