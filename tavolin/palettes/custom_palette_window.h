#pragma once

#include "tavolin/interface/palette_window.h"
#include "tavolin/palettes/custom_palettes.h"

// The buttons of one palette in rows. They can be dragged to other places, to other custom palettes, and away.
class CustomPaletteWindow : public PaletteWindow
{
public:
    explicit CustomPaletteWindow(CustomPaletteData& data);

    void Rebuild(); // after the buttons changed
    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

    int ButtonAt(Point on_screen) const; // in front of which something dropped there would stand

protected:
    void Layout(int width, int height) override;

private:
    class ButtonItem;

    template <class Use>
    int Flow(int width, Use&& use) const; // answers the height

    CustomPaletteData& m_data;
    std::vector<ButtonItem*> m_buttons;
};
