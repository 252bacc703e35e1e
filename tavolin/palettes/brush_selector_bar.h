#pragma once

#include "tavolin/interface/palette_window.h"
#include "tavolin/palettes/property_items.h"

// The brush in use, its category and variant, size and opacity; the paper below it; beside them what the current tool
// needs.
class BrushSelectorBar : public PaletteWindow
{
public:
    BrushSelectorBar();
    ~BrushSelectorBar() override;

    static int Height();
    MenuHandle Menu() const override;

    int16_t ShowSection(int16_t wanted); // of the current tool; answers the one before

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* category;
    PaletteItem* variant;
    PaletteItem* menu;
    PaletteItem* size;
    PaletteItem* opacity;
    PaletteItem* paper;
    struct Option {
        PaletteItem* item;
        int width;
        std::vector<PropertySection> sections;
    };
    std::vector<Option> options;
    int16_t section = 0;
    int listener;
};
