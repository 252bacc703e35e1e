#pragma once

#include "tavolin/effects/surface/spot_lights.h"

#include <optional>
#include <string>
#include <vector>

class NativeBitmap;

// Lightings that the painter keeps by name: records of one resource file.

bool open_last_lighting_library(); // start-up step
bool run_open_lighting_library();  // asks which
bool open_lighting_library(const std::wstring& path);
std::vector<std::string> lighting_names(); // in the order of the library
std::optional<Lighting> load_lighting_preset(const std::string& name);

// Asks for the name of a new one, and before another lighting of that name goes. Nothing: cancelled.
std::optional<std::string> ask_preset_name(const std::string& proposed);
bool save_lighting_preset(const std::string& name, const Lighting& lighting,
                          const NativeBitmap& picture); // of what it does
