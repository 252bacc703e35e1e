#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/guide_changes.h"
#include "tavolin/document/layer.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/palettes/composition_items.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_commands.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/menu_commands.h"
#include "tests/tavolin/painting/painter.h"

#include <gtest/gtest.h>
#include <set>

namespace
{

class ShippedCommands : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(ReloadCommandTables()); }
};

TEST_F(ShippedCommands, HaveOneKeyAndNumberEach)
{
    std::set<std::string> keys;
    std::set<int> numbers;
    for (const CommandRows& rows : command_rows())
        for (const CommandTableRow& row : rows) {
            EXPECT_TRUE(keys.insert(row.key).second) << row.key;
            EXPECT_TRUE(row.number == no_command_number || numbers.insert(row.number).second) << row.key;
            EXPECT_TRUE(find_command_item(row.key)) << row.key;
        }
}

TEST_F(ShippedCommands, StandBehindEveryMenuItemAndShortcut)
{
    const auto is_known = [](const std::string& key) {
        const CommandItem* item = find_command_item(key);
        return key == command_bar_line || find_command(key) || (item && !item->flyoutBarRef.empty());
    };
    for (const CommandBar& bar : get_command_item_tables().commandBars)
        for (const std::string& key : bar.items) {
            EXPECT_TRUE(is_known(key)) << key;
            EXPECT_TRUE(key == command_bar_line || lookup_menu_string(key).find(L'|') == std::wstring::npos) << key;
        }
    for (const auto& [name, table] : get_command_item_tables().tables)
        for (const auto& [code, key] : table)
            EXPECT_TRUE(find_command(key)) << key;
}

TEST(MenuBar, StaysGreyUntilTheOuterDialogEnds)
{
    const CommandTableRow& quit = *find_command("MenuFile|Exit");
    {
        const ModalMenuBar outer;
        {
            const ModalMenuBar inner;
        }
        EXPECT_FALSE(quit.State().enabled);
        EXPECT_FALSE(ExecuteCommandByKey(quit.key));
    }
    EXPECT_TRUE(quit.State().enabled);
}

TEST(CommandNames, AreExact)
{
    EXPECT_EQ(FindMenuCommandIdByName("Adjust Colors"), 10);
    EXPECT_EQ(FindMenuCommandIdByName("adjust colors"), -1);
    EXPECT_EQ(GetCommandKeyById(607), "MenuEdit|Undo");
    EXPECT_EQ(GetCommandKeyById(no_command_number), "");
}

TEST(Commands, ThatNobodyKnowsDoNotRun)
{
    EXPECT_FALSE(ExecuteCommandByKey("MenuFile|Nothing"));
    EXPECT_FALSE(ExecuteCommandByKey("MenuFile|Close")); // no document is open
}

// A button or slider as DoMenuCommand meets it.
struct Sender : palette_obj {
    explicit Sender(int16_t id) : id(id) {}
    int16_t ObjectId() const override { return id; }
    bool HasStateValue() const override { return true; }
    bool HasFixedValue() const override { return true; }
    bool GetState() const override { return !auto_select_layer(); }
    Fixed GetFixedValue() const override { return 0x4000; }
    const int16_t id;
};

using ValueCommands = Painter;

TEST_F(ValueCommands, TakeTheirValuesFromWhoSendsThem)
{
    const bool before = auto_select_layer();
    uint8_t name[64];
    string_to_pstring("Toggle Auto Select Layer", name);
    Sender box(3);
    DoMenuCommand(name, nullptr, 0, 0);
    EXPECT_EQ(auto_select_layer(), before);
    DoMenuCommand(name, &box, 0, 0);
    EXPECT_EQ(auto_select_layer(), !before);
    set_auto_select_layer(before);

    string_to_pstring("No command of this name", name);
    Sender opacity(75);
    DoMenuCommand(name, &opacity, 0, 0);
    EXPECT_EQ(brush_opacity(), 0.25f);
}

TEST_F(ValueCommands, AreGreyWhileTheyCouldDoNothing)
{
    new_tool(ToolKind::Text);
    text_set_string(*add_text_layer(*document, {})->text, L"No letter is selected");
    for (const char* key : {"MenuEdit|Copy", "MenuEdit|Cut", "MenuFile|Capture_Dab", "MenuOther|First_FrameNode",
                            "MenuOther|Next_FrameNode", "MenuUnknown|DeleteStroke", "MenuWindow|Next_Canvas"})
        EXPECT_FALSE(is_command_key_enabled(key)) << key;
    select_all_edited_text();
    EXPECT_TRUE(is_command_key_enabled("MenuEdit|Copy"));
    new_tool(ToolKind::Brush);
}

// A lock keeps paint out, not the history shut.
TEST_F(ValueCommands, TakeStrokesBackWhileALockedLayerIsChosen)
{
    layer* const painted = AddLayer();
    Stroke({At(50, 150), At(550, 150)});
    painted->flags |= cruiser_flag::locked;
    EXPECT_TRUE(ExecuteCommandByKey("MenuEdit|Undo"));
    EXPECT_TRUE(document->history.undo.empty());
    EXPECT_TRUE(ExecuteCommandByKey("MenuEdit|Redo"));
    EXPECT_FALSE(document->history.undo.empty());
    EXPECT_FALSE(is_command_key_enabled("MenuEdit|Redo"));
}

TEST_F(ValueCommands, SetCompositionGuidesThroughTheirControls)
{
    const std::vector<PropertyItem> controls = make_composition_items();
    for (const PropertyItem& control : controls)
        register_interface_object(true, control.item->ObjectId(), control.item.get());
    update_layout_grid_controls(false);
    const auto send = [](const char* command, palette_obj* sender) {
        uint8_t name[64];
        string_to_pstring(command, name);
        DoMenuCommand(name, sender, 0, 0);
    };
    Sender quarter(461);
    const LayoutGridParam& guide = current_layout_grid_param();
    send("Set Layout Grid Vertical", &quarter);
    EXPECT_EQ(guide.vertical_divisions, 3) << "of a hidden guide";
    send("Enable Layout Grid", nullptr);
    EXPECT_TRUE(guide.shown);
    send("Set Layout Grid Vertical", &quarter);
    EXPECT_EQ(guide.vertical_divisions, 1) << "the least";
    send("Enable Layout Grid", nullptr);
    EXPECT_FALSE(guide.shown);
}

} // namespace
