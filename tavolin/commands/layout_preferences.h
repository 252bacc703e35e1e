#pragma once

// The preferences of editions that have one short dialog in place of pages: the pointer, scroll bars, and what the next
// start begins with. A cancelled dialog changes nothing.
void run_preferences_dialog();
