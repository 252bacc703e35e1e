#pragma once

#include "tavolin/cloning/underpainting.h"

#include <string>
#include <vector>

// Values of the underpainting that the painter keeps by name; some are shipped.
struct UnderpaintingPreset {
    std::string name;
    UnderpaintingValues values;
};
const std::vector<UnderpaintingPreset>& underpainting_presets();
const UnderpaintingPreset* chosen_underpainting_preset(); // the one that has the present values; null: none

// The colours of a photograph by one number, as painting styles name them: its own, those of presets, then schemes.
inline constexpr int first_scheme_colours = 14;
int photograph_colours();
void set_photograph_colours(int number); // the smart blur stays; nothing is shown yet

void choose_underpainting_preset(const UnderpaintingValues& values);
void add_underpainting_preset(); // asks for its name
void delete_underpainting_preset();
void reload_underpainting_presets(); // of another workspace
