#include "tavolin/palettes/restoration_palette.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/tavolin/views/document_window_fixture.h"

TEST_F(DocumentOnScreen, TheRestorationPaletteGivesItsToolsAnEdge)
{
    constexpr int left = 700, button_row = 26, edge_row = 80, soft = left + 50, hard = left + 150;
    DataBinding::DataSource<int16_t> edge("PropertyBar-Restoration-Edge", 0);
    RestorationPalette palette;
    palette.SetBounds({left, 0, left + 200, 100});
    palette.Show(true);
    const auto click = [this](int h, int v) {
        screen.Advance(1000);
        screen.Click(h, v);
        EventRecord event;
        while (GetNextEvent(everyEvent, &event))
            MainDispatcher::Instance().DispatchEvent(event, nullptr);
    };
    int place = left + 26;
    for (const ToolKind kind : {ToolKind::Cloner, ToolKind::RubberStamp, ToolKind::Dodge, ToolKind::Burn}) {
        SCOPED_TRACE(int(kind));
        new_tool(ToolKind::Brush);
        click(hard, edge_row);
        click(place, button_row);
        ASSERT_EQ(current_tool_kind(), kind);
        EXPECT_EQ(brush_in_hand().profile, DabProfile::Trapezoid) << "the edge was chosen before";
        click(soft, edge_row);
        EXPECT_EQ(brush_in_hand().profile, DabProfile::Rounded);
        place += 40;
    }
    new_tool(ToolKind::Brush);
}
