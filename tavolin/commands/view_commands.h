#pragma once

// Commands on how the current document is shown.

void switch_tracing_paper();
void switch_marquee();

// Lifts the selected pixels into a layer, or copies of them.
void float_selection();
void float_selection_copy();
