#include "platform/windows/native_menu.h"

#include "platform/windows/input.h"
#include "platform/windows/native_window.h"

#include <algorithm>

HMENU CreateMenu()
{
    return new NativeMenu;
}

bool DestroyMenu(HMENU menu)
{
    delete menu;
    return menu;
}

HMENU GetMenu(HWND window)
{
    return live_window(window) && window->TopLevel() ? window->menu : nullptr;
}

bool SetMenu(HWND window, HMENU menu)
{
    if (!live_window(window))
        return false;
    window->menu = menu;
    return DrawMenuBar(window);
}

int GetMenuItemCount(HMENU menu)
{
    return menu ? int(menu->items.size()) : -1;
}

bool EnableMenuItem(HMENU menu, UINT item, UINT state)
{
    if (!menu)
        return false;
    menu->states[item] = state & (MF_GRAYED | MF_DISABLED);
    return true;
}

int TranslateAccelerator(HWND window, HACCEL accelerators, MSG* message)
{
    if (!accelerators || (message->message != WM_KEYDOWN && message->message != WM_SYSKEYDOWN))
        return 0;
    const auto held = [](int key) { return (GetKeyState(key) & 0x8000) != 0; };
    const uint8_t modifiers = uint8_t((held(VK_SHIFT) ? ACCEL_SHIFT : 0) | (held(VK_CONTROL) ? ACCEL_CONTROL : 0) |
                                      (held(VK_MENU) ? ACCEL_ALT : 0));
    const auto found = std::find_if(accelerators->keys.begin(), accelerators->keys.end(), [&](const auto& entry) {
        return entry.key == int(message->wParam) && entry.modifiers == modifiers;
    });
    if (found == accelerators->keys.end())
        return 0;
    SendMessage(window, WM_COMMAND, pack_words(found->command, 1), 0);
    return 1;
}
