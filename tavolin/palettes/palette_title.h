#pragma once

#include "tavolin/interface/palette_window.h"
#include "tavolin/palettes/palette_table.h"

// What a palette is held by: its name with buttons to fold it to that line, for its menu and to close it. Toolbox and
// bars have a narrow grip instead.
class PaletteTitle : public PaletteWindow
{
public:
    struct Actions {
        std::function<void(const EventRecord&)> drag; // from a press until the release
        std::function<void()> fold;                   // or unfold
        std::function<void()> close;
        std::function<MenuHandle()> menu;
    };

    PaletteTitle(const PaletteDescription& palette, Actions actions);

    void ShowFolded(bool folded);

    int HeightFor(int width) const override;
    MenuHandle Menu() const override { return m_actions.menu(); }

protected:
    void Layout(int width, int height) override;
    void DrawGround(Graphics& graphics, int width, int height) override;

private:
    class NameItem;
    class CloseItem;
    class GripItem;

    const Actions m_actions;
    NameItem* m_name = nullptr;
    PaletteItem* m_menu_button = nullptr;
    PaletteItem* m_close_button = nullptr;
    PaletteItem* m_grip = nullptr;
};
