#pragma once

#include "nxcore/lists/list_link.h"
#include "tavolin/io/psd/contents.h"

#include <cstdint>
#include <span>
#include <vector>

// Saved paths of PSD files as friskets of a picture of that size, and back.

// Every outline becomes a frisket of the path's name. One that lies in another is marked as cut out of it.
void read_psd_path(const PsdPath& path, int height, int width, ListLink& friskets);

// One path for each frisket with its holes; groups give their members.
std::vector<PsdPath> make_psd_paths(const ListLink& friskets, int height, int width);

// Stands in files whose paths are only the outline of what was selected; it fits no other paths.
std::vector<uint8_t> psd_selection_mark(std::span<const PsdPath> paths);
