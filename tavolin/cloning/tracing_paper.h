#pragma once

// Shows the clone source through the current document.
void toggle_tracing_paper(bool on);
float get_tracing_paper_opacity(); // 0 to 1
void set_tracing_paper_opacity(float opacity);
