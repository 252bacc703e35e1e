#pragma once

#include "tavolin/interface/palette_window.h"
#include "tavolin/palettes/property_items.h"

#include <optional>

// What the current tool can be told, and for the tools that paint with a brush the controls that matter most for it.
class PropertyBar : public PaletteWindow
{
public:
    PropertyBar();
    ~PropertyBar() override;

    int HeightFor(int width) const override;
    int WidthFor(int height) const override; // of the current section

    void ShowSection(int16_t wanted);
    bool LendSection(int16_t wanted);
    bool IsLent() const { return m_section_before_loan.has_value(); }
    void GiveBackSection();

protected:
    void Layout(int width, int height) override;

private:
    void ExchangeSection(int16_t wanted);

    struct Option {
        PaletteItem* item;
        int width;
        std::vector<PropertySection> sections;
    };
    std::vector<std::pair<PaletteItem*, int>> Wanted() const; // with their widths

    std::vector<Option> m_options;
    std::vector<PaletteItem*> m_brush_controls; // in the order of brush_objects
    std::vector<PaletteItem*> m_dividers;
    int16_t m_section = int16_t(PropertySection::Brush);
    std::optional<int16_t> m_section_before_loan;
    const int m_listener;
};

// The sections follow the current tool.
void show_property_section(int16_t section);

// A key that is held lends another tool: its section is shown until it is given back or the painter changes the tool.
// False: one is lent already.
bool lend_property_section(int16_t section);
bool property_section_is_lent();
void give_back_property_section();

// The eraser tells which of its two brushes it uses now.
void show_eraser_mode(bool hard);
