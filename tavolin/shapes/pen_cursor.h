#pragma once

struct EventRecord;
struct canvas;

// The pointer of the drawing tools tells what a press would do to the shape under it.
void set_cursor_over_shapes(canvas& document, const EventRecord& event);
