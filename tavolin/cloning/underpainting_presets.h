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

void choose_underpainting_preset(const UnderpaintingValues& values);
void add_underpainting_preset(); // asks for its name
void delete_underpainting_preset();
