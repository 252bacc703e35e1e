#pragma once

#include "tavolin/selection/selection_mode.h"

#include <cstdint>

struct canvas;
struct frisket;

// How scripts keep the paths of selections.

// One path that was selected, added or cut out.
void record_frisket_increment(const frisket& path, SelectionMode mode, bool undo = true);

// Which of them are picked: some commands take only these. Whoever plays a selection has picked all.
void record_picked_paths(const canvas& document);

// All paths as they are now; playing it back makes an undo step when asked.
void record_current_frisket_selection(const canvas& document, bool with_undo);
