#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Records of a type that the painter keeps by name, in the file of the program's settings. What a full disk refuses
// waits in memory, with all else of that file, and is written with the next change.

bool read_preset(OSType type, const std::string& name, std::span<uint8_t> record); // false: none of that size
bool write_preset(OSType type, const std::string& name, std::span<const uint8_t> record);
bool delete_preset(OSType type, const std::string& name);
std::vector<std::string> preset_names(OSType type);
