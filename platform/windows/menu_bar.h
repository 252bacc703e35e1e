#pragma once

#include "platform/screen/surface.h"
#include "platform/windows/handles.h"

// The menu bar of the main frame, as whoever builds the menus supplies it. It lies above the client area
// and takes part in hit tests (HTMENU), painting and keyboard access.
class MenuBar
{
public:
    virtual ~MenuBar() = default;
    virtual int Height(int width) = 0;
    virtual void Draw(HDC context, const RECT& place) = 0; // context of the whole window
    virtual void Press(POINT screen_point) = 0;            // runs until the menu is closed
    virtual bool OpenByKey(wchar_t letter) = 0;            // Alt and a letter; 0: Alt or F10 alone
};

// Not owned; null takes the bar away.
void set_menu_bar(HWND frame, MenuBar* bar);
