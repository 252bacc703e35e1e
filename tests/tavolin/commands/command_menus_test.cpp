#include "platform/toolbox/events.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/last_effects.h"
#include "tests/tavolin/app/scratch_folder.h"

#include <gtest/gtest.h>

namespace
{

TEST(CommandMenus, OpenSubmenusButNoBarInsideItself)
{
    ASSERT_TRUE(read_command_tables(
        get_command_item_tables(),
        ScratchFolder().Write(
            "menus.xml",
            "<t><itemData guid='Test|Menu' flyoutBarRef='TestBar'/><itemData guid='Test|Again' "
            "flyoutBarRef='TestBar'/><itemData guid='Test|More' flyoutBarRef='MoreBar'/>"
            "<commandBarData guid='TestTop'><item guidRef='Test|Menu'/><item guidRef='Test|None'/></commandBarData>"
            "<commandBarData guid='TestBar'><item guidRef='Test|Again'/><item guidRef='MenuFile|(-'/>"
            "<item guidRef='Test|More'/></commandBarData>"
            "<commandBarData guid='MoreBar'><item guidRef='MenuFile|Save'/></commandBarData></t>")));
    build_bar_menus("TestTop", BarMenus::Kept);
    const MenuPlace menu = find_menu_item("Test|Menu");
    ASSERT_TRUE(menu.menu);
    EXPECT_EQ(CountMenuItems(menu.menu), 3);
    EXPECT_FALSE(find_menu_item("Test|Again").menu);
    EXPECT_FALSE(find_menu_item("Test|None").menu);

    const MenuPlace more = find_menu_item("Test|More");
    ASSERT_EQ(CountMenuItems(more.menu), 1);
    EXPECT_EQ(get_menu_item_command(menu.menu, 3)->guid, "Test|More");
    int16_t submenu = 0;
    GetItemMark(menu.menu, 3, &submenu);
    EXPECT_EQ(submenu, more.id);
    EXPECT_FALSE(get_palette_menu(20));
    DisposeMenu(more.menu);
    DisposeMenu(menu.menu);
}

TEST(MenuShortcuts, NameTheModifiersAndTheKey)
{
    EXPECT_EQ(shortcut_menu_text(shortcut_cmd | 's'), L"\tCtrl+S");
    EXPECT_EQ(shortcut_menu_text(shortcut_shift | shortcut_alt | 0x7A10), L"\tAlt+Shift+F1");
    EXPECT_EQ(shortcut_menu_text(0x757F), L"\tDelete");
    EXPECT_EQ(shortcut_menu_text(shortcut_cmd), L"");
    EXPECT_EQ(get_shortcut_key_name(0x0300'7610), L"F4");
    EXPECT_EQ(get_shortcut_key_name(0x1234), L"");
    constexpr uint32_t umlaut = 0x9A, sharp_s = 0xA7;
    EXPECT_EQ(shortcut_menu_text(shortcut_cmd | umlaut), L"\tCtrl+\u00D6");
    EXPECT_EQ(get_shortcut_key_name(umlaut), L"\u00D6");
    EXPECT_EQ(get_shortcut_key_name(sharp_s), L"\u00DF");
}

TEST(LastEffects, RememberTwoDifferentOnes)
{
    store_last_effect("MenuFocus|Soften");
    store_last_effect("MenuFocus|Sharpen");
    store_last_effect("MenuFocus|Sharpen");
    store_last_effect("");
    EXPECT_EQ(last_effect(), "MenuFocus|Sharpen");
    EXPECT_EQ(second_last_effect(), "MenuFocus|Soften");
    EXPECT_EQ(find_command("MenuEffects|Last_Effect")->State().title, L"Sharpen...");
}

} // namespace
