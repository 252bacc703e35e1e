#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A palette of colours that the painter keeps beside the canvas. One is open at a time.

constexpr uint32_t no_second_colour = 0xFFFFFFFF;

struct ColourSquare {
    uint32_t rgb = 0; // 0x00RRGGBB
    std::string name;
    uint32_t second_rgb = no_second_colour;
    Fixed hue = 0, saturation = 0, value = 0; // how much a brush varies the colour
    int order = 0;                            // in the file
};

// One of the colours that a brush may paint when it took the square's. `seed` gives another one each time.
uint32_t varied_entry_color(const ColourSquare& square, uint32_t& seed);

// As menus and files number it.
enum class ColourOrder : int16_t { Saved = 0, HueFirst = 1, LightFirst = 2, SaturationFirst = 3 };

class ColorSet
{
public:
    std::vector<ColourSquare> squares;
    int rows = 10, cols = 10; // as files tell them; the palette shows as many a row as fit
    int square_width = 36, square_height = 32;
    int text_height = 18; // names are shown from 6 on
    int spacing = 2;      // 1: with a grid between the squares
    bool modified = false;
    bool locked = false;
    ColourOrder sort_type = ColourOrder::Saved;

    static constexpr size_t most_squares = 32767;

    bool NamesShown() const { return text_height > 5; }
    bool GridShown() const { return spacing == 1; }

    int IndexOf(uint32_t rgb) const;          // -1: none has exactly this colour
    int Nearest(uint32_t rgb) const;          // -1: the set is empty
    int Named(const std::string& part) const; // the shortest name that has it; -1: none
    void Sort(ColourOrder order);
    void FitLayout(); // rows and columns for all squares
};

// Brushes may vary their colour among the squares, so changes end with `color_set_changed`.
ColorSet& color_set();
void color_set_changed(); // shows it, and marks it for saving
void use_color_set(ColorSet set);
void show_color_set_layout(); // in the controls for it; a locked set has none

// What the brush engine reads.
void hand_to_brushes(const ColorSet& set);
struct CurrentColourSet {
    Handle entries = nullptr; // of ColorSetEntry; null: none is open
    int16_t count = 0;
};
CurrentColourSet& current_colour_set();
