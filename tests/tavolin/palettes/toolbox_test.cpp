#include "tavolin/palettes/toolbox.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/selection.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/views/toolbox_buttons.h"
#include "tavolin/views/tools/tool_table.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

// A column of buttons, 32 pixels each, with 9 pixels between its sections.
struct ToolboxOnScreen : DocumentOnScreen {
    ToolboxOnScreen()
    {
        new_tool(ToolKind::Brush);
        toolbox.SetBounds({left, 0, left + 40, 700});
        toolbox.Show(true);
        HandleEvents();
    }
    ~ToolboxOnScreen() override { new_tool(ToolKind::Brush); }

    static void HandleEvents()
    {
        EventRecord event;
        while (GetNextEvent(everyEvent, &event))
            MainDispatcher::Instance().DispatchEvent(event, nullptr);
    }

    // Holds the button of the selection tools until the others appear, and lets go over one of them.
    void HoldSelectionTools(int over)
    {
        constexpr int moment = 20, patience = 1000; // milliseconds
        screen.SetPace(moment);
        screen.MoveMouse(left + 20, selections);
        screen.PressButton(VK_LBUTTON);
        for (int passed = 0; passed < patience; passed += moment)
            screen.MoveMouse(left + 20 + passed / moment % 2, selections);
        screen.MoveMouse(left + 20 + over * 30, selections);
        screen.ReleaseButton(VK_LBUTTON);
        HandleEvents();
        screen.SetPace(0);
    }

    static constexpr int left = 700, selections = 4 + 7 * 32 + 9 + 16;
    ToolboxPalette toolbox;
};

} // namespace

TEST(Toolbox, HasAnIconAndANameForEveryTool)
{
    for (const Tools::ToolRow& row : Tools::tool_rows()) {
        TNxStringUTF8 icon;
        EXPECT_TRUE(find_resource_folder(TNxStringUTF8(("Icons/" + std::string(row.key) + ".png").c_str()), icon))
            << row.key;
        EXPECT_FALSE(StringTable::Instance().Lookup(L"Tools", TNxStringUTF8(row.key).GetWide()).starts_with(L'~'))
            << row.key;
        EXPECT_TRUE(is_tool_kind(int(row.kind))) << row.key;
    }
}

TEST_F(ToolboxOnScreen, ShowsToolsThatShareAButtonWhileItIsHeld)
{
    HoldSelectionTools(2);
    EXPECT_EQ(current_tool_kind(), ToolKind::Lasso);
    new_tool(ToolKind::Brush);
    screen.Click(left + 20, selections);
    HandleEvents();
    EXPECT_EQ(current_tool_kind(), ToolKind::Lasso) << "the button remembers it";
    new_tool(ToolKind::Brush);
    HoldSelectionTools(9);
    EXPECT_EQ(current_tool_kind(), ToolKind::Brush) << "let go beside them all";
}

TEST_F(ToolboxOnScreen, DoubleClickOnSelectionToolsSelectsWhatIsVisibleOrNothing)
{
    const int16_t button = tool_index_by_name(L"Rectangular Select Tool");
    double_click_toolbox_button(button);
    EXPECT_TRUE(picture_has_selection(document));
    EXPECT_EQ(document->mask_bounds, document->bounds) << "all of it is visible";
    double_click_toolbox_button(button);
    EXPECT_FALSE(picture_has_selection(document));
}
