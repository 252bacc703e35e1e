#pragma once

#include "platform/toolbox/menus.h"
#include "tavolin/interface/button_item.h"

// A palette's menu opens from this button, and where the right mouse button is pressed in the palette.
class PaletteMenuButton : public ButtonItem
{
public:
    explicit PaletteMenuButton(std::wstring help, int16_t object_id = kNoObjectId);
    void Click(const EventRecord& event) override { Perform(event); } // at the press

protected:
    void Perform(const EventRecord& event) override;
};

void open_palette_menu(MenuHandle menu, Point screen_point); // may be null
