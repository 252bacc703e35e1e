#pragma once

// Every pen remembers its tool, its brush and its colours, and so does its other end: whoever turns a pen over erases,
// and goes on as before with the tip.

struct TNxTabletEventData;

void pen_tool_memory_event(const TNxTabletEventData& event); // a pen came near the tablet, or left it

// Takes up whatever pen came or left since the last call. Strokes, dialogs and playbacks are over first.
void follow_pens();
void follow_pen_of_press(); // whose message is handled, though others may have come since
