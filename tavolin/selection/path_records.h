#pragma once

#include "tavolin/selection/selection_mode.h"
#include "tavolin/upcalls/selections.h"

#include <cstdint>

struct canvas;
struct frisket;

// How scripts keep the paths of selections.

// One path that was selected, added or cut out.
void record_frisket_increment(const frisket& path, SelectionMode mode, bool undo = true);

// Which of them are picked: some commands take only these. Whoever plays a selection has picked all.
void record_picked_paths(const canvas& document);
