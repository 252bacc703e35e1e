#pragma once

#include "tavolin/interface/palette_content.h"
#include "tavolin/upcalls/palettes.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

// A row for each palette that the program knows. Some are there from the start; layouts and the painter add others.
// All get a title, can be moved, and come back where they were.

enum class PaletteShape : uint8_t {
    Panel,   // at the sides, above and below others
    Bar,     // above or below the documents, as wide as the window
    Toolbox, // in any of these places, alone
};

struct PaletteDescription {
    static constexpr int16_t no_state = -1;

    PaletteId id;
    std::wstring title;
    std::string stored_name; // of the source that remembers whether it is shown; empty: nobody does
    bool shown_at_first = false;
    int16_t ui_state = no_state; // that tells whether it is shown (set_ui_state)
    PaletteShape shape = PaletteShape::Panel;
    std::function<std::unique_ptr<PaletteContent>()> make;
    std::wstring menu_help = {}; // what its menu is for
};

// For a palette that has a name and no number: the same one in every session.
PaletteId palette_id_of(const std::string& name);

// Makes it, and shows it if it was shown last time. Another one with its number goes.
void add_palette(PaletteDescription palette);
void remove_palette(PaletteId palette);

const std::vector<PaletteDescription>& palette_table();
PaletteContent* palette_content(PaletteId palette); // null: there is none
