#pragma once

#include "tavolin/document/cruiser.h"

#include <cstdint>

// Where a layer leads to in image maps: its address, and the flags that tell which area counts.
inline constexpr uint32_t link_area_flags =
    cruiser_flag::has_link | cruiser_flag::link_rectangle | cruiser_flag::link_circle | cruiser_flag::link_polygon;

inline void copy_link(const cruiser& from, cruiser& to)
{
    to.link_url = from.link_url;
    to.flags = (to.flags & ~link_area_flags) | (from.flags & link_area_flags);
}
