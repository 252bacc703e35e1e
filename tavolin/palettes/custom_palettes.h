#pragma once

#include "tavolin/upcalls/custom_palettes.h"

#include <iosfwd>
#include <span>
#include <vector>

// Palettes that the painter makes of brushes, papers, looks and commands. Each is a row of the palette table.

struct CustomButton {
    PaletteCommand command;
    std::shared_ptr<const NativeBitmap> picture; // null: its name stands there
};
struct CustomPaletteData {
    int16_t number; // of its place in stored arrangements
    std::string name;
    std::vector<CustomButton> buttons;
};

// All of them as lines of text. What a later version added, or what is damaged, is left out.
void write_custom_palettes(std::span<const std::unique_ptr<CustomPaletteData>> palettes, std::ostream& out);
std::vector<CustomPaletteData> read_custom_palettes(std::istream& in);

void load_custom_palettes(); // start-up step, and after another workspace was chosen
void save_custom_palettes(); // at the end: every change is kept at once, but the disk may have been full

// The menu Window > Custom Palette.
void build_custom_palette_menu();
bool custom_palette_menu_hit(int16_t menu_id, int16_t item); // false: another menu
void run_custom_palette_command(Mivex::Daubery::Commands::CCommand& command);
