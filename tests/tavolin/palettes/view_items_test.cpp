#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/views/view_zoom.h"
#include "tests/tavolin/views/document_window_fixture.h"

// Also those that are in no list of steps.
TEST_F(DocumentOnScreen, TellsEachZoomInThePropertyBar)
{
    PropertyBar bar;
    bar.SetBounds({0, 0, 900, 44});
    bar.Show(true);
    new_tool(ToolKind::Magnifier);
    const auto* const list = dynamic_cast<const PaletteItem*>(find_object_by_id(objects::zoom_factor));
    ASSERT_TRUE(list && list->IsShown());
    const auto shown_at = [&](double zoom) {
        set_view_scale(Fixed(zoom * 0x10000), Area());
        screen.RunUntilIdle();
        std::vector<uint32_t> pixels;
        for (int32_t y = list->Place().top; y < list->Place().bottom; ++y)
            for (int32_t x = list->Place().left; x < list->Place().right; ++x)
                pixels.push_back(screen.Pixel(x, y));
        return pixels;
    };
    const std::vector<uint32_t> whole = shown_at(1);
    EXPECT_NE(shown_at(0.41), whole);
    EXPECT_EQ(shown_at(1), whole);
    new_tool(ToolKind::Brush);
}
