#include "tavolin/cloning/auto_clone.h"

#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layers.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/painting/painter.h"

#include <algorithm>
#include <cstdlib>

namespace
{

struct AutoClone : Painter {
    AutoClone() { clone_points().clone_source = source; }
    ~AutoClone() override
    {
        clone_points() = {};
        release_cruiser(source);
    }
    canvas* const source = new_document(300, 600, L"", 0x2060A0, false);
};

TEST_F(AutoClone, LaysDabsOfTheSourceAsOneStep)
{
    const std::vector<uint32_t> before = Pixels(*document);
    BrushVariant brush = PlainBrush();
    brush.clone_sample = true;
    brush.radius = 12;
    Use(brush);
    auto_clone(200);
    const std::vector<uint32_t> painted = Pixels(*document);
    EXPECT_GT(std::ranges::count_if(painted, [](uint32_t pixel) { return (pixel >> 16 & 0xFF) < 0x60; }), 5000);
    EXPECT_EQ(document->history.undo.size(), 1u);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), before);
}

TEST_F(AutoClone, LeavesAClickInTheSourceToThePaintersNextStroke)
{
    constexpr uint32_t left = 0xC02020, right = 0x2060A0;
    fill_picture_rect(source, {0, 0, 300, 300}, left, true, false);
    BrushVariant brush = PlainBrush();
    brush.clone_sample = true;
    brush.clone_type = CloneType::NormalClone1;
    brush.radius = 12;
    current_variant() = brush;
    apply_chosen_variant(false);
    reset_clone_point_state();
    add_clone_point({50, 500});
    clone_points().destinations_pending = 1;
    auto_clone(500);
    int in_place = 0, elsewhere = 0;
    for (int v = 0; v < 300; ++v)
        for (int h = 0; h < 600; ++h) {
            const uint32_t pixel = Pixel(h, v);
            const int warmth = int(pixel >> 16 & 0xFF) - int(pixel & 0xFF); // white has none
            if (std::abs(h - 300) > 30 && warmth != 0)
                ++((warmth > 0) == (h < 300) ? in_place : elsewhere);
        }
    EXPECT_GT(in_place, 10000);
    EXPECT_EQ(elsewhere, 0);
    undo_last(false);
    Stroke({At(50, 50), At(80, 50)});
    EXPECT_EQ(Pixel(60, 50), right);
}

TEST_F(AutoClone, CoversAPictureThatIsTooLargeForTheMemoryBlockByBlock)
{
    constexpr int side = 1900, part = side / 4;
    ITileManager& tiles = ITileManager::instance();
    tiles.SetPhysicalMemory(0x1000000);
    canvas* const large = new_document(side, side, L"", 0xFFFFFF, false);
    canvas* const copied = new_document(side, side, L"", 0x2060A0, false);
    set_current_document(large);
    clone_points().clone_source = copied;
    BrushVariant brush = PlainBrush();
    brush.clone_sample = true;
    brush.radius = 30;
    Use(brush);
    auto_clone(2000);
    for (int v = 0; v < side - part; v += part)
        for (int h = 0; h < side - part; h += part) {
            int painted = 0;
            for (int i = 0; i < part; ++i)
                painted += (large->pixels->GetPixel(v + i, h + i) & 0xFFFFFF) != 0xFFFFFF;
            EXPECT_GT(painted, part / 4) << v << ' ' << h;
        }
    set_current_document(document);
    clone_points().clone_source = source;
    release_cruiser(large);
    release_cruiser(copied);
    tiles.SetPhysicalMemory(uint64_t(4) << 30);
}

TEST_F(AutoClone, CountsTheTilesAndOneRowAndColumnMore)
{
    struct Case {
        Rect area;
        int tiles;
    };
    for (const Case& test : {Case{{0, 0, 240, 240}, 4}, Case{{0, 0, 241, 241}, 9}, Case{{-50, -50, 10, 10}, 4},
                             Case{{400, 0, 500, 100}, 0}})
        EXPECT_EQ(count_touched_tiles(test.area, *document), test.tiles) << test.area.bottom;
}

TEST(BlockGrid, LeavesOutWhatTheDivisionLeavesOver)
{
    const BlockGrid grid = {3, 2};
    const Rect area = {10, 0, 110, 250}, last = grid.Block(area, 5);
    EXPECT_EQ(last.left, 166);
    EXPECT_EQ(last.right, 249);
    EXPECT_EQ(last.top, 60);
    EXPECT_EQ(last.bottom, 110);
}

} // namespace
