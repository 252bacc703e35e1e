#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/transforms/alignment.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/every_layer.h"

namespace
{

struct Alignment : EveryLayer {
    static Rect Painted(const layer& object)
    {
        Rect area = {0, 0, int16_t(object.height), int16_t(object.width)};
        EXPECT_TRUE(shrink_to_content(object.pixels, area, 0xFF000000));
        return moved_rect(area, object.origin_h, object.origin_v);
    }
};

} // namespace

TEST_F(Alignment, GoesByWhatIsPaintedOnLayersOfEveryMedium)
{
    std::vector<const layer*> painted;
    for (cruiser& item : list_members<cruiser>(document->members)) {
        item.selected = item.type == CruiserType::WaterColor || item.type == CruiserType::LiquidInk;
        if (item.selected)
            painted.push_back(static_cast<const layer*>(&item));
    }
    ASSERT_EQ(painted.size(), 2u);
    const std::vector<uint32_t> drops(30, 0x00112233);
    painted[1]->pixels->pb_put(100 - painted[1]->origin_v, 300 - painted[1]->origin_h, 30, drops.data());
    const Rect water = Painted(*painted[0]), ink = Painted(*painted[1]);
    ASSERT_GT(ink.left, water.left);
    align_selected_layers(AlignTo::Start, AlignTo::Nothing);
    EXPECT_EQ(Painted(*painted[0]), water);
    EXPECT_EQ(Painted(*painted[1]), moved_rect(ink, water.left - ink.left, 0));
    undo_last(false);
    EXPECT_EQ(Painted(*painted[1]), ink);
}

TEST_F(Alignment, GoesByWhatIsPaintedInGroups)
{
    unselect_all_layers(document);
    layer* const right = AddLayer();
    right->masking_on = true;
    Stroke({At(400, 100), At(450, 150)});
    const Rect alone = Painted(*right);
    ASSERT_TRUE(group_selected_layers());
    cruiser* const group = document->current_layer;
    layer* const left = AddLayer();
    left->masking_on = true;
    Stroke({At(50, 200), At(90, 250)});
    group->selected = true;
    align_selected_layers(AlignTo::Start, AlignTo::Nothing);
    EXPECT_EQ(Painted(*right), moved_rect(alone, Painted(*left).left - alone.left, 0));
}
