#pragma once

#include "platform/toolbox/types.h"

#include "tavolin/upcalls/position_readouts.h"

#include <cstdint>

struct canvas;

// Commands on the picked paths of the current document's selection.

enum class PathWidth : int16_t { Widen = 0, Contract = 1, Border = 2 };

void modify_selection_width_command(PathWidth kind); // asks by how much
void smooth_selection_command();
void transform_selection_command(); // a mask gets paths, and the tool that adjusts them becomes current

// By 16.16 pixels. If nothing would be left, all stays as it is, and the painter is told.
void change_path_width(canvas* document, PathWidth kind, Fixed amount);
void smooth_picked_friskets(canvas* document);

// The softness of the first picked path, and of all of them: 16.16 pixels.
Fixed picked_path_feather(const canvas* document);
void set_picked_path_feather(canvas* document, Fixed radius);
