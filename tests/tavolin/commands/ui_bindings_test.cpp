#include "tavolin/commands/registered_menus.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_bindings.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <gtest/gtest.h>

namespace
{

struct Button : palette_obj {
    void SetEnabled(bool on) override { enabled = on; }
    void SetTitle(const std::wstring& text) override { title = text; }

    bool enabled = true;
    std::wstring title;
};

TEST(UiBindings, EnableAButtonWhenNoStateForbidsIt)
{
    Button button;
    const BoundControl control{0, 0, &button};
    bind_control(control, {kAlways, UiEffect::DisableUnless});
    bind_control(control, {kNever, UiEffect::DisableWhen});
    button.enabled = false;
    refresh_ui_state();
    EXPECT_TRUE(button.enabled);

    bind_control(control, {kDocumentOpen, UiEffect::DisableUnless});
    refresh_ui_state();
    EXPECT_FALSE(button.enabled);
    unbind_control(control);
}

TEST(UiBindings, RetitleAButtonUntilItEnds)
{
    Button button;
    {
        const CommandBinding binding(button, "Record Script");
        set_ui_state(kScriptIsRecorded, 1);
        EXPECT_EQ(button.title, L"Stop Recording Script...");
        set_ui_state(kScriptIsRecorded, 2); // not applicable
        EXPECT_EQ(button.title, L"Stop Recording Script...");
    }
    set_ui_state(kScriptIsRecorded, 0);
    EXPECT_EQ(button.title, L"Stop Recording Script...");
}

TEST(UiBindings, IgnoreStatesThatDoNotExist)
{
    set_ui_state(-1, 1);
    set_ui_state(ui_condition_count, 1);
    EXPECT_EQ(query_ui_condition(ui_condition_count), 2);
}

TEST(RegisteredMenus, TakeTheCommandOffTheText)
{
    std::wstring text = L"This picture|Set Clone Source";
    std::string name;
    ASSERT_TRUE(split_command_suffix(text, name));
    EXPECT_EQ(text, L"This picture");
    EXPECT_EQ(name, "Set Clone Source");

    text = L"This picture|";
    EXPECT_FALSE(split_command_suffix(text, name));
    EXPECT_EQ(text, L"This picture|");
}

TEST(RegisteredMenus, KeepBindingsBesideTheirItems)
{
    const MenuHandle menu = NewMenuUnicode(900, L"Test");
    MacInsertMenu(menu, -1);
    for (const int16_t item : {1, 2, 3})
        InsertMenuItem(menu,
                       reinterpret_cast<ConstPascal>("\x04"
                                                     "Item"),
                       item - 1);
    register_command_menu(menu);
    rename_registered_menu_item(900, 3, "Close"); // needs a document
    refresh_ui_state();
    remove_registered_menu_item(900, 1);
    remove_registered_menu_item(900, 77);
    insert_registered_menu_item(900, 50, "Close");
    EXPECT_EQ(registered_command(900, 2), "Close");
    EXPECT_EQ(registered_command(900, 3), "");
    unregister_menu(900);
    MacDeleteMenu(900);
    DisposeMenu(menu);
}

} // namespace
