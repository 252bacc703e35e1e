#include "tavolin/palettes/property_bar.h"

#include "tavolin/document/shape.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

TEST_F(DocumentOnScreen, DoubleClickOnAColourGivesShapesThatOfNewOnes)
{
    PropertyBar bar;
    bar.SetBounds({0, 0, 900, 44});
    bar.Show(true);
    shape& drawn = new_shape_from_rect(*document, {20, 20, 80, 80}, ShapeKind::Rectangle);
    const uint32_t usual = default_shape().fill_color;
    drawn.fill_color = usual ^ 0x00FF00;
    new_tool(ToolKind::ShapeSelection);
    const auto* const colour = dynamic_cast<const PaletteItem*>(find_object_by_id(objects::selected_shapes_fill_color));
    ASSERT_TRUE(colour && colour->IsShown());
    const RECT place = colour->Place();
    for (int i = 0; i < 2; ++i)
        screen.Click((place.left + place.right) / 2, (place.top + place.bottom) / 2);
    EventRecord event;
    while (GetNextEvent(everyEvent, &event))
        MainDispatcher::Instance().DispatchEvent(event, nullptr);
    EXPECT_EQ(drawn.fill_color, usual);
    undo_last(false);
    EXPECT_EQ(drawn.fill_color, usual ^ 0x00FF00);
    new_tool(ToolKind::Brush);
}

// The release of the key is heard by nobody then.
TEST_F(DocumentOnScreen, ShowsWhatATextCanBeToldAgainAfterAKeyHasClosedTheDocument)
{
    PropertyBar bar;
    bar.SetBounds({0, 0, 900, 44});
    bar.Show(true);
    new_tool(ToolKind::Text);
    const auto* const size = dynamic_cast<const PaletteItem*>(find_object_by_id(objects::text_point_size));
    ASSERT_TRUE(size && size->IsShown());
    const POINT over = OnScreen(100, 200);
    screen.MoveMouse(over.x, over.y);
    screen.PressKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_FALSE(size->IsShown()) << "the key lends the tool that moves layers";
    close_all_documents(false);
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_TRUE(size->IsShown());
    new_tool(ToolKind::Brush);
}

} // namespace
