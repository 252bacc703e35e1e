#pragma once

// The clone source shows through the current document.
bool& tracing_paper_on();
void toggle_tracing_paper(bool on);
