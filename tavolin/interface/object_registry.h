#pragma once

#include "tavolin/interface/palette_object.h"

#include <cstdint>

// Interface objects by the id of what they show; several may have one id, and ids may have several names. What was set
// while nobody had the id is kept, and given to the first object that comes.

void register_interface_object(bool add, int16_t id, palette_obj* object); // not owned
palette_obj* find_object_by_id(int16_t id);                                // the first, or null
int16_t FindObjectIdByName(const char* name);                              // kNoObjectId for others
