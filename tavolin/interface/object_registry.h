#pragma once

#include "tavolin/interface/palette_object.h"

#include <cstdint>

// Interface objects by the id of what they show; several may have one id, and ids may have several names. What was set
// while nobody had the id is kept, and given to the first object that comes.

void register_interface_object(bool add, int16_t id, palette_obj* object); // not owned
palette_obj* find_object_by_id(int16_t id);                                // the first, or null
int16_t get_object_short_value(int16_t id);                                // of the first; -1: it has none
int16_t FindObjectIdByName(const char* name);                              // kNoObjectId for others

// The value of one object becomes that of whatever a palette shows under this id. False: no palette does.
bool take_value_in_palette(int16_t id, const palette_obj& sender);
