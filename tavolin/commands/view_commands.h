#pragma once

// Commands on how the current document is shown.

void switch_tracing_paper();
void switch_marquee();
void end_selection();
