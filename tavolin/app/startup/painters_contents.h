#pragma once

// The start of everything that a painter works with, in this order, and its end. False: something is missing, and the
// painter knows; the program goes on without it.

// Whether the painter wants everything as it was shipped: Shift is held, and a question answered.
bool check_workspace_reset();

bool open_content_libraries();   // settings, papers and brushes, as files
bool build_library_files();      // once pictures can be made: the paper and the brush that were used last
bool workspace_palettes();       // the colours that were used last
void close_workspace_contents(); // stores them
