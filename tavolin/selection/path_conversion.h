#pragma once

#include "nxcore/lists/list_link.h"

#include <cstdint>

struct canvas;
struct frisket;
struct shape;

// Selection paths become shapes.

// With its holes, and in no list yet; null when the path has no outline. A polygon becomes curves first.
shape* frisket_to_shape_layer(frisket& path, canvas& document);

// The picked paths of the current document become layers on top of the stack, in one undo step; what is cut out of
// others, or selected as a mask, is traced first. The selection stays. Recorded in scripts.
void convert_paths_to_shapes();

// Puts the shapes on top of the stack, as outlines without a fill, and takes their paths out of the list. Open groups
// stay as they are.
void convert_friskets_for_saving(ListLink& paths, canvas& document);

enum class PathsAnswer : int16_t { Drop = 0, Convert = 1, Cancel = 2 };
PathsAnswer ask_convert_paths_to_shapes();
PathsAnswer& stored_paths_answer(); // the last one, or what a script tells
