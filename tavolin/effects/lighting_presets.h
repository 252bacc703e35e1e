#pragma once

#include "tavolin/effects/spot_lights.h"

#include <optional>
#include <string>
#include <vector>

// Lightings that the painter keeps by name: records of one resource file.

bool open_last_lighting_library();         // start-up step
bool run_open_lighting_library();          // asks which
std::vector<std::string> lighting_names(); // in the order of the library
std::optional<Lighting> load_lighting(const std::string& name);

// Asks for a name, and before another lighting of that name goes. Nothing: not saved.
std::optional<std::string> save_lighting(const Lighting& lighting, const std::string& proposed_name);
