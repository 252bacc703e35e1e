#pragma once

#include <cstdint>

namespace bristlon
{

// Makes the shared record and the table, and tells the application where they are.
void create_dynamic_brushes();
void dispose_dynamic_brushes();

// After the main colour changed.
void reload_dynamic_brush(uint32_t color);

} // namespace bristlon
