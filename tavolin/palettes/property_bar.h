#pragma once

#include "tavolin/interface/palette_window.h"
#include "tavolin/palettes/property_items.h"

// What the current tool can be told, and for the tools that paint with a brush the controls that matter most for it.
class PropertyBar : public PaletteWindow
{
public:
    PropertyBar();
    ~PropertyBar() override;

    int HeightFor(int width) const override;
    int WidthFor(int height) const override; // of the current section

    int16_t ShowSection(int16_t wanted); // answers the one before

protected:
    void Layout(int width, int height) override;

private:
    struct Option {
        PaletteItem* item;
        int width;
        std::vector<PropertySection> sections;
    };
    std::vector<std::pair<PaletteItem*, int>> Wanted() const; // with their widths

    std::vector<Option> options;
    std::vector<PaletteItem*> brush_controls; // in the order of brush_objects
    std::vector<PaletteItem*> dividers;
    int16_t section = int16_t(PropertySection::Brush);
    const int listener;
};

// The sections follow the current tool. Answers the one shown before.
int16_t show_property_section(int16_t section);

// The eraser tells which of its two brushes it uses now.
void show_eraser_mode(bool hard);
